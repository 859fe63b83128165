// The saturation curves and the transfer modes. The loops choose by selection, not by branch, so that the
// compiler vectorises those whose curve calls no library function.
#include "engine/stages/clipping/saturation_curves.h"

#include "bridges/vector_dispatch.h"
#include "engine/stages/controls/named_table.h"

#include <algorithm>
#include <cmath>

namespace vorlan
{
namespace
{
// The magnitude, times the sign of x: which is 0 for 0.
double withSignOf (double x, double magnitude)
{
    return x > 0 ? magnitude : x < 0 ? -magnitude : 0.0;
}

// A family turns a shaping function into a curve: `mapping` gives its constant c, `shape` one value.

// The shaper works on |x| to the power of c, from 1 to 100: the higher, the harder the bend.
template <double (*shaper) (double), bool limited = false>
struct ExponentCurve
{
    static double mapping (const CurveParameters& p) { return p.a * 99 + 1; }

    static double shape (const CurveParameters& p, double x, int&)
    {
        const auto magnitude = std::pow (shaper (std::pow (std::abs (x), p.c)), 1 / p.c);
        return withSignOf (x, limited ? std::min (magnitude, 1.0) : magnitude);
    }
};

// Above the knee a, the shaper goes on from where the straight line ends. Negative values pass.
template <double (*shaper) (double x, double b)>
struct KneeCurve
{
    static double mapping (const CurveParameters& p) { return shaper (p.a, p.b); }
    static double shape (const CurveParameters& p, double x, int&)
    {
        return x >= p.a ? shaper (x, p.b) + p.a - p.c : x;
    }
};

// The same beyond a on both sides. The shift fits the positive one, so the negative side jumps.
template <double (*shaper) (double)>
struct Waveshaper
{
    static double mapping (const CurveParameters& p) { return shaper (p.a); }

