// Runs a function on a stereo signal at a raised rate, up and down through a program's own FIR kernel.
#pragma once

#include "bridges/effects/oversampler.h"
#include "engine/convolution/scheme/sample_array.h"

#include <memory>

namespace vorlan
{
struct FirFormSettings
{
    int blockLength = 1, factor = 1;
    int batchLength = 0;      // from 1 up the filters convolve in batches, and are late by one each
    bool singlePhase = false; // the whole kernel runs at the raised rate, on zeros between the samples
};

// One channel's two filters.
class FirChannel
{
public:
    virtual ~FirChannel() = default;

    // Returns `factor` raised samples for each base sample, which may be changed until `decimate` reads them.
    virtual double* interpolate (std::span<const double> base) = 0;
    virtual void decimate (std::span<double> base) = 0;

    // Of both together, in raised samples, without the kernel's own.
    virtual int latency() const = 0;
};

// At an even factor, a kernel with a sum of factor / 2 keeps the level. Only the constructor allocates.
class FirClipperForm
{
public:
    using BlockFunction = bridges::Oversampler::BlockFunction;

    // The factor at which it runs: 1 when the kernel lacks a tap for some phase.
    static int factorFor (const FirFormSettings&, std::span<const double> kernel);

    FirClipperForm (const CoreRef<CorePool>&, const FirFormSettings&, std::span<const double> kernel,
                    BlockFunction);

    // In base samples, to the kernel's highest tap.
    int latency() const { return delay; }

    // In place, at most the block length.
    void process (bridges::StereoChannels, int count);

private:
    BlockFunction function;
    int factor, delay = 0;
    std::array<std::unique_ptr<FirChannel>, 2> channels;
};
} // namespace vorlan
