// Making texts fit their cells, and the figures that several pages have in their header.
#pragma once

#include "engine/panel/pages/page_context.h"

#include <string>

namespace vorlan
{
constexpr Font fontFor (bool highlighted)
{
    return highlighted ? Font::inverse : Font::normal;
}

std::string joined (std::initializer_list<std::string_view> pieces);

// Cut or padded to exactly that width. `fittedRight` pads on the left.
std::string fitted (std::string_view text, int width);
std::string fittedRight (std::string_view text, int width);

// At most that wide.
std::string cutTo (std::string_view text, int width);

// On the top row, inverse. The title is filled up to `width`.
void drawTitle (PageContext& context, std::string_view title, int width = kPageColumns);
void drawInHeader (PageContext& context, std::string_view text, int column);

std::string programRateText (CoreHandle& handle);         // "RTE: 2.993 ms"
std::string sampleRateText (CoreHandle& handle);          // "44100 Hz"
std::string programMemoryText (CoreHandle& handle);       // "MEM: 1.5 kB"
std::string loadText (CoreHandle& handle, int timeMeter); // " 12 %"
} // namespace vorlan
