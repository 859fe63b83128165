// Puts a letter's outline together. Each system's own file finds the font and reads the letter.
#include "platform/system_fonts.h"

namespace platform
{
void Glyph::startAt (Point start)
{
    contours.push_back ({ start });
}

void Glyph::addLine (Point end)
{
    addCurve (contours.back().back(), end, end);
}

void Glyph::addCurve (Point first, Point second, Point end)
{
    contours.back().insert (contours.back().end(), { first, second, end });
}
} // namespace platform
