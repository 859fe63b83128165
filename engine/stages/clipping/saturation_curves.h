// The saturation curves, each compiled into the loops of the four transfer modes.
#pragma once

#include "bridges/instruction_set.h"
#include "engine/stages/clipping/level_curve.h"

#include <array>
#include <limits>
#include <span>
#include <string_view>

namespace vorlan
{
// FULLRANGE. Any other number leaves the samples alone.
enum class TransferMode : int
{
    thresholdKnee, // what exceeds the threshold goes through the curve
    direct,        // the curve alone: no gain, no ceiling
    magnitude,     // the curve's positive side, for both signs
    signedValue
};

// ASYMTYPE. Any other number is none.
enum class Asymmetry : int
{
    none,
    positivePasses,
    negativePasses
};

struct CurveParameters
{
    double a = 0, b = 0; // the two shapes, 0 to 1
    double c = 0;        // what the curve's mapping makes of them
    const LevelCurve* levelCurve = nullptr;
};

// What a clipper does to a sample.
struct Transfer
{
    static constexpr double kNoLimit = std::numeric_limits<double>::infinity();

    CurveParameters curve;
    double threshold = 0, span = 1, inverseSpan = 1;
    double inputGain = 1, outputGain = 1;
    double ceiling = kNoLimit;
    bool unfolding = false;                                 // thresholdKnee then mirrors at the ceiling
    double passesBelow = -kNoLimit, passesAbove = kNoLimit; // the asymmetry
    bridges::InstructionSet instructionSet = bridges::bestInstructionSet();
};

struct SaturationCurve
{
    // In place. The hint is the channel's own, for the level curve.
    using ShapeBlock = void (*) (const Transfer&, std::span<double> samples, int& hint);

    std::string_view key;
    double (*mapping) (const CurveParameters&); // gives c
    std::array<ShapeBlock, 4> byMode;
};

// An unknown key gives "basicdesoras".
const SaturationCurve& findSaturationCurve (std::string_view key);
} // namespace vorlan
