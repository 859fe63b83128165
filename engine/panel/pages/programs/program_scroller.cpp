// The scrolling list of all programs.
#include "engine/panel/pages/programs/program_scroller.h"

#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/pages/programs/program_walk.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr int kBarColumn = 36, kListColumn = 37, kFirstRow = 1;
constexpr int kProgramsPerScroll = 5;

// A number of four digits also takes the blank in front.
std::string rowText (std::int32_t program, std::string_view name)
{
    constexpr int digits = 3, width = 21;

    const auto number = intToText (program);
    const auto head =
        number.length() > digits ? joined ({ number }) : joined ({ " ", fitted (number, digits) });
    return fitted (joined ({ head, " ", name }), width);
}
} // namespace

std::optional<std::int32_t> ProgramScroller::handle (PageContext& context)
{
    const auto lastRow = context.settings.displayRows - 2;
    auto& top = context.shared.scrollerTop;

    if (const auto step = scrollBar (context, kBarColumn, kFirstRow, lastRow); step != 0)
        for (int i = 0; i < kProgramsPerScroll; ++i)
            top = programBeyond (context.handle, IntId::nextLocation, top, step);

    std::optional<std::int32_t> pressed;
    const auto index = context.input.pressRow - kFirstRow;
    if (context.input.pressColumn > kListColumn && index >= 0 && index < std::ssize (rowMarks))
        pressed = rowMarks[std::size_t (index)];

    draw (context, lastRow);
    return pressed;
}

// Behind the library's last program the list goes on with the first, but shows none twice.
void ProgramScroller::draw (PageContext& context, int lastRow)
{
    auto& handle = context.handle;
    auto& top = context.shared.scrollerTop;
    auto program = top = programFrom (handle, IntId::nextLocation, top);

    rowMarks.clear();
    for (auto row = kFirstRow; row <= lastRow && (program != top || rowMarks.empty()); ++row)
    {
        rowMarks.push_back (program);
        context.screen.writeAt (rowText (program, nameOfProgram (handle, program)), kListColumn, row,
                                fontFor (program == context.input.currentProgram));
        program = programBeyond (handle, IntId::nextLocation, program);
    }
}

int scrollBar (PageContext& context, int column, int firstRow, int lastRow)
{
    for (auto row = firstRow; row <= lastRow; ++row)
    {
        const auto& part = row == firstRow  ? symbol::scrollUp
                           : row == lastRow ? symbol::scrollDown
                                            : symbol::scrollBar;
        context.screen.writeAt ({ &part, 1 }, column, row);
    }

    if (context.input.pressColumn != column)
        return 0;
    return context.input.pressRow == firstRow ? -1 : context.input.pressRow == lastRow ? 1 : 0;
}
} // namespace vorlan
