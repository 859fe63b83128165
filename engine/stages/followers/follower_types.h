// The detector types of the envelope followers: the algorithm, the times and the scale of each.
#pragma once

#include "engine/stages/followers/detectors/detector.h"

#include <memory>

namespace vorlan
{
enum class EnvelopeAlgorithm
{
    none,
    magnitude,       // one pole
    square,          // one pole
    windowPeak,      // the peak of the last window, with instant attack
    linearAverage,   // of squares
    movingAverage,   // of squares
    windowPeakChain, // these three go through further poles
    squareChain,
    instantPeakChain,
    overshoot, // the rest have ORDER stages
    instantOvershoot,
    softSquare,
    softMagnitude
};

struct FollowerType
{
    double timeFactor = 1;
    EnvelopeAlgorithm algorithm = EnvelopeAlgorithm::none;
    int stages = 0;    // of a chain, between its first stage and its last
    bool root = false; // the output is the envelope's square root
    double outputGain = 1;
    bool countsCharge = true;

    // In place of an algorithm.
    std::unique_ptr<CoreEvfb> (*makeDetector) (float sampleRate) = nullptr;
};

// An unknown number gives a type that measures nothing.
const FollowerType& followerType (int number);
} // namespace vorlan
