// Fade curves and cosine-sum windows.
#include "engine/runtime/numbers/curves.h"

#include "engine/runtime/numbers/levels.h"

#include <array>
#include <cmath>
#include <numbers>

namespace vorlan
{
namespace
{
constexpr int kFirstDecibelCurve = 20, kFirstWindowCurve = 31;

// The weights of cos 0x, cos 1x, cos 2x and so on, where x makes one turn over the window.
constexpr double kHann[] { 0.5, -0.5 };
constexpr double kHamming[] { 0.53836, -0.46164 };
constexpr double kFlatTop[] { 1.0, -1.93, 1.29, -0.388, 0.032 };
constexpr double kBlackmanNuttall[] { 0.3635819, -0.4891775, 0.1365995, -0.0106411 };
constexpr double kAlbrecht[] { 2.151527506679809e-1,  -3.731348357785249e-1, 2.424243358446660e-1,
                               -1.166907592689211e-1, 4.077422105878731e-2,  -1.000904500852923e-2,
                               1.639806917362033e-3,  -1.651660820997142e-4, 8.884663168541479e-6,
                               -1.938617116029048e-7, 8.482485599330470e-10 };
constexpr std::array<std::span<const double>, 5> kWindows { kHann, kHamming, kFlatTop, kBlackmanNuttall,
                                                            kAlbrecht };

// 1 for an unknown type, and for a window of a single point, which has no shape.
double windowAt (int type, std::size_t index, std::size_t lastIndex)
{
    if (type < 0 || type >= std::ssize (kWindows) || lastIndex == 0)
        return 1.0;

    const double angle = 2.0 * std::numbers::pi * double (index) / double (lastIndex);
    double sum = 0.0;
    for (int term = 0; const double weight : kWindows[std::size_t (type)])
        sum += weight * std::cos (term++ * angle);
    return sum;
}

// The step is subtracted again and again, not multiplied: its rounding is part of the curve.
template <typename Shape>
void fillFalling (std::span<double> curve, double start, double fall, int exponent, Shape shape)
{
    const double step = curve.size() > 1 ? fall * (1.0 / double (curve.size() - 1)) : 0.0;
    for (double position = start; auto& entry : curve)
    {
        const double base = shape (position);
        double power = base;
        for (int factors = 1; factors < exponent; ++factors)
            power *= base;
        entry = std::max (0.0, flushSubnormal (power));
        position -= step;
    }
}
} // namespace

void makeFadeCurve (std::span<double> curve, int type)
{
    if (type < kFirstDecibelCurve)
        return fillFalling (curve, 1.0, 1.0, type, [] (double gain) { return gain; });
    if (type < kFirstWindowCurve)
        return fillFalling (curve, 0.0, 100.0, type - kFirstDecibelCurve, dbToGain);

    const auto centre = curve.size() - 1;
    for (std::size_t i = 0; i < curve.size(); ++i)
        curve[i] = windowAt (type - kFirstWindowCurve, centre + i, 2 * centre);
}

void applyWindow (std::span<double> values, int type)
{
    for (std::size_t i = 0; i < values.size(); ++i)
        values[i] *= windowAt (type, i, values.size() - 1);
}
} // namespace vorlan
