// One audio file of an element.
#include "engine/program/elements/kernel_file.h"

#include "engine/convolution/audio_files/rate_conversion.h"
#include "engine/convolution/audio_files/wave_reader.h"

#include <cmath>
#include <numeric>

namespace vorlan
{
namespace
{
// How long the converter's filter rings behind the last frame, in samples of the lower rate: kZeroCrossings
// in rate_conversion.cpp.
constexpr int kRinging = 64;

std::int64_t dividedUp (std::int64_t dividend, std::int64_t divisor)
{
    return (dividend + divisor - 1) / divisor;
}

template <typename Sample>
std::span<Sample> from (std::span<Sample> samples, std::int64_t first)
{
    return samples.subspan (std::size_t (std::min<std::int64_t> (first, std::ssize (samples))));
}

double sumOf (std::span<const double> samples)
{
    return std::accumulate (samples.begin(), samples.end(), 0.0);
}

// The resampling filter rings before the first kept sample, too. What is cut off there is added to that
// sample, which keeps the kernel's gain at DC.
void convertKernel (std::span<const double> frames, std::span<double> kernel, RateChange change,
                    int firstKept)
{
    convertRate (frames, kernel, change);
    for (const auto ratio = change.ratio(); auto& sample : kernel)
        sample /= ratio;

    const auto keptFrames = from (frames, dividedUp (std::int64_t (firstKept) * change.from, change.to));
    if (const auto kept = from (kernel, firstKept); ! kept.empty())
        kept.front() += sumOf (keptFrames) - sumOf (kept);
}

MultiChannelBuffer converted (const MultiChannelBuffer& file, RateChange change, int firstKept,
                              const CoreRef<CorePool>& pool, const MemoryBudget& budget)
{
    const auto ringing = dividedUp (std::int64_t (kRinging) * std::max (change.from, change.to), change.from);
    const auto length = change.convertedFrames (file.frameCount()) + ringing;
    budget.checkRoomFor (length, file.channelCount());

    MultiChannelBuffer kernel (pool, std::int32_t (length), file.channelCount());
    for (int side = 0; side < file.channelCount(); ++side)
        convertKernel (file.channel (side), kernel.channel (side), change, firstKept);
    return kernel;
}

} // namespace

KernelFile::KernelFile (std::string_view path, int shift, const ReadingContext& context,
                        const MemoryBudget& budget)
    : zeros (std::max (shift, 0)), firstKept (std::max (-shift, 0))
{
    WaveReader reader (context.files, context.pool);
    reader.open (path);
    samples = reader.takeSamples();
    rateOfFile = reader.rate();

    if (const RateChange change { rateOfFile, context.rate }; change.from != change.to)
    {
        if (! change.isPossible())
            throw CoreAnsx ("Audio file " + std::string (path) + ": " + std::to_string (change.from)
                            + " Hz cannot be converted to " + std::to_string (change.to) + " Hz");
        samples = converted (samples, change, firstKept, context.pool, budget);
    }
}

int KernelFile::length() const
{
    return int (std::min<std::int64_t> (zeros + std::ssize (side (0)), INT32_MAX));
}

std::span<const double> KernelFile::side (int index) const
{
    return from (samples.channel (std::min<int> (index, samples.channelCount() - 1)), firstKept);
}
} // namespace vorlan
