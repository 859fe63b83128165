// A transfer curve of straight pieces, through points that were measured at known input levels.
#pragma once

#include "engine/runtime/memory/engine_allocator.h"

namespace vorlan
{
class VectorNode;

// Empty, it passes everything. Only `build` allocates.
class LevelCurve
{
public:
    // Each input of the tree's first leaf is a point: its position is the input level in dB, and its first
    // value the gain there. False when there is none.
    bool build (const VectorNode&);
    void clear() { segments.clear(); }

    // The same for both signs; beyond 1 it stays flat. The search starts at the hint, and leaves it at the
    // segment that it found.
    double shape (double x, int& hint) const;

private:
    struct Segment
    {
        double lower, slope, intercept; // it ends where the next begins
    };

    EngineVector<Segment> segments;
};
} // namespace vorlan
