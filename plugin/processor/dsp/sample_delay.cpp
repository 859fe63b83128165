// Delays one channel by a whole number of samples.
#include "plugin/processor/dsp/sample_delay.h"

#include <algorithm>

namespace orvanthelium
{
namespace
{
// Long blocks are processed in runs of at most this length. Each run is written before it is read, so the
// ring is longer than the longest delay by one run.
constexpr std::size_t longestRun = 512;
} // namespace

void SampleDelay::prepare (int maximumDelay)
{
    maximum = maximumDelay;
    ring.assign (std::size_t (maximum) + longestRun, 0);
    writeIndex = 0;
}

void SampleDelay::clear()
{
    std::ranges::fill (ring, 0.0f);
}

void SampleDelay::process (std::span<const float> input, std::span<float> output, int delay)
{
    run (input, output, delay);
}

void SampleDelay::process (std::span<const double> input, std::span<double> output, int delay)
{
    run (input, output, delay);
}

template <typename Sample>
void SampleDelay::feed (std::span<Sample> input)
{
    while (! input.empty())
    {
        const auto count = std::min (input.size(), ring.size() - writeIndex);
        std::copy_n (input.begin(), count, &ring[writeIndex]);
        input = input.subspan (count);
        writeIndex += count;
        if (writeIndex == ring.size())
            writeIndex = 0;
    }
}

template <typename Sample>
void SampleDelay::run (std::span<const Sample> input, std::span<Sample> output, int delay)
{
    const auto lag = std::size_t (std::clamp (delay, 0, maximum));

    for (std::size_t done = 0; done < input.size();)
    {
        const auto readIndex = writeIndex >= lag ? writeIndex - lag : writeIndex + ring.size() - lag;
        const auto untilWrap = ring.size() - std::max (writeIndex, readIndex);
        const auto count = std::min ({ input.size() - done, untilWrap, longestRun });

        std::copy_n (&input[done], count, &ring[writeIndex]);
        std::copy_n (&ring[readIndex], count, &output[done]);

        done += count;
        writeIndex += count;
        if (writeIndex == ring.size())
            writeIndex = 0;
    }
}

template <typename Sample>
void SampleDelay::read (std::span<Sample> output, int delay) const
{
    const auto age = output.size() + std::size_t (delay);
    const auto start = writeIndex >= age ? writeIndex - age : writeIndex + ring.size() - age;
    const auto untilWrap = std::min (output.size(), ring.size() - start);

    std::copy_n (&ring[start], untilWrap, output.begin());
    std::copy_n (ring.begin(), output.size() - untilWrap, output.begin() + std::ptrdiff_t (untilWrap));
}

template void SampleDelay::feed (std::span<float>);
template void SampleDelay::feed (std::span<double>);
template void SampleDelay::read (std::span<float>, int) const;
template void SampleDelay::read (std::span<double>, int) const;
} // namespace orvanthelium
