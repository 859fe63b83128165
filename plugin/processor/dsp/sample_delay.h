// Delays one channel by a whole number of samples.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace orvanthelium
{
// The line holds single precision: double samples are rounded on their way through, also at delay 0.
// Blocks may have any length.
class SampleDelay
{
public:
    // Also empties the line.
    void prepare (int maximumDelay);
    void clear();

    // The sample that went in so long ago: 1 is the latest. The age is at most the prepared maximum.
    float sampleOfAge (int age) const
    {
        return ring[(writeIndex + ring.size() - std::size_t (age)) % ring.size()];
    }

    // The delay is held within 0 and the prepared maximum. A change takes effect at once and reads what
    // went in that long ago.
    template <typename Sample>
    void process (std::span<Sample> samples, int delay)
    {
        process (samples, samples, delay);
    }

    // Output and input have the same length, and are either the same samples or apart.
    void process (std::span<const float> input, std::span<float> output, int delay);
    void process (std::span<const double> input, std::span<double> output, int delay);

    // Writes into the line without reading from it.
    template <typename Sample>
    void feed (std::span<Sample> input);

    // What comes out late by this delay beside the latest samples that were fed. Their number and the delay
    // are together at most the prepared maximum.
    template <typename Sample>
    void read (std::span<Sample> output, int delay) const;

private:
    template <typename Sample>
    void run (std::span<const Sample> input, std::span<Sample> output, int delay);

    std::vector<float> ring;
    int maximum = 0;
    std::size_t writeIndex = 0;
};
} // namespace orvanthelium
