// The panel's page transitions, and its groups of page buttons.
#include "engine/panel/page_table.h"

#include "engine/panel/frame/panel_log.h"
#include "engine/runtime/text/text_editing.h"

#include <algorithm>
#include <optional>

namespace vorlan
{
namespace
{
using enum PageNumber;

struct Transition
{
    std::optional<PageNumber> from;
    std::string_view word;
    PageNumber to;
};

constexpr std::optional<PageNumber> anyPage;

// The first row that fits counts. A page of the simple set has no row for the word of its own button, so that
// word leads to the same page of the full set.
constexpr Transition kTransitions[] {
    { boot, page_word::error, error },
    { boot, page_word::booted, program },
    { boot, page_word::bootedSimple, simpleProgram },
    { boot, page_word::bootedLone, loneProgram },

    { simpleList, page_word::master, simpleMaster },
    { simpleProgram, page_word::master, simpleMaster },
    { master, page_word::simpleMaster, simpleMaster },
    { simpleBatch, page_word::master, simpleMaster },
    { simpleProgram, page_word::list, simpleList },
    { simpleMaster, page_word::list, simpleList },
    { simpleBatch, page_word::list, simpleList },
    { simpleList, page_word::program, simpleProgram },
    { simpleMaster, page_word::program, simpleProgram },
    { simpleBatch, page_word::program, simpleProgram },
    { simpleList, page_word::batch, simpleBatch },
    { simpleProgram, page_word::batch, simpleBatch },
    { simpleMaster, page_word::batch, simpleBatch },
    { program, page_word::loneProgram, loneProgram },

    { anyPage, page_word::midi, midi },
    { anyPage, page_word::list, list },
    { anyPage, page_word::kernel, kernel },
    { anyPage, page_word::program, program },
    { anyPage, page_word::edit, memory },
    { anyPage, page_word::master, master },
    { anyPage, page_word::disk, disk },
    { anyPage, page_word::lfos, lfos },
    { anyPage, page_word::global, global },
    { anyPage, page_word::functions, functions },
    { anyPage, page_word::followers, followers },
    { anyPage, page_word::envelopes, envelopes },
    { anyPage, page_word::dynamics, dynamics },
    { anyPage, page_word::parameterList, parameterList },
    { anyPage, page_word::memory, memory },
    { anyPage, page_word::batch, batch },
    { anyPage, page_word::about, about },
    { anyPage, page_word::test, test },
    { anyPage, page_word::parameter, parameter },
};

constexpr PageButton kMainButtons[] { { program, page_word::program },
                                      { kernel, page_word::kernel },
                                      { master, page_word::master },
                                      { midi, page_word::midi },
                                      { disk, page_word::disk } };

constexpr PageButton kEditButtons[] {
    { memory, page_word::memory },       { parameterList, page_word::parameterList },
    { global, page_word::global },       { lfos, page_word::lfos },
    { functions, page_word::functions }, { followers, page_word::followers },
    { envelopes, page_word::envelopes }, { dynamics, page_word::dynamics }
};

constexpr PageButton kAboutButtons[] { { about, page_word::about } };
constexpr PageButton kTestButtons[] { { test, page_word::test } };
constexpr PageButton kParameterButtons[] { { parameter, page_word::parameter } };
constexpr PageButton kSimpleButtons[] { { simpleProgram, page_word::program },
                                        { simpleMaster, page_word::master } };
constexpr PageButton kLoneButtons[] { { loneProgram, page_word::program } };

constexpr std::span<const PageButton> kButtonGroups[] { kMainButtons, kEditButtons,      kAboutButtons,
                                                        kTestButtons, kParameterButtons, kSimpleButtons,
                                                        kLoneButtons };
} // namespace

PageNumber CoreStte::step (PageNumber from, std::string_view word)
{
    const auto row =
        std::ranges::find_if (kTransitions, [=] (const Transition& candidate)
                              { return candidate.word == word && candidate.from.value_or (from) == from; });
    const auto to = row != std::end (kTransitions) ? row->to : from;

    if (engineLogWants (kPanelLogLevel))
        logPanelStep ({ "CoreStte: ", intToText (int (from)), " -> ", intToText (int (to)), "(", word, ")" });
    return to;
}

std::span<const std::span<const PageButton>> pageButtonGroups()
{
    return kButtonGroups;
}
} // namespace vorlan
