// The screen as the host reads it.
#include "engine/panel/widgets/cell_grid.h"

#include "engine/panel/widgets/bar_gauge.h"
#include "engine/panel/widgets/screen.h"

#include <algorithm>

namespace vorlan
{
namespace
{
char readableFormOf (char character)
{
    if (character == symbol::fullBar)
        return '#';
    if (character > symbol::fullBar && character < symbol::fullBar + BarGauge::kStepsPerCell)
        return '=';
    if (character == symbol::scrollBar)
        return '|';
    if (character == symbol::scrollUp)
        return '^';
    if (character == symbol::scrollDown)
        return 'v';
    return character >= ' ' && character <= '~' ? character : '?';
}

void fillLayer (DisplayCellGrid& grid, Font font, const PanelScreen& screen, bool blinkingCellsAreLit)
{
    const auto& glyphs = screenFont (font);
    const auto layer = grid.layers[std::size_t (font)];
    const auto glyphStep = 1.0 / glyphs.glyphCount;
    auto* value = grid.values.data() + layer.start;

    for (int row = 0; row < layer.rows; ++row)
        for (int column = 0; column < layer.columns; ++column)
        {
            const auto cell = screen.cellAt (column * glyphs.cellSize, row * glyphs.cellSize);
            const auto shown = cell.blinks && ! blinkingCellsAreLit ? ' ' : cell.character;
            *value++ = cell.font == font ? (glyphs.glyphOf[std::uint8_t (shown)] + 0.5) * glyphStep
                                         : DisplayCellGrid::kNoCharacter;
        }
}
} // namespace

DisplayCellGrid buildCellGrid (const PanelScreen& screen)
{
    DisplayCellGrid grid;
    int total = 0;
    for (std::size_t font = 0; font < kScreenFonts.size(); ++font)
    {
        const auto size = kScreenFonts[font].cellSize;
        auto& layer = grid.layers[font];
        layer = { total, screen.rows / size + screen.extraRows / size, screen.columns / size };
        total += layer.rows * layer.columns;
    }

    grid.values.resize (std::size_t (total));
    return grid;
}

void fillCellGrid (DisplayCellGrid& grid, const PanelScreen& screen, bool blinkingCellsAreLit)
{
    for (const auto font : { Font::normal, Font::inverse, Font::large, Font::blank })
        fillLayer (grid, font, screen, blinkingCellsAreLit);
}

std::vector<std::string> cellGridText (const DisplayCellGrid& grid)
{
    const auto& whole = grid.layers[std::size_t (Font::normal)];
    std::vector lines (std::size_t (whole.rows), std::string (std::size_t (whole.columns), ' '));

    for (std::size_t font = 0; font < kScreenFonts.size(); ++font)
    {
        const auto& glyphs = kScreenFonts[font];
        const auto& layer = grid.layers[font];
        for (int row = 0; row < layer.rows; ++row)
            for (int column = 0; column < layer.columns; ++column)
                if (const auto value = grid.values[layer.indexOf (column, row)]; value >= 0)
                    lines[std::size_t (row * glyphs.cellSize)][std::size_t (column * glyphs.cellSize)] =
                        readableFormOf (kGlyphCharacters[std::size_t (value * glyphs.glyphCount)]);
    }

    for (auto& line : lines)
        line.erase (line.find_last_not_of (' ') + 1);
    return lines;
}
} // namespace vorlan
