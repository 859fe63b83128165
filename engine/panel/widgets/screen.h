// The grid of character cells that the pages write on.
#pragma once

#include "engine/panel/widgets/fonts.h"

#include <atomic>
#include <vector>

namespace vorlan
{
struct alignas (4) ScreenCell
{
    Font font = Font::blank;
    char character = ' ';
    bool blinks = false;
};

struct TextStyle
{
    constexpr TextStyle (Font textFont = Font::normal) : font (textFont) {}

    Font font;
    bool blinks = false, wraps = false;
};

constexpr TextStyle blinking (TextStyle style, bool blinks = true)
{
    style.blinks = blinks;
    return style;
}

constexpr TextStyle wrapping (TextStyle style)
{
    style.wraps = true;
    return style;
}

// Columns count single cells, and move up to the next multiple of the font's size; rows count rows of the
// font. What falls outside the screen is dropped. The extra rows lie below the others and never scroll.
//
// One thread at a time writes. Any thread may read the cells meanwhile.
class PanelScreen
{
public:
    PanelScreen (int columnCount, int rowCount, int extraRowCount);

    void writeAt (std::string_view text, int column, int row, TextStyle style = {});
    void blankArea (Font font, int column, int row, int width, int height);

    // These go on where the last text ended. Text that wraps also scrolls at the bottom.
    void writeText (std::string_view text, TextStyle style = {});
    void printLine (std::string_view text);

    // Blanks every cell, and goes back to the top left.
    void clear();

    // In single cells, and within the screen. Of a large character only the top left cell is written.
    ScreenCell cellAt (int column, int row) const
    {
        return cells[indexOf (column, row)].load (std::memory_order_relaxed);
    }

    const int columns, rows, extraRows;

private:
    std::size_t indexOf (int column, int row) const { return std::size_t (row * columns + column); }
    void put (int column, int row, ScreenCell cell);
    void lineFeed (int count);
    void scroll();

    std::vector<std::atomic<ScreenCell>> cells;
    int cursorColumn = 0, cursorRow = 0;
};

static_assert (std::atomic<ScreenCell>::is_always_lock_free);
} // namespace vorlan
