// The screen as the host reads it: for each cell, where its glyph lies in the skin's font strip.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace vorlan
{
class PanelScreen;

// One second lit, one second dark. Times are those of platform::millisecondClock.
struct BlinkTiming
{
    static constexpr std::int64_t kPeriodMilliseconds = 2000;

    std::int64_t startMilliseconds = 0; // a time at which blinking cells are lit

    constexpr bool isLit (std::int64_t milliseconds) const
    {
        const auto intoPeriod = (milliseconds - startMilliseconds) % kPeriodMilliseconds;
        return (intoPeriod + kPeriodMilliseconds) % kPeriodMilliseconds < kPeriodMilliseconds / 2;
    }
};

// One layer for each font, row after row. A cell is reported in the layer of its font, as the centre of its
// glyph's slot between 0 and 1; in the other layers it is kNoCharacter.
struct DisplayCellGrid
{
    static constexpr double kNoCharacter = -1;

    struct Layer
    {
        int start = 0, rows = 0, columns = 0;

        std::size_t indexOf (int column, int row) const
        {
            return std::size_t (start + row * columns + column);
        }
    };

    std::array<Layer, 4> layers;
    std::vector<double> values;
};

DisplayCellGrid buildCellGrid (const PanelScreen& screen);

// For a grid that was built from this screen. It takes no lock, so it may mix two cycles.
void fillCellGrid (DisplayCellGrid& grid, const PanelScreen& screen, bool blinkingCellsAreLit);

// For people to read: a line for each row, without trailing blanks. A double-size character stands in its top
// left cell. Bars are "#" and "=", the scroll bar is "^", "|" and "v", any other symbol "?".
std::vector<std::string> cellGridText (const DisplayCellGrid& grid);
} // namespace vorlan
