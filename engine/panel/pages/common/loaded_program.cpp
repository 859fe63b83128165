// What several pages show of the loaded program, and the hot spots that they have for it.
#include "engine/panel/pages/common/loaded_program.h"

#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
std::string descriptionText (CoreHandle& handle)
{
    constexpr int length = 32;
    return cutTo (handle.getbs (TextId::programDescription), length);
}

void drawProgramLine (PageContext& context, std::int32_t location, std::string_view prefix)
{
    const auto name = context.handle.getbs (TextId::programName).toUpper();
    const auto line =
        joined ({ "  ", intToText (location), " ", prefix, name, "    ", descriptionText (context.handle) });
    context.screen.writeAt (fitted (line, kPageColumns), 0, context.settings.displayRows - 2, Font::inverse);
}

void handleSaveSpot (PageContext& context, int column, int row, std::string_view answer)
{
    if (context.hotSpot (column, row, " SAVE   "))
        context.post ({ { { "SAVING", status_text::saving } }, "SAVEPROGRAM", answer });
}

void handleEconomySpot (PageContext& context, int column, int row)
{
    const auto isOn = context.handle.getbb (BoolId::forceOt2);
    if (! context.toggleSpot (column, row, "ECONO ", "NORMAL", isOn))
        return;

    context.handle.setbb (BoolId::forceOt2, ! isOn);
    chooseAlgorithmsAgain (context.handle);
}

void chooseAlgorithmsAgain (CoreHandle& handle)
{
    constexpr std::int16_t presentLevel = -1;
    handle.setbh (ShortId::optimisationLevel, presentLevel);
}
} // namespace vorlan
