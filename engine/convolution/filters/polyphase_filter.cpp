// An FIR filter split into phases.
#include "engine/convolution/filters/polyphase_filter.h"

#include "bridges/kernel_routines.h"

#include <bit>

namespace vorlan
{
namespace
{
// The largest power of two that an int holds; the pool refuses far smaller batches.
constexpr int kLongestBatch = 1 << 30;

template <typename Phase, typename... Arguments>
std::vector<Phase> makePhases (const CoreRef<CorePool>& pool, std::span<const double> kernel,
                               std::size_t count, Arguments... arguments)
{
    std::vector<Phase> phases;
    std::vector<double> taps (kernel.size() / count);
    for (std::size_t phase = 0; phase < count; ++phase)
    {
        for (std::size_t tap = 0; tap < taps.size(); ++tap)
            taps[tap] = kernel[phase + tap * count];
        phases.emplace_back (pool, taps, arguments...);
    }
    return phases;
}
} // namespace

int CoreOvpz::setKernel (std::span<const double> kernel, int phases, int batchLength)
{
    directPhases.clear();
    batchedPhases.clear();
    if (phases < 1 || std::ssize (kernel) < phases)
        return 0;

    if (batchLength < 1)
    {
        directPhases = makePhases<DirectPhase> (pool, kernel, std::size_t (phases));
        return 0;
    }

    const auto latency = int (std::bit_ceil (unsigned (std::min (batchLength, kLongestBatch))));
    batchedPhases = makePhases<Tesk7> (pool, kernel, std::size_t (phases), latency);
    return latency;
}

double CoreOvpz::step (int phase, double input)
{
    if (! directPhases.empty())
        return directPhases[std::size_t (phase)].step (input);
    if (! batchedPhases.empty())
        return batchedPhases[std::size_t (phase)].pushBatched (input);
    return input;
}

CoreOvpz::DirectPhase::DirectPhase (const CoreRef<CorePool>& memoryPool, std::span<const double> taps)
    : kernel (memoryPool, std::ssize (taps)), accumulation (memoryPool, 2 * std::ssize (taps)),
      position (kernel.size())
{
    std::ranges::copy (taps, kernel.data());
}

double CoreOvpz::DirectPhase::step (double input)
{
    const auto length = kernel.size();
    bridges::stepFir (length, position, &input, kernel.data(), accumulation.data());
    const auto output = std::exchange (accumulation.data()[position], 0.0);
    if (++position == 2 * length)
        position = length;
    return output;
}
} // namespace vorlan
