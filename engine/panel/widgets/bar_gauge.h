// Draws a fraction as a bar of block characters.
#pragma once

#include "engine/panel/widgets/fonts.h"

#include <algorithm>
#include <string>

namespace vorlan
{
struct BarGauge
{
    static constexpr int kStepsPerCell = 6;

    // Without blanks behind the bar. NaN counts as 0.
    std::string text (double fraction) const
    {
        const auto steps = fraction > 0 ? int (cells * kStepsPerCell * std::min (fraction, 1.0)) : 0;

        std::string bar (std::size_t (steps / kStepsPerCell), symbol::fullBar);
        if (const auto rest = steps % kStepsPerCell; rest > 0)
            bar += char (symbol::fullBar + kStepsPerCell - rest);
        return bar;
    }

    int cells;
};

inline constexpr BarGauge kWideGauge { 6 }, kNarrowGauge { 4 };
} // namespace vorlan
