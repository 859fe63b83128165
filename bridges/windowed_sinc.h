// The impulse response that the resampling filters are made of.
#pragma once

namespace bridges
{
// sin (pi x) / (pi x) under a Kaiser window that reaches from -halfWidth to halfWidth, and 0 outside it. It
// is exactly 1 at 0 and exactly 0 at every other whole number.
double windowedSinc (double x, double halfWidth, double beta);
} // namespace bridges
