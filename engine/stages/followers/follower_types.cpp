// The detector types of the envelope followers: the algorithm, the times and the scale of each.
#include "engine/stages/followers/follower_types.h"

#include "engine/documents/keywords/constant_numbers.h"
#include "engine/runtime/memory/engine_allocator.h"
#include "engine/stages/followers/detectors/block_loudness_meter.h"
#include "engine/stages/followers/detectors/meter_ballistics.h"
#include "engine/stages/followers/detectors/r128_detector.h"

namespace vorlan
{
namespace
{
// Time factors, named after how much of the way a pole covers, or leaves, in an attack or release time.
constexpr double k10To90 = constants::timeFactor10To90Percent, kTo37 = constants::timeFactorTo37Percent,
                 kTo1 = constants::timeFactorTo1Percent;

// These make a full-scale sine read 1.
constexpr double kSineRms = 1.4125375446227544; // 3 dB
constexpr double kSineAverage = 1.5689347391281367;
constexpr double kVuGain = 1.5650537374419917; // pi / 2 / sqrt (1.2), and 0.76 dB for the overshoot

template <typename Detector, auto... arguments>
constexpr FollowerType detectorRow()
{
    return { .makeDetector = [] (float sampleRate) -> std::unique_ptr<CoreEvfb> {
        return orOutOfMemory ([=] { return std::make_unique<Detector> (sampleRate, arguments...); });
    } };
}

using enum EnvelopeAlgorithm;
using Own = CoreEvf8::Reading;
using R128 = CoreEf10::Reading;
using Sliding = SlidingLoudness;
using Gated = GatedLoudness;
using Gate = GatedLoudness::Reading;
constexpr bool root = true, plain = false, uncounted = false;

// clang-format off
constexpr FollowerType kTypes[] {
    /*  0 */ { 1, magnitude },                                 // rectified signal, one pole
    /*  1 */ { 1, square, 0, root },                           // RMS, one pole
    /*  2 */ { 1, windowPeak },                                // peak of the last window, instant attack
    /*  3 */ { 1, magnitude, 0, plain, kSineAverage },         // rectified signal; a full-scale sine reads 1
    /*  4 */ { 1, square, 0, root, kSineRms },                 // RMS; a full-scale sine reads 1
    /*  5 */ { k10To90, magnitude },                           // rectified signal, times from 10 to 90 %
    /*  6 */ { k10To90, magnitude, 0, plain, kSineRms },       // the same, read 3 dB higher
    /*  7 */ { kTo37, overshoot, 0, plain, kVuGain },          // VU needle with overshoot, ORDER poles
    /*  8 */ { 1, linearAverage, 0, root, kSineRms },          // RMS, running average over the attack time
    /*  9 */ { kTo1, none },                                   // off
    /* 10 */ { kTo1, windowPeakChain, 0 },                     // peak of the last window, 2 poles
    /* 11 */ { kTo1, windowPeakChain, 1 },                     // peak of the last window, 3 poles
    /* 12 */ { kTo1, windowPeakChain, 2 },                     // peak of the last window, 4 poles
    /* 13 */ { kTo1, windowPeakChain, 3 },                     // peak of the last window, 5 poles
    /* 14 */ { kTo1, windowPeakChain, 4 },                     // peak of the last window, 6 poles
    /* 15 */ { kTo1, squareChain, 0, root, kSineRms },         // RMS, 2 poles
    /* 16 */ { kTo1, squareChain, 1, root, kSineRms },         // RMS, 3 poles
    /* 17 */ { kTo1, squareChain, 2, root, kSineRms },         // RMS, 4 poles
    /* 18 */ { kTo1, squareChain, 3, root, kSineRms },         // RMS, 5 poles
    /* 19 */ { kTo1, squareChain, 4, root, kSineRms },         // RMS, 6 poles
    /* 20 */ { kTo1, instantPeakChain, 0 },                    // peak with instant attack, 2 poles
    /* 21 */ { kTo1, instantPeakChain, 1 },                    // peak with instant attack, 3 poles
    /* 22 */ { kTo1, instantPeakChain, 2 },                    // peak with instant attack, 4 poles
    /* 23 */ { kTo1, instantPeakChain, 3 },                    // peak with instant attack, 5 poles
    /* 24 */ { kTo1, instantPeakChain, 4 },                    // peak with instant attack, 6 poles
    /* 25 */ { kTo37, instantPeakChain, 0 },                   // peak with instant attack, 2 longer poles
    /* 26 */ { kTo37, instantPeakChain, 1 },                   // peak with instant attack, 3 longer poles
    /* 27 */ { kTo37, instantPeakChain, 2 },                   // peak with instant attack, 4 longer poles
    /* 28 */ { kTo37, instantPeakChain, 3 },                   // peak with instant attack, 5 longer poles
    /* 29 */ { kTo37, instantPeakChain, 4 },                   // peak with instant attack, 6 longer poles
    /* 30 */ { 1, movingAverage, 0, root },                    // RMS of a window as long as the release
    /* 31 */ { kTo1, softSquare, 0, root, kSineRms },          // RMS, soft knee between attack and release
    /* 32 */ { kTo1, softMagnitude },                          // peak, soft knee; holds from ORDER 2 on
    /* 33 */ { kTo1, instantOvershoot },                       // overshoot, instant attack from ORDER 2 on
    /* 34 */ { kTo1, softSquare, 0, root, kSineRms },          // 31 again: every type flushes subnormals
    /* 35 */ { kTo1, softMagnitude },                          // 32 again
    /* 36 */ { 1, softSquare, 0, root, kSineRms, uncounted },  // 31 with unscaled times and no charge counts
    /* 37 */ { 1, softMagnitude, 0, plain, 1, uncounted },     // 32 with unscaled times and no charge counts
    /* 38 */ detectorRow<CoreEvf1>(),                          // VU meter
    /* 39 */ detectorRow<CoreEvf2>(),                          // quick peak meter on the oversampled signal
    /* 40 */ detectorRow<CoreEvf3>(),                          // true peak
    /* 41 */ detectorRow<CoreEvf4>(),                          // peak programme meter, the quicker one
    /* 42 */ detectorRow<CoreEvf5>(),                          // peak programme meter, the slower one
    /* 43 */ detectorRow<CoreEvf6>(),                          // RMS meter
    /* 44 */ detectorRow<CoreEvf7>(),                          // peak meter with a hold of half a second
    /* 45 */ detectorRow<CoreEvf8, Own::longWindow>(),         // short-term loudness, own meter
    /* 46 */ detectorRow<CoreEvf8, Own::shortWindow>(),        // momentary loudness, own meter
    /* 47 */ detectorRow<CoreEvf9>(),                          // quick peak meter on the plain samples
    /* 48 */ detectorRow<Sliding, StepPowers::kShortTerm>(),   // short-term loudness, EBU R 128
    /* 49 */ detectorRow<Sliding, StepPowers::kMomentary>(),   // momentary loudness, EBU R 128
    /* 50 */ detectorRow<CoreEf10, R128::truePeak>(),          // highest true peak so far
    /* 51 */ detectorRow<CoreEf10, R128::samplePeak>(),        // highest sample so far
    /* 52 */ detectorRow<CoreEvf8, Own::integrated>(),         // integrated loudness, own meter
    /* 53 */ detectorRow<Gated, Gate::integrated>(),           // integrated loudness, EBU R 128
    /* 54 */ detectorRow<CoreEvf8, Own::range>(),              // loudness range, own meter
    /* 55 */ detectorRow<Gated, Gate::range>(),                // loudness range, EBU R 128
    /* 56 */ detectorRow<CoreEvf8, Own::relativeGate>(),       // relative gate, own meter
    /* 57 */ detectorRow<Gated, Gate::relativeThreshold>(),    // relative gate, EBU R 128
    /* 58 */ detectorRow<CoreEf11>(),                          // correlation of left and right
};
// clang-format on

constexpr FollowerType kUnknownType { kTo1, none };
} // namespace

const FollowerType& followerType (int number)
{
    return number >= 0 && number < std::ssize (kTypes) ? kTypes[number] : kUnknownType;
}
} // namespace vorlan
