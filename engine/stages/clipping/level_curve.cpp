// A transfer curve of straight pieces.
#include "engine/stages/clipping/level_curve.h"

#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/stages/vectors/vector_node.h"

namespace vorlan
{
namespace
{
struct Point
{
    double x, y;
};

EngineVector<Point> sortedPointsOf (const VectorNode& leaf)
{
    EngineVector<Point> points;
    for (int index = 0; const auto& input : leaf.settings().inputs)
    {
        const auto values = leaf.inputSamples (index++);
        const auto x = finiteOrZero (dbToGain (input.position));
        points.push_back ({ x, values.empty() ? 0.0 : finiteOrZero (x * values.front()) });
    }
    std::ranges::stable_sort (points, {}, &Point::x);
    return points;
}
} // namespace

bool LevelCurve::build (const VectorNode& root)
{
    clear();
    const auto points = sortedPointsOf (root.firstLeaf());
    if (points.empty())
        return false;

    // Below the first point nothing changes; the last line goes on beyond the last.
    segments.push_back ({ .lower = 0, .slope = 1, .intercept = 0 });
    for (std::size_t i = 1; i < points.size(); ++i)
    {
        const auto from = points[i - 1], to = points[i];
        const auto slope = (to.y - from.y) / (to.x - from.x);
        segments.push_back (std::isfinite (slope) ? Segment { from.x, slope, from.y - slope * from.x }
                                                  : Segment { from.x, 0, to.y });
    }
    return true;
}

double LevelCurve::shape (double x, int& hint) const
{
    if (segments.empty() || x == 0)
        return x;

    const auto level = std::min (std::abs (x), 1.0);
    const auto last = int (segments.size()) - 1;
    hint = std::clamp (hint, 0, last);
    while (hint < last && level >= segments[hint + 1].lower)
        ++hint;
    while (level < segments[hint].lower)
        --hint;

    const auto shaped = level * segments[hint].slope + segments[hint].intercept;
    return x > 0 ? shaped : -shaped;
}
} // namespace vorlan
