// Making texts fit their cells, and the figures that several pages have in their header.
#include "engine/panel/pages/common/page_texts.h"

#include "engine/panel/texts/display_texts.h"
#include "engine/runtime/text/text_editing.h"

#include <algorithm>

namespace vorlan
{
namespace
{
std::size_t cellCount (int width)
{
    return std::size_t (std::max (width, 0));
}
} // namespace

std::string joined (std::initializer_list<std::string_view> pieces)
{
    std::string text;
    for (const auto piece : pieces)
        text += piece;
    return text;
}

std::string fitted (std::string_view text, int width)
{
    auto line = cutTo (text, width);
    line.resize (cellCount (width), ' ');
    return line;
}

std::string fittedRight (std::string_view text, int width)
{
    auto line = cutTo (text, width);
    line.insert (0, cellCount (width) - line.size(), ' ');
    return line;
}

std::string cutTo (std::string_view text, int width)
{
    return std::string (text.substr (0, cellCount (width)));
}

void drawTitle (PageContext& context, std::string_view title, int width)
{
    drawInHeader (context, fitted (title, width), 0);
}

void drawInHeader (PageContext& context, std::string_view text, int column)
{
    context.screen.writeAt (text, column, 0, Font::inverse);
}

std::string programRateText (CoreHandle& handle)
{
    const auto milliseconds = CoreString::constructFromDouble (handle.getbl (LongId::programRate) * 0.001);
    return joined ({ "RTE: ", cutTo (milliseconds, 5), unit_text::milliseconds });
}

// A rate of six digits keeps them all.
std::string sampleRateText (CoreHandle& handle)
{
    const auto rate = intToText (handle.getbi (IntId::sampleRate));
    return joined ({ fittedRight (rate, std::max (rate.length(), 5)), unit_text::hertz });
}

std::string programMemoryText (CoreHandle& handle)
{
    return "MEM: " + cutTo (handle.getbs (TextId::programMemory), 8);
}

std::string loadText (CoreHandle& handle, int timeMeter)
{
    const auto percent = intToText (handle.getbi (IntId::processingLoad, element (timeMeter)));
    return joined ({ fittedRight (percent, 3), unit_text::percent });
}
} // namespace vorlan
