// The laws by which the stereo tools turn their two parameters, each from 0 to 1, into coefficients.
// c0 and c1 mostly belong to left and right, or to mid and side; only a matrix has c2 and c3 as well.
#pragma once

#include "engine/runtime/numbers/levels.h"
#include "engine/stages/blending/stereo_tools.h"

#include <numbers>

namespace vorlan::mappings
{
using Gains = StereoCoefficients;

// Gain laws. b is their range, as the linear gain of the deepest cut.
using GainLaw = double (*) (double a, double b);

// From b through 1 to 1 / b.
inline double trimGain (double a, double b)
{
    return dbToGain ((1 - 2 * a) * gainToDb (b));
}

// From 1 to 1 / b.
inline double boostGain (double a, double b)
{
    return dbToGain (-a * gainToDb (b));
}

// From 1 to b.
inline double cutGain (double a, double b)
{
    return dbToGain (a * gainToDb (b));
}

inline double trimLowGain (double a, double b)
{
    return a <= 0.5 ? trimGain (a, b) : 1;
}

inline double trimHighGain (double a, double b)
{
    return a <= 0.5 ? 1 : trimGain (a, b);
}

inline double inverseGain (double a, double)
{
    return a > 0 ? 1 / a : 0;
}

inline double gateGain (double a, double)
{
    return a == 0 ? 0 : 1;
}

inline double rampLowGain (double a, double)
{
    return a <= 0.5 ? 2 * a : 1;
}

// From 1 to 1 / b, in a straight line.
inline double wideningGain (double a, double b)
{
    return ((b != 0 ? 1 / b : 1) - 1) * a + 1;
}

// From silence through 1 to 1 / b, in two straight lines.
inline double widthGain (double a, double b)
{
    return a <= 0.5 ? 2 * a : wideningGain (unitToBipolar (a), b);
}

// A fader that is at unity 4 dB below its top, and steeper above that than below.
inline double padGain (double position)
{
    const auto gain = position * 1.5848931924611136;
    return dbToGain ((gain >= 1 ? 3 : 2) * gainToDb (gain) - 0.010657352643109543);
}

template <GainLaw law>
Gains onFirst (double a, double b)
{
    return { law (a, b), 1 };
}

template <GainLaw law>
Gains onSecond (double a, double b)
{
    return { 1, law (a, b) };
}

template <GainLaw law>
Gains onBoth (double a, double b)
{
    const auto gain = law (a, b);
    return { gain, gain };
}

inline Gains none (double, double)
{
    return {};
}

// How far a lies above the threshold b, and the rest to 1.
inline Gains threshold (double a, double b)
{
    const auto share = b == 1 ? 0 : std::max (a - b, 0.0) / (1 - b);
    return { share, 1 - share };
}

inline Gains link (double a, double)
{
    return { 1 - a * 0.5, a * 0.5 };
}

inline Gains phase (double a, double b)
{
    return { a > 0.5 ? -1.0 : 1.0, b > 0.5 ? -1.0 : 1.0 };
}

inline Gains direct (double a, double b)
{
    return { a, b };
}

inline Gains doubled (double a, double b)
{
    return { 2 * a, 2 * b };
}

// Each channel has a position of its own, at constant power.
inline Gains rotate (double a, double b)
{
    const auto angleA = unitToBipolar (a) * std::numbers::pi * 0.25;
    const auto angleB = unitToBipolar (b) * std::numbers::pi * 0.25;
    const auto scale = std::numbers::sqrt2 * 0.5;
    return { (std::cos (angleA) - std::sin (angleA)) * scale, (std::sin (angleA) + std::cos (angleA)) * scale,
             (std::cos (angleB) - std::sin (angleB)) * scale,
             (std::sin (angleB) + std::cos (angleB)) * scale };
}

// Constant power, with unity in the middle.
inline Gains pan (double a, double)
{
    const auto angle = a * std::numbers::pi * 0.5;
    return { std::cos (angle) * std::numbers::sqrt2, std::sin (angle) * std::numbers::sqrt2 };
}

inline Gains spread (double a, double b)
{
    const auto gain = dbToGain (gainToDb (a) * b);
    return { gain, 1 / gain };
}

inline Gains pad (double a, double b)
{
    return { padGain (a), padGain (b) };
}

inline Gains hold (double a, double b)
{
    return { a < 0.5 ? 1 : 2 * (1 - a), b > 0.5 ? 1 : 2 * b };
}

inline Gains holdTrim (double a, double b)
{
    return { a < 0.5 ? 1 : 2 * (1 - ((a - 0.5) * b + 0.5)), a > 0.5 ? 1 : 2 * a };
}

inline Gains split (double a, double)
{
    return a <= 0.5 ? Gains { 2 * a, 1 } : Gains { 1, 2 * a };
}

inline Gains negativeSplit (double a, double)
{
    return a <= 0.5 ? Gains { 1 - 2 * a, 0 } : Gains { 0, 1 - 2 * a };
}
} // namespace vorlan::mappings
