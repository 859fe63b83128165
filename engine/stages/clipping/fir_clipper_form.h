// Oversamples a stereo signal for a function, with a program's own FIR kernel as the filter up and down.
#pragma once

#include "bridges/effects/oversampler.h"
#include "engine/convolution/scheme/sample_array.h"

#include <memory>

namespace vorlan
{
struct FirFormSettings
{
    int blockLength = 1, factor = 1;

    // When above 0, the filters convolve that many samples at a time, rounded up to a power of two, and each
    // adds as much latency.
    int batchLength = 0;

    // The whole kernel filters the zero-stuffed signal. Else its last taps are dropped, if they don't fill
    // every phase.
    bool singlePhase = false;
};

// The filters up and down, for both channels.
class FirFilters
{
public:
    virtual ~FirFilters() = default;

    // Returns `factor` oversampled samples for each sample. They are changed in place, and `decimate` reads
    // them.
    virtual bridges::StereoChannels interpolate (bridges::StereoChannels base, int count) = 0;
    virtual void decimate (bridges::StereoChannels base, int count) = 0;

    // The latency of both filters together, in oversampled samples, without the delay of the kernel itself.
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

    // In samples of the base rate. The kernel's own delay counts up to its highest tap.
    int latency() const { return delay; }

    // In place, at most the block length.
    void process (bridges::StereoChannels, int count);

private:
    BlockFunction function;
    int factor, delay = 0;
    std::unique_ptr<FirFilters> filters;
};
} // namespace vorlan
