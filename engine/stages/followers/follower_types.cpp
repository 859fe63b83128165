// The detector types of the envelope followers.
#include "engine/stages/followers/follower_types.h"

#include "engine/runtime/memory/engine_allocator.h"
#include "engine/stages/followers/detectors/block_loudness_meter.h"
#include "engine/stages/followers/detectors/level_meters.h"
#include "engine/stages/followers/detectors/r128_detector.h"

namespace vorlan
{
namespace
{
// What a type's times stand for, as the factor that turns one into a pole's time constant.
constexpr double kTenToNinety = 0.45511961331341866; // 1 / ln 9
constexpr double kTo63Percent = 1.0003277665825259;  // -1 / ln 0.368
constexpr double kTo99Percent = 0.21714724095162594; // -1 / ln 0.01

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
constexpr bool root = true, plain = false, uncounted = false;

// clang-format off
constexpr FollowerType kTypes[] {
    /*  0 */ { 1, magnitude },
    /*  1 */ { 1, square, 0, root },
    /*  2 */ { 1, windowPeak },
    /*  3 */ { 1, magnitude, 0, plain, kSineAverage },
    /*  4 */ { 1, square, 0, root, kSineRms },
    /*  5 */ { kTenToNinety, magnitude },
    /*  6 */ { kTenToNinety, magnitude, 0, plain, kSineRms },
    /*  7 */ { kTo63Percent, overshoot, 0, plain, kVuGain },
    /*  8 */ { 1, linearAverage, 0, root, kSineRms },
    /*  9 */ { kTo99Percent, none },
    /* 10 */ { kTo99Percent, windowPeakChain, 0 },
    /* 11 */ { kTo99Percent, windowPeakChain, 1 },
    /* 12 */ { kTo99Percent, windowPeakChain, 2 },
    /* 13 */ { kTo99Percent, windowPeakChain, 3 },
    /* 14 */ { kTo99Percent, windowPeakChain, 4 },
    /* 15 */ { kTo99Percent, squareChain, 0, root, kSineRms },
    /* 16 */ { kTo99Percent, squareChain, 1, root, kSineRms },
    /* 17 */ { kTo99Percent, squareChain, 2, root, kSineRms },
    /* 18 */ { kTo99Percent, squareChain, 3, root, kSineRms },
    /* 19 */ { kTo99Percent, squareChain, 4, root, kSineRms },
    /* 20 */ { kTo99Percent, instantPeakChain, 0 },
    /* 21 */ { kTo99Percent, instantPeakChain, 1 },
    /* 22 */ { kTo99Percent, instantPeakChain, 2 },
    /* 23 */ { kTo99Percent, instantPeakChain, 3 },
    /* 24 */ { kTo99Percent, instantPeakChain, 4 },
    /* 25 */ { kTo63Percent, instantPeakChain, 0 },
    /* 26 */ { kTo63Percent, instantPeakChain, 1 },
    /* 27 */ { kTo63Percent, instantPeakChain, 2 },
    /* 28 */ { kTo63Percent, instantPeakChain, 3 },
    /* 29 */ { kTo63Percent, instantPeakChain, 4 },
    /* 30 */ { 1, movingAverage, 0, root },
    /* 31 */ { kTo99Percent, softSquare, 0, root, kSineRms },
    /* 32 */ { kTo99Percent, softMagnitude },
    /* 33 */ { kTo99Percent, instantOvershoot },
    /* 34 */ { kTo99Percent, softSquare, 0, root, kSineRms }, // 31 and 32 again: every type flushes subnormals
    /* 35 */ { kTo99Percent, softMagnitude },
    /* 36 */ { 1, softSquare, 0, root, kSineRms, uncounted },
    /* 37 */ { 1, softMagnitude, 0, plain, 1, uncounted },
    /* 38 */ detectorRow<CoreEvf1>(),
    /* 39 */ detectorRow<CoreEvf2>(),
    /* 40 */ detectorRow<CoreEvf3>(),
    /* 41 */ detectorRow<CoreEvf4>(),
    /* 42 */ detectorRow<CoreEvf5>(),
    /* 43 */ detectorRow<CoreEvf6>(),
    /* 44 */ detectorRow<CoreEvf7>(),
    /* 45 */ detectorRow<CoreEvf8, Own::longWindow>(),
    /* 46 */ detectorRow<CoreEvf8, Own::shortWindow>(),
    /* 47 */ detectorRow<CoreEvf9>(),
    /* 48 */ detectorRow<SlidingLoudness, SlidingLoudness::kShortTerm>(),
    /* 49 */ detectorRow<SlidingLoudness, SlidingLoudness::kMomentary>(),
    /* 50 */ detectorRow<CoreEf10, R128::truePeak>(),
    /* 51 */ detectorRow<CoreEf10, R128::samplePeak>(),
    /* 52 */ detectorRow<CoreEvf8, Own::integrated>(),
    /* 53 */ detectorRow<CoreEf10, R128::integrated>(),
    /* 54 */ detectorRow<CoreEvf8, Own::range>(),
    /* 55 */ detectorRow<CoreEf10, R128::range>(),
    /* 56 */ detectorRow<CoreEvf8, Own::relativeGate>(),
    /* 57 */ detectorRow<CoreEf10, R128::relativeThreshold>(),
    /* 58 */ detectorRow<CoreEf11>(),
};
// clang-format on

constexpr FollowerType kUnknownType { kTo99Percent, none };
} // namespace

const FollowerType& followerType (int number)
{
    return number >= 0 && number < std::ssize (kTypes) ? kTypes[number] : kUnknownType;
}
} // namespace vorlan
