// The functions of two operands, for FUNs and PRMs. Programs rely on each as it stands, also where it divides
// by zero: the bounds and ModulationNameTable::publish stop what is not finite.
#include "engine/stages/functions/function_rows.h"

#include <numbers>

namespace vorlan
{
namespace
{
using std::numbers::pi;

constexpr double kThird = 0.33333333333333; // fourteen places, on purpose
constexpr double kRampSlope = 25;
constexpr double kHalfSilenceGain = 1.5275660582380732e-05; // half of kSilenceDb

// Both return the second operand when either is NaN.
double smaller (double first, double second)
{
    return first < second ? first : second;
}

double larger (double first, double second)
{
    return first > second ? first : second;
}

double unipolar (double value)
{
    return bipolarToUnipolar (value);
}

double bipolar (double value)
{
    return unitToBipolar (flushSubnormal (value));
}

// A bipolar value read as an amplitude, in dB, and the way back.
double levelOf (double value)
{
    return gainToDb (unipolar (value));
}

double fromLevel (double decibels)
{
    return bipolar (dbToGain (decibels));
}

// 0 dB lies in the middle of the dB range, which leaves room for gains above 1.
double stored (double decibels)
{
    return bipolar (dbToGain (decibels) * kHalfSilenceGain);
}

// From -1 at silence to 1 at full scale, evenly in dB.
double decibelScale (double value)
{
    return bipolar ((levelOf (value) - kSilenceDb) * (1 / -kSilenceDb));
}

double scaleDbToFloor (double a, double b)
{
    const auto floorDb = kSilenceDb - unipolar (b) * kSilenceDb;
    return fromLevel (floorDb - unipolar (a) * floorDb);
}

double weightedMean (double a, double b)
{
    return (b + b + a) * kThird;
}

double quantize (double a, double b)
{
    const auto steps = std::floor (16 * a);
    return bipolar (std::floor (unipolar (b) * steps) / steps);
}

double warp (double a, double b)
{
    const auto peak = std::abs (a);
    if (b > peak)
        return (b - 1) / (peak - 1);
    return b < -peak ? (b + 1) / (peak - 1) : b / peak;
}

double unipolarQuotient (double a, double b)
{
    return unipolar (b) == 0 ? -1 : bipolar (unipolar (a) / unipolar (b));
}

// The source value at which a gain-pad item of that factor gives that gain.
double padSource (double gain, double factor)
{
    return bipolar ((1 - gain) / (1 - (factor == 1 ? 0 : factor)));
}

double boostPad (double a, double b)
{
    const auto rangeDb = -levelOf (b);
    return padSource (dbToGain (unipolar (a) * rangeDb), dbToGain (rangeDb));
}

double cutPad (double a, double b)
{
    return padSource (dbToGain (unipolar (a) * levelOf (b)), unipolar (b));
}

// A straight line below 0, and a curve from 0 to 1 that bends the more, the lower b is.
double logCurve (double a, double b)
{
    if (! (a >= 0))
        return a;

    const auto rangeDb = -levelOf (b);
    const auto bendDb = -gainToDb (rangeDb * 0.5) * rangeDb * 0.05;
    return dbToGain (-bendDb * (a - 1)) + dbToGain (bendDb) * (a - 1);
}

double twoLogCurves (double a, double upperB, double lowerB)
{
    return a >= 0 ? logCurve (a, upperB) : logCurve (a + 1, lowerB) - 1;
}

double minusSymmetric (double a, double b)
{
    const auto amplitude = unipolar (b);
    return a - bipolar (amplitude > 1 ? 1 / amplitude : amplitude);
}

double moveToMiddle (double a, double b)
{
    const auto side = b > a ? 1.0 : -1.0;
    return side * bipolar (unipolar (side * a) / unipolar (side * b) * 0.5);
}

double deform (double a, double b)
{
    return unipolar (a) <= 0.5 ? bipolar (2 * unipolar (a) * unipolar (b)) : a;
}

double symmetricDeform (double a, double b)
{
    return unipolar (a) <= 0.5 ? deform (a, b) : bipolar (1 - (1 - unipolar (a)) * 2 * unipolar (b));
}

// Lets a row be its formula in a and b, and nothing else.
#define FORMULA(expression)                                                                                  \
    [] (double a, [[maybe_unused]] double b, FunctionState*) -> double { return expression; }

// clang-format off
constexpr FunctionEntry operators[] = {
    { "a",                     FORMULA (a) },
    { "Db(a)-Db(b)",           FORMULA (decibelScale (a) - decibelScale (b)) },
    { "ScaleDb a to b",        FORMULA (scaleDbToFloor (a, b)) },
    { "a+b",                   FORMULA (a + b) },
    { "a-b",                   FORMULA (a - b) },
    { "(a+b)/2",               FORMULA ((a + b) * 0.5) },
    { "a/2+b",                 FORMULA (a * 0.5 + b) },
    { "a/4+b/2",               FORMULA (a * 0.25 + b * 0.5) },
    { "(a+2b)/3",              FORMULA (weightedMean (a, b)) },
    { "a*b",                   FORMULA (a * b) },
    { "-a*b",                  FORMULA (-a * b) },
    { "a*10^b",                FORMULA (std::pow (10.0, b) * a) },
    { "|a+b|",                 FORMULA (std::abs (a + b)) },
    { "|a-b|",                 FORMULA (std::abs (a - b)) },
    { "min(a,b)",              FORMULA (smaller (a, b)) },
    { "max(a,b)",              FORMULA (larger (a, b)) },
    { "Quantize b to a",       FORMULA (quantize (a, b)) },
    { "b/(1-a)",               FORMULA (b / (1 - a)) },
    { "(a+b)^2",               FORMULA ((a + b) * (a + b)) },
    { "sin(a+b)",              FORMULA (std::sin (pi * (a + b))) },
    { "cos(a+b)",              FORMULA (std::cos (pi * (a + b))) },
    { "tri(a+b)",              FORMULA (triangleWave (a + b)) },
    { "warp(a,b)",             FORMULA (warp (a, b)) },
    { "a AND b",               FORMULA (a > 0 && b > 0) },
    { "a OR b",                FORMULA (a > 0 || b > 0) },
    { "ramp(f=a+b)",           FORMULA ((a + b) * kRampSlope) },
    { "ramp(f=a-b)",           FORMULA ((a - b) * kRampSlope) },
    { "ramp(f=(a+b)/4)",       FORMULA ((a + b) * kRampSlope * 0.25) },
    { "ramp(f=a*b)",           FORMULA (a * b * kRampSlope) },
    { "ramp(f=-a*b)",          FORMULA (-a * b * kRampSlope) },
    { "ramp(f=a*10^b)",        FORMULA (std::pow (10.0, b) * a * kRampSlope) },
    { "Diode(a-b)",            FORMULA (larger (0, a - b)) },
    { "Diode(a-b+.5)",         FORMULA (larger (0, a - b + 0.5)) },
    { "Diode(a-b-.5)",         FORMULA (larger (0, a - b - 0.5)) },
    { "Diode(a-b+.25)",        FORMULA (larger (0, a - b + 0.25)) },
    { "a(*unipolar)b",         FORMULA (bipolar (unipolar (a) * unipolar (b))) },
    { "a(/unipolar)b",         FORMULA (unipolarQuotient (a, b)) },
    { "Db(a)",                 FORMULA (decibelScale (a)) },
    { "gainpad+",              FORMULA (boostPad (a, b)) },
    { "gainpad-",              FORMULA (cutPad (a, b)) },
    { "ScaleDb(a,b)",          FORMULA (fromLevel (unipolar (a) * levelOf (b))) },
    { "exp(a,1/b)",            FORMULA (bipolar (std::pow (unipolar (a), 1 / unipolar (b)))) },
    { "a*unipolar(b)",         FORMULA (a * unipolar (b)) },
    { "TeskII",                FORMULA (a) },
    { "StoreBipolarDb",        FORMULA (stored (-levelOf (b) * a)) },
    { "a(/unipolarl)b",        FORMULA (larger (-1, smaller (1, unipolarQuotient (a, b)))) },
    { "bipolar",               FORMULA (bipolar (a)) },
    { "gainpad",               FORMULA (padSource (unipolar (a), unipolar (b))) },
    { "gainpadunip",           FORMULA (padSource (a, unipolar (b))) },
    { "BipolarLogSemilin",     FORMULA (logCurve (a, b)) },
    { "BipolarLogLin",         FORMULA (twoLogCurves (a, b, b)) },
    { "-a(bound)b",            FORMULA (larger (-1, -(2 * unipolar (a) / unipolar (b) - 1))) },
    { "FaderLogLin",           FORMULA (twoLogCurves (a, b, -0.99)) },
    { "sign(a,b)",             FORMULA (a > b ? 1 : -1) },
    { "StoreBipolarDbInv",     FORMULA (stored (levelOf (b) * a)), "StoreBipolarInv" },
    { "StoreBipolarDbHalf",    FORMULA (stored (larger (a, 0) * -levelOf (b))) },
    { "StoreBipolarDbHalfInv", FORMULA (stored (smaller (a, 0) * levelOf (b))), "StoreBipolarHalfInv" },
    { "a-symmetric(b)",        FORMULA (minusSymmetric (a, b)) },
    { "move b to middle",      FORMULA (moveToMiddle (a, b)) },
    { "a-boundedb",            FORMULA (a - bipolar (smaller (unipolar (b), 1))) },
    { "a-boundedsymmetric(b)", FORMULA (a - bipolar (1 / larger (unipolar (b), 1))) },
    { "symmetricdeform(a,b)",  FORMULA (symmetricDeform (a, b)) },
    { "deform(a,b)",           FORMULA (deform (a, b)) },
    { "RESERVED",              FORMULA (weightedMean (a, b)) },
};
// clang-format on

#undef FORMULA
} // namespace

std::span<const FunctionEntry> operatorRow()
{
    return operators;
}
} // namespace vorlan
