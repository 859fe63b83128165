// The kernels that a leaf of a vector tree mixes.
#include "engine/stages/vectors/leaf_inputs.h"

#include "bridges/effects/time_stretch.h"
#include "bridges/kernel_routines.h"
#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/integers.h"

namespace vorlan
{
namespace
{
// Returns the peak of what it has written.
double writeSide (std::span<double> side, std::span<const double> samples, std::size_t leadingZeros)
{
    const auto start = std::min (leadingZeros, side.size());
    const auto kept = samples.first (std::min (samples.size(), side.size() - start));
    std::ranges::fill (side.first (start), 0.0);
    std::ranges::copy (kept, side.begin() + std::ptrdiff_t (start));
    std::ranges::fill (side.subspan (start + kept.size()), 0.0);

    double peak = 0;
    for (const auto sample : kept)
        peak = std::max (peak, std::abs (sample));
    return peak;
}

// The fade ends where the kernel does, also when it is the longer of the two.
void fadeEnd (KernelPair& kernels, int length, std::span<const double> fade)
{
    const auto count = std::min (length, int (fade.size()));
    bridges::fadeOutEnd (length, count, kernels.left.data(), kernels.right.data(), fade.last (count).data());
}
} // namespace

void LeafInputs::set (int index, std::span<const double> left, std::span<const double> right,
                      int leadingZeros, int length)
{
    const auto zeros = std::size_t (std::max (leadingZeros, 0));
    auto& input = inputs[index];
    input.playing.fitTo (
        context.pool,
        length > 0 ? length : saturatedInteger (double (zeros + std::max (left.size(), right.size()))));
    input.level = std::max (writeSide (input.playing.left.all(), left, zeros),
                            writeSide (input.playing.right.all(), right, zeros));
}

void LeafInputs::fitTo (int length)
{
    for (auto& input : inputs)
    {
        input.playing.fitTo (context.pool, length);
        if (! stretchable)
            continue;

        input.saved.fitTo (context.pool, length);
        input.stretched.fitTo (context.pool, length);
    }
}

void LeafInputs::copyUnstretchedFrom (const LeafInputs& other)
{
    for (std::size_t i = 0; i < std::min (inputs.size(), other.inputs.size()); ++i)
        inputs[i].playing.copyFrom (other.stretchable ? other.inputs[i].saved : other.inputs[i].playing);
}

void LeafInputs::clearStart (int count)
{
    for (auto& input : inputs)
        for (auto* side : input.playing.pointers())
            std::fill_n (side, std::min (count, input.playing.size()), 0.0);
}

double LeafInputs::levelAt (const VectorNodeSettings& settings, double position) const
{
    // Inputs that lie further than 1 outside the axis are not found.
    auto toBelow = position - *settings.minimum + 1, toAbove = *settings.maximum - position + 1;
    const Input *below = nullptr, *above = nullptr;

    for (std::size_t i = 0; i < inputs.size(); ++i)
    {
        const auto distance = settings.inputs[i].position - position;
        if (distance <= 0 && -distance < toBelow)
            std::tie (below, toBelow) = std::pair (&inputs[i], -distance);
        else if (distance > 0 && distance < toAbove)
            std::tie (above, toAbove) = std::pair (&inputs[i], distance);
    }

    if (below != nullptr && above != nullptr)
        return (toBelow * above->level + toAbove * below->level) / (toBelow + toAbove);
    return (below != nullptr ? below : above != nullptr ? above : &inputs.front())->level;
}

double LeafInputs::normalise (const VectorNodeSettings& settings, double target)
{
    if (! settings.limiterMix || inputs.empty())
        return 1;

    // The limiter's share brings each input to the target; the rest, the level at the handle.
    const auto share = *settings.limiterMix, handleLevel = levelAt (settings, *settings.gainHandle);
    const auto gainOf = [=] (const Input& input)
    {
        return target / input.level * share
               + target / (handleLevel != 0 ? handleLevel : input.level) * (1 - share);
    };

    std::optional<double> loudest;
    for (const auto& input : inputs)
        if (const auto peak = finiteOrZero (gainOf (input) * input.level); input.level > 0)
            loudest = std::max (loudest.value_or (peak), peak);

    if (loudest.value_or (0) == 0)
        return 0;

    for (auto& input : inputs)
        if (input.level > 0)
            input.playing.scale (finiteOrZero (gainOf (input) / *loudest));
    return *loudest;
}

void LeafInputs::prepareStretch()
{
    if (stretchable)
        return;

    for (auto& input : inputs)
    {
        input.saved = { context.pool, input.playing.size() };
        input.stretched = { context.pool, input.playing.size() };
        input.saved.copyFrom (input.playing);
    }
    stretchable = true;
}

void LeafInputs::stretch (double ratio, std::span<const double> fade)
{
    const auto tail = std::max (microsecondsToSamples (context.rate, context.stretch.tailMicroseconds), 0);

    for (auto& input : inputs)
    {
        auto& result = input.stretched;
        const auto room = result.size();
        result.copyFrom (input.saved);
        fadeEnd (result, room, fade);

        const auto sourceFrames = ratio > 1 ? int (room / ratio) : room;
        const auto frames =
            ratio == 1 ? room
                       : bridges::stretchInPlace (result.pointers(), context.rate, sourceFrames, room, ratio);

        const auto length = frames > tail ? frames - tail : frames;
        for (auto* side : result.pointers())
            std::fill (side + length, side + room, 0.0);
        fadeEnd (result, length, fade);
    }
}

void LeafInputs::commitStretch()
{
    for (auto& input : inputs)
        std::swap (input.playing, input.stretched);
}
} // namespace vorlan
