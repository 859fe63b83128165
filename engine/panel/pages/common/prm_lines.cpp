// A program's PRMs as the pages show them.
#include "engine/panel/pages/common/prm_lines.h"

#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/runtime/text/runtime_texts.h"
#include "platform/ascii.h"
#include "platform/number_text.h"

namespace vorlan
{
namespace
{
constexpr int kLabelColumns = 12;
constexpr std::size_t kUnitLength = 3, kValueLength = 6;

bool isSlot (int slot)
{
    return slot >= 0 && slot < kPrmSlots;
}

bool isShown (CoreHandle& handle, int slot)
{
    return handle.getbb (BoolId::prmShown, element (slot));
}

std::string unitOf (CoreHandle& handle, TextId id, int slot)
{
    return std::string (
        platform::trimAscii (handle.getbs (id, element (slot)).view().substr (0, kUnitLength)));
}

// The number loses digits when the texts before and behind it would not fit beside it.
std::string valueText (CoreHandle& handle, int slot)
{
    const auto value = handle.getbd (DoubleId::prmDisplayValue, element (slot));
    const auto postUnit = unitOf (handle, TextId::prmPostUnit, slot);

    auto text = unitOf (handle, TextId::prmPreUnit, slot) + platform::formatDouble ("%.5f", value);
    text = text.substr (0, kValueLength + 1);
    if (! postUnit.empty() && text.size() > postUnit.size() + 1)
        text.resize (text.size() - postUnit.size() - 1);
    return (text + postUnit).substr (0, kValueLength);
}

std::string cutWithDots (std::string_view text, std::size_t length)
{
    return text.size() > length ? std::string (text.substr (0, length - 2)) + ".." : std::string (text);
}
} // namespace

void drawPrmLine (PageContext& context, int column, int row, int ordinal, const PrmLineForm& form,
                  bool selected)
{
    auto& handle = context.handle;
    auto& screen = context.screen;
    screen.blankArea (Font::normal, column, row, prm_line::columns, 1);

    const auto slot = findPrm (handle, ordinal);
    if (slot < 0)
        return;

    const auto preLabel = handle.getbs (TextId::prmPreLabel, element (slot));
    const auto indent = preLabel.isEmpty() ? 0 : preLabel.length() + 1;
    if (indent > 0)
        screen.writeAt (fitted (preLabel.view().substr (0, 1), form.longLabel ? 2 : 1), column, row,
                        fontFor (selected == form.longLabel));

    auto label = std::string (handle.getbs (TextId::prmLabel, element (slot)).toUpper());
    if (! form.longLabel)
        label += ':';
    screen.writeAt (fitted (label, kLabelColumns + (form.longLabel ? 1 : 0) - indent), column + indent, row,
                    fontFor (selected));

    const auto bar = form.gauge.text (handle.getbd (DoubleId::prmBarFill, element (slot)));
    const auto unit = handle.getbs (TextId::prmUnit, element (slot));
    const auto line =
        joined ({ bar, " ", valueText (handle, slot), " ", unit.view().substr (0, kUnitLength) });
    screen.writeAt (fitted (line, form.valueColumns), column + kLabelColumns, row, fontFor (selected));
}

int findPrm (CoreHandle& handle, int ordinal, bool shown)
{
    for (int slot = 0; slot < kPrmSlots && ordinal >= 0; ++slot)
        if (isShown (handle, slot) == shown && ordinal-- == 0)
            return slot;
    return -1;
}

int prmSlot (CoreHandle& handle, int ordinal)
{
    const auto slot = findPrm (handle, ordinal);
    const auto number = slot >= 0 ? handle.getbs (TextId::prmPreLabel, element (slot)).toInt() : 0;
    return number >= 1 && number <= control_slot::count ? number - 1 : -1;
}

CoreString prmCaption (CoreHandle& handle, int slot)
{
    constexpr std::size_t length = 8;
    if (! isSlot (slot))
        return display_text::undefinedPrm;

    if (const auto label = handle.getbs (TextId::prmLabel, element (slot));
        ! label.isEmpty() && label != texts::none)
        return cutWithDots (label, length);

    return joined (
        { "<", cutWithDots (handle.getbs (TextId::prmFunction, element (slot)), length - 2), ">" });
}

int movePrm (CoreHandle& handle, int slot, bool backwards)
{
    if (! isSlot (slot))
        return slot;

    const auto shown = isShown (handle, slot);
    for (int distance = 1; distance < kPrmSlots; ++distance)
    {
        const auto target = (slot + (backwards ? kPrmSlots - distance : distance)) % kPrmSlots;
        if (isShown (handle, target) != shown)
            continue;

        handle.setbv (CommandId::swapPrms, element (target, slot));
        return target;
    }
    return slot;
}
} // namespace vorlan
