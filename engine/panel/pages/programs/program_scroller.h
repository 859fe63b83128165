// The scrolling list of all programs, on the right of the program page's list view. program_walk.h loads
// them.
#pragma once

#include "engine/panel/pages/page_context.h"

namespace vorlan
{
// Its top is the shared `scrollerTop`.
class ProgramScroller
{
public:
    // Scrolls when an arrow was pressed, and draws. Gives the program whose row was pressed, if any.
    std::optional<std::int32_t> handle (PageContext& context);

private:
    void draw (PageContext& context, int lastRow);

    std::vector<std::int32_t> rowMarks; // the programs on the screen, from the top
};

// A column with an arrow at either end. Gives -1 for a press on the upper, 1 for the lower, else 0.
int scrollBar (PageContext& context, int column, int firstRow, int lastRow);
} // namespace vorlan