    static double shape (const CurveParameters& p, double x, int&)
    {
        return std::abs (x) > p.a ? shaper (x) + p.a - p.c : x;
    }
};

struct SampledCurve
{
    static double mapping (const CurveParameters&) { return 0; }
    static double shape (const CurveParameters& p, double x, int& hint)
    {
        return p.levelCurve->shape (x, hint);
    }
};

double arcTangent (double u)
{
    return std::atan (u);
}

double fastArcTangent (double u)
{
    return u / (u * u * 0.28 + 1);
}

double hyperbolicTangent (double x, double)
{
    return std::tanh (x);
}

double exponentialTangent (double x, double)
{
    return 2 / (std::exp (-2 * x) + 1) - 1;
}

// The hyperbolic tangent's series, up to that power.
template <int degree>
double tangentSeries (double x, double)
{
    const auto square = x * x, cube = square * x, fifth = cube * square;
    auto sum = x - cube * (1.0 / 3);
    if constexpr (degree >= 5)
        sum += fifth * (2.0 / 15);
    if constexpr (degree >= 7)
        sum -= fifth * square * (17.0 / 315);
    return sum;
}

double sigmoid (double x, double = 0)
{
    return x / std::sqrt (x * x + 1);
}

double sigmoidOfCubic (double x, double b)
{
    return sigmoid (x * x * x * b + x);
}

double sigmoidOfSinhSeries (double x, double)
{
    const auto square = x * x, cube = square * x;
    return sigmoid (x + cube * (1.0 / 6) + cube * square * (1.0 / 120));
}

double sigmoidOfSeptic (double x, double b)
{
    const auto square = x * x, cube = square * x, fifth = cube * square, bCubed = b * b * b;
    return sigmoid (x + 0.5 * cube * b + 0.375 * fifth * bCubed + 0.3125 * fifth * square * bCubed * b * b);
}

constexpr double kParabolaStart = -0.08905;

double belowParabola (double x)
{
    const auto depth = std::abs (x), rest = 1 - depth + 0.0328847;
    const auto fourth = rest * rest * rest * rest;
    return -((1 - fourth * fourth * fourth + (depth - 0.032847) * (1.0 / 3)) * 0.75 + 0.01);
}

// Both stay flat from the vertex of their parabola on.
double firstWave (double x)
{
    return x > 0.320018 ? 0.630035 : x > kParabolaStart ? 3.9375 * x - 6.152 * (x * x) : belowParabola (x);
}

double secondWave (double x)
{
    if (x > 0.33368644067)
        return 0.656945180085;
    return x > kParabolaStart ? 3.9375 * x - 5.9 * (x * x) : belowParabola (x) - 0.000501621059878;
}

double underCeiling (double x, double ceiling)
{
    return std::min (std::max (x, -ceiling), ceiling);
}

template <typename Curve, TransferMode mode>
double transferOne (const Transfer& t, double x, int& hint)
{
    if constexpr (mode == TransferMode::thresholdKnee)
    {
        const auto driven = x * t.inputGain, excess = std::abs (driven) - t.threshold;
        if (excess < 0 || t.threshold == 1)
            return x;

        const auto level = Curve::shape (t.curve, excess * t.inverseSpan, hint) * t.span + t.threshold;
        const auto y = withSignOf (driven, level * t.outputGain), limited = underCeiling (y, t.ceiling);
        return t.unfolding ? 2 * limited - y : limited;
    }
    else if constexpr (mode == TransferMode::direct)
    {
        return Curve::shape (t.curve, x, hint);
    }
    else
    {
        const auto driven = x * (t.inverseSpan * t.inputGain), outputScale = t.span * t.outputGain;
        if constexpr (mode == TransferMode::magnitude)
            return withSignOf (driven, std::min (Curve::shape (t.curve, std::abs (driven), hint), t.ceiling)
                                           * outputScale);
        else
            return underCeiling (Curve::shape (t.curve, driven, hint), t.ceiling) * outputScale;
    }
}

template <typename Curve, TransferMode mode>
void shapeBlock (const Transfer& shared, std::span<double> samples, int& hint)
{
    // The samples cannot alias a copy.
    bridges::runOn (shared.instructionSet,
                    [=, transfer = shared, &hint]<int>
                    {
                        for (auto& sample : samples)
                        {
                            const auto x = sample, shaped = transferOne<Curve, mode> (transfer, x, hint);
                            sample = x < transfer.passesBelow || x > transfer.passesAbove ? x : shaped;
                        }
                    });
}

template <typename Curve>
constexpr SaturationCurve row (std::string_view key)
{
    using enum TransferMode;
    return { key,
             Curve::mapping,
             { shapeBlock<Curve, thresholdKnee>, shapeBlock<Curve, direct>, shapeBlock<Curve, magnitude>,
               shapeBlock<Curve, signedValue> } };
}

constexpr SaturationCurve kCurves[] {
    row<ExponentCurve<arcTangent>> ("basicdesoras"),
    row<ExponentCurve<fastArcTangent>> ("fastdesoras"),
    row<ExponentCurve<fastArcTangent, true>> ("ceilingdesoras"),
    row<SampledCurve> ("sampled"),
    row<KneeCurve<hyperbolicTangent>> ("tanh"),
    row<KneeCurve<tangentSeries<3>>> ("tanhtayl1"),
    row<KneeCurve<tangentSeries<5>>> ("tanhtayl2"),
    row<KneeCurve<tangentSeries<5>>> ("tanhtayl3"),
    row<KneeCurve<tangentSeries<7>>> ("tanhtayl4"),
    row<KneeCurve<sigmoid>> ("tanhmys"),
    row<KneeCurve<sigmoidOfCubic>> ("tanhmus"),
    row<KneeCurve<sigmoidOfSinhSeries>> ("tanhmys2"),
    row<KneeCurve<sigmoidOfSeptic>> ("tanhmys3"),
    row<KneeCurve<exponentialTangent>> ("tanhjuh"),
    row<Waveshaper<firstWave>> ("waveshaper1"),
    row<Waveshaper<secondWave>> ("waveshaper2"),
};
} // namespace

const SaturationCurve& findSaturationCurve (std::string_view key)
{
    return findByKey (kCurves, key);
}
} // namespace vorlan
