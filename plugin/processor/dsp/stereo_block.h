// Two channels of audio: a view of them, storage to view, and their mid and side.
#pragma once

#include <algorithm>
#include <cstddef>
#include <span>
#include <tuple>
#include <vector>

namespace orvanthelium
{
// A non-owning view. Both channels have the same length.
template <typename Sample>
struct StereoBlock
{
    std::size_t size() const { return left.size(); }

    std::span<Sample> left, right;
};

template <typename Sample>
void clear (StereoBlock<Sample> block)
{
    std::ranges::fill (block.left, Sample());
    std::ranges::fill (block.right, Sample());
}

// target = operation (target, operand), sample by sample.
template <typename Sample, typename Operation>
void combine (StereoBlock<Sample> target, StereoBlock<Sample> operand, Operation operation)
{
    std::transform (target.left.begin(), target.left.end(), operand.left.begin(), target.left.begin(),
                    operation);
    std::transform (target.right.begin(), target.right.end(), operand.right.begin(), target.right.begin(),
                    operation);
}

template <typename Sample>
Sample midOf (Sample left, Sample right)
{
    return (left + right) * Sample (0.5);
}

template <typename Sample>
Sample sideOf (Sample left, Sample right)
{
    return (left - right) * Sample (0.5);
}

template <typename Sample>
void splitIntoMidAndSide (StereoBlock<Sample> block, std::span<Sample> mid, std::span<Sample> side)
{
    for (std::size_t i = 0; i < block.size(); ++i)
    {
        mid[i] = midOf (block.left[i], block.right[i]);
        side[i] = sideOf (block.left[i], block.right[i]);
    }
}

template <typename Sample>
void joinMidAndSide (std::span<Sample> mid, std::span<Sample> side, StereoBlock<Sample> block)
{
    for (std::size_t i = 0; i < block.size(); ++i)
    {
        block.left[i] = mid[i] + side[i];
        block.right[i] = mid[i] - side[i];
    }
}

template <typename Sample>
class StereoBuffer
{
public:
    void prepare (int maximumBlockSize)
    {
        left.assign (std::size_t (maximumBlockSize), 0);
        right.assign (std::size_t (maximumBlockSize), 0);
    }

    StereoBlock<Sample> first (std::size_t count)
    {
        return { std::span (left).first (count), std::span (right).first (count) };
    }

    StereoBlock<Sample> copyOf (StereoBlock<Sample> block)
    {
        const auto copy = first (block.size());
        std::ranges::copy (block.left, copy.left.begin());
        std::ranges::copy (block.right, copy.right.begin());
        return copy;
    }

private:
    std::vector<Sample> left, right;
};

// Two instances of a template, for single and for double precision: std::get<Thing<Sample>> picks one.
template <template <typename> class Thing>
using PerPrecision = std::tuple<Thing<float>, Thing<double>>;

template <typename Single, typename Double, typename Action>
void forBoth (std::tuple<Single, Double>& things, Action action)
{
    action (std::get<Single> (things));
    action (std::get<Double> (things));
}
} // namespace orvanthelium
