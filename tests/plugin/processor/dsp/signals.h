// Stereo signals for the tests, and ways to compare them.
#pragma once

#include "plugin/processor/dsp/stereo_block.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace orvanthelium
{
template <typename Sample>
struct Signal
{
    explicit Signal (std::size_t length, Sample leftValue = 0, Sample rightValue = 0)
        : left (length, leftValue), right (length, rightValue)
    {
    }

    explicit Signal (StereoBlock<Sample> source)
        : left (source.left.begin(), source.left.end()), right (source.right.begin(), source.right.end())
    {
    }

    static Signal impulse (std::size_t length, Sample leftValue, Sample rightValue)
    {
        Signal signal (length);
        signal.left[0] = leftValue;
        signal.right[0] = rightValue;
        return signal;
    }

    // White and uncorrelated.
    static Signal noise (std::size_t length, std::mt19937& random, Sample peak = Sample (0.5))
    {
        Signal signal (length);
        std::uniform_real_distribution<Sample> values (-peak, peak);
        for (auto* channel : { &signal.left, &signal.right })
            std::ranges::generate (*channel, [&] { return values (random); });
        return signal;
    }

    std::size_t size() const { return left.size(); }
    StereoBlock<Sample> block() { return { left, right }; }

    template <typename Action>
    void inBlocksOf (std::size_t blockSize, Action action)
    {
        for (std::size_t start = 0; start < size(); start += blockSize)
        {
            const auto count = std::min (blockSize, size() - start);
            action (StereoBlock<Sample> { { &left[start], count }, { &right[start], count } });
        }
    }

    Signal delayedBy (std::size_t delay) const
    {
        Signal late (size());
        std::copy_n (left.data(), size() - delay, &late.left[delay]);
        std::copy_n (right.data(), size() - delay, &late.right[delay]);
        return late;
    }

    std::vector<Sample> left, right;
};

// Infinite when the lengths differ or a sample is not a number.
template <typename Sample>
double largestDifference (const Signal<Sample>& a, const Signal<Sample>& b)
{
    if (a.size() != b.size())
        return HUGE_VAL;

    double largest = 0;
    for (std::size_t i = 0; i < a.size(); ++i)
        for (const double difference : { a.left[i] - b.left[i], a.right[i] - b.right[i] })
            largest = std::isnan (difference) ? HUGE_VAL : std::max (largest, std::abs (difference));
    return largest;
}

// Mostly of any length up to the maximum, and often at either end of that range.
inline std::size_t someBlockSize (std::mt19937& random, std::size_t maximum)
{
    const auto kind = random() % 8;
    return kind == 0 ? random() % 3 : kind == 1 ? maximum : 1 + random() % maximum;
}
} // namespace orvanthelium
