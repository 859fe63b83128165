// Letters from the system's fonts, for text that a program's own typeface can't show.
#pragma once

#include <memory>
#include <optional>
#include <vector>

namespace platform
{
// Lengths are in ems, and y grows downwards from the baseline.
struct Glyph
{
    struct Point
    {
        float x, y;
    };

    float width = 0;

    // Each contour is closed: a start, then three points for each cubic Bézier curve.
    std::vector<std::vector<Point>> contours;

    void startAt (Point);
    void addLine (Point end);
    void addCurve (Point first, Point second, Point end);
};

class SystemFonts
{
public:
    SystemFonts();
    ~SystemFonts();

    // In the font that the system itself would take. Nothing if no font has the letter.
    std::optional<Glyph> find (char32_t letter);

private:
    struct Native;
    const std::unique_ptr<Native> native;
};
} // namespace platform
