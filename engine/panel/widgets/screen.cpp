// The grid of character cells that the pages write on.
#include "engine/panel/widgets/screen.h"

#include <algorithm>

namespace vorlan
{
namespace
{
int roundUpTo (int step, int column)
{
    return (column > 0 ? column + step - 1 : column) / step * step;
}
} // namespace

PanelScreen::PanelScreen (int columnCount, int rowCount, int extraRowCount)
    : columns (columnCount), rows (rowCount), extraRows (extraRowCount),
      cells (std::size_t (columns * (rows + extraRows)))
{
}

void PanelScreen::writeAt (std::string_view text, int column, int row, TextStyle style)
{
    const auto size = screenFont (style.font).cellSize;
    cursorColumn = roundUpTo (size, column);
    cursorRow = row * size;
    writeText (text, style);
}

void PanelScreen::writeText (std::string_view text, TextStyle style)
{
    const auto size = screenFont (style.font).cellSize;
    for (const auto character : text)
    {
        put (cursorColumn, cursorRow, { style.font, character, style.blinks });
        cursorColumn += size;
        if (style.wraps && cursorColumn >= columns)
            lineFeed (size);
    }
}

void PanelScreen::printLine (std::string_view text)
{
    writeText (text, wrapping (Font::normal));
    lineFeed (1);
}

void PanelScreen::blankArea (Font font, int column, int row, int width, int height)
{
    const auto size = screenFont (font).cellSize;
    const auto endColumn = std::min (column + width, columns);

    for (auto y = row; y < row + height; ++y)
        for (auto x = column; x < endColumn; ++x)
            put (size == 1 ? x : roundUpTo (size, x), y * size, { .font = font });
}

void PanelScreen::clear()
{
    blankArea (Font::normal, 0, 0, columns, rows + extraRows);
    cursorColumn = cursorRow = 0;
}

void PanelScreen::put (int column, int row, ScreenCell cell)
{
    if (column >= 0 && column < columns && row >= 0 && row < rows + extraRows)
        cells[indexOf (column, row)].store (cell, std::memory_order_relaxed);
}

void PanelScreen::lineFeed (int count)
{
    cursorColumn = 0;
    if (cursorRow + count < rows)
        cursorRow += count;
    else
        for (int i = 0; i < count; ++i)
            scroll();
}

void PanelScreen::scroll()
{
    for (int row = 1; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            put (column, row - 1, cellAt (column, row));

    blankArea (Font::blank, 0, rows - 1, columns, 1);
}
} // namespace vorlan
