// The library in columns of programs, beside a list of its categories.
#include "engine/panel/pages/programs/list_page.h"

#include "engine/panel/pages/common/engine_lists.h"
#include "engine/panel/pages/common/loaded_program.h"
#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/pages/programs/program_scroller.h"
#include "engine/panel/pages/programs/program_texts.h"
#include "engine/panel/pages/programs/program_walk.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr int kFirstRow = 1;
constexpr int kColumnSpacing = 20, kBarColumn = 46, kCategoryColumn = 48;
constexpr int kProgramsPerColumnTurned = 11; // whatever the screen's height

int listRows (const PageContext& context)
{
    return context.settings.displayRows - 3;
}

// The first program from `listPosition` on that passes the filter, or else the library's first that does.
// `listPosition` stays, so that a wider filter shows the programs again that this one skips.
std::int32_t firstListed (PageContext& context)
{
    const auto from = [&] (std::int32_t number)
    { return programFrom (context.handle, IntId::nextMatchingLocation, number); };

    const auto first = from (context.shared.listPosition);
    return first != 0 ? first : from (0);
}

void drawCategories (PageContext& context, std::span<const CoreString> names)
{
    const auto& choice = context.shared.categories;
    const auto end = std::min (int (names.size()), choice.firstShown + listRows (context));

    for (auto category = choice.firstShown; category < end; ++category)
    {
        const auto line = joined ({ " ", fitted (intToText (category), 4), names[std::size_t (category)] });
        context.screen.writeAt (fitted (line, 9), kCategoryColumn, kFirstRow + category - choice.firstShown,
                                fontFor (category == choice.selected));
    }
}
} // namespace

void ListPage::setUp (PageContext& context)
{
    context.valueFields.create (0);
    if (! isFull)
        context.shared.categories.depth = 0;
}

void ListPage::handle (PageContext& context)
{
    drawTitle (context, "  ListMode", 36);
    drawInHeader (context, programRateText (context.handle), 16);
    context.evaluatePrms();

    const auto step = int (context.hotSpot (44, 0, " >> ")) - int (context.hotSpot (38, 0, " << "));
    handleLevelSpot (context);

    context.screen.blankArea (Font::normal, 0, kFirstRow, kPageColumns, listRows (context));
    drawProgramLine (context, context.input.currentProgram,
                     context.handle.getbs (TextId::programText, element (0)).toUpper().append ("/"));

    const auto filter = allCategories ? CoreString (texts::none) : handleCategories (context);
    context.handle.setbs (TextId::searchText, filter, element (context.shared.categories.depth));

    pickProgram (context);
    if (step != 0)
        turnPage (context, step);
    drawPrograms (context);
}

void ListPage::handleLevelSpot (PageContext& context)
{
    auto& choice = context.shared.categories;

    if (! isFull)
        drawInHeader (context, fitted ("", 7), 50);
    else if (choice.depth == 0)
        allCategories ^= context.toggleSpot (50, 0, " ALL ", "CATEG", allCategories);
    else if (context.hotSpot (50, 0, "  UP   "))
    {
        choice.closeLevel();
        context.handle.getbi (IntId::changeSearchLevel, element (-1));
    }
}

CoreString ListPage::handleCategories (PageContext& context) const
{
    auto& choice = context.shared.categories;
    const auto rows = listRows (context);

    auto names = readCategories (context.handle);
    const auto remaining = int (names.size()) - choice.firstShown;

    const auto step = scrollBar (context, kBarColumn, kFirstRow, rows);
    if (step < 0 ? choice.firstShown > 0 : remaining > rows)
        choice.firstShown += step;

    const auto line = context.input.pressRow - kFirstRow;
    if (context.input.pressColumn > kBarColumn && line >= 0 && line < std::min (rows, remaining))
    {
        pressCategory (context, choice.firstShown + line);
        names = readCategories (context.handle);
    }

    drawCategories (context, names);
    return choice.selected < int (names.size()) ? names[std::size_t (choice.selected)]
                                                : CoreString (texts::none);
}

// A second press on the selected category opens it. One without sub-categories can't be opened: then
// changeSearchLevel answers 0.
void ListPage::pressCategory (PageContext& context, int category) const
{
    auto& choice = context.shared.categories;

    if (! isFull || category != choice.selected)
    {
        choice.selected = category;
        context.shared.listPosition = 0;
    }
    else if (choice.hasLevelBelow() && context.handle.getbi (IntId::changeSearchLevel, element (1)) != 0)
        choice.openLevel();
}

std::vector<CoreString> ListPage::readCategories (CoreHandle& handle) const
{
    return readStringList (handle, isFull ? IntId::matchCategories : IntId::matchTopCategories);
}

void ListPage::pickProgram (PageContext& context) const
{
    const auto line = context.input.pressRow - kFirstRow;
    const auto column = std::clamp (context.input.pressColumn / kColumnSpacing, 0, 2);
    const auto index = column * listRows (context) + line;
    if (line < 0 || line >= listRows (context) || column >= programColumns() || index >= std::ssize (rowMaps))
        return;

    context.shared.scrollerTop = rowMaps[std::size_t (index)];
    changeProgram (context, context.shared.scrollerTop, page_word::list);
}

// Beyond the last program it starts again with the first.
void ListPage::turnPage (PageContext& context, int step) const
{
    auto& position = context.shared.listPosition;
    position = firstListed (context);

    for (int i = 0; i < programColumns() * kProgramsPerColumnTurned; ++i)
        if (position = programBeyond (context.handle, IntId::nextMatchingLocation, position, step);
            position == 0)
            break;
}

// Location 0 is always in use, so only a later 0 is the list's end.
void ListPage::drawPrograms (PageContext& context)
{
    const auto rows = listRows (context);
    auto program = firstListed (context);

    rowMaps.clear();
    for (int index = 0; index < programColumns() * rows && (program != 0 || index == 0); ++index)
    {
        rowMaps.push_back (program);
        context.screen.writeAt (fitted (nameOfProgram (context.handle, program), kProgramNameLength),
                                index / rows * kColumnSpacing, kFirstRow + index % rows,
                                fontFor (program == context.input.currentProgram));
        program = programBeyond (context.handle, IntId::nextMatchingLocation, program);
    }
}
} // namespace vorlan
