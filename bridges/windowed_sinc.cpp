// The impulse response that the resampling filters are made of.
#include "bridges/windowed_sinc.h"

#include <cmath>
#include <numbers>

namespace bridges
{
namespace
{
// std::cyl_bessel_i goes through lgamma, which writes to a global.
double besselI0 (double x)
{
    double sum = 1, term = 1;
    for (int k = 1; term > 1e-17 * sum; ++k)
    {
        term *= x * x / (4.0 * k * k);
        sum += term;
    }
    return sum;
}
} // namespace

double windowedSinc (double x, double halfWidth, double beta)
{
    if (x == 0)
        return 1;
    if (x == std::trunc (x) || std::abs (x) > halfWidth)
        return 0;

    const auto angle = std::numbers::pi * x, place = x / halfWidth;
    return std::sin (angle) / angle * besselI0 (beta * std::sqrt (1 - place * place)) / besselI0 (beta);
}
} // namespace bridges
