// The Fourier transform of real samples, in double precision.
#pragma once

#include <memory>

namespace bridges
{
// Construction may plan a transform, or wait for a thread that does, so it is not for the audio thread. The
// transforms allocate nothing and may run on any number of threads at once.
//
// A spectrum is size / 2 + 1 pairs of real and imaginary part: size + 2 doubles. Both arrays start on a
// multiple of 16 bytes and do not overlap. Neither direction scales, so a round trip multiplies by size.
class RealFft
{
public:
    // size is a power of two, at least 2.
    explicit RealFft (int size);

    int size() const;

    void forward (const double* samples, double* spectrum) const;

    // Destroys the spectrum.
    void inverse (double* spectrum, double* samples) const;

private:
    struct Plans;
    static std::shared_ptr<const Plans> plansFor (int size);

    std::shared_ptr<const Plans> plans;
};
} // namespace bridges
