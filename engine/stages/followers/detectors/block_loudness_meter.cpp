// The engine's own loudness meter.
#include "engine/stages/followers/detectors/block_loudness_meter.h"

#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/levels.h"

#include <utility>

namespace vorlan
{
namespace
{
constexpr int kBlocksPerSecond = 20;
constexpr int kShortWindowBlocks = 8, kLongWindowBlocks = 60;
constexpr int kBlocksPerShortEntry = 2, kBlocksPerLongEntry = 10;
constexpr int kFewestShortEntries = 50, kFewestLongEntries = 20;
constexpr float kIntegratedGateDb = -10, kRangeGateDb = -20;
constexpr float kFilterGainAt1kHzDb = 0.6976f;
} // namespace

CoreEvf8::WeightingFilter::WeightingFilter (float sampleRate)
{
    const auto corner = float (1 / std::tan (double (4712.389f / sampleRate)));
    const auto high = corner * 1.12201f, low = corner / 1.12201f, damping = 210 / sampleRate + 1.4085f;
    const auto divisor = 1 + damping * low + low * low;
    a1 = (2 - 2 * low * low) / divisor;
    a2 = (1 - damping * low + low * low) / divisor;

    const auto step = 48 / sampleRate, first = 4.9886074f * step, second = 6.229801f * step * step;
    const auto sum = 1 + first + second;
    k2 = 4 * second / sum;
    k1 = 2 * first / sum + k2;

    const auto gain = 1.004995f / sum;
    b0 = gain * (1 + damping * high + high * high) / divisor;
    b1 = gain * (2 - 2 * high * high) / divisor;
    b2 = gain * (1 - damping * high + high * high) / divisor;
}

float CoreEvf8::WeightingFilter::energyOf (std::span<const float> samples)
{
    float sum = 0;
    for (const auto x : samples)
    {
        const auto w = x - a1 * w1 - a2 * w2 + 1e-15f; // keeps subnormals away
        const auto y = b0 * w + b1 * w1 + b2 * w2 - k1 * firstIntegral - k2 * secondIntegral;
        secondIntegral += firstIntegral;
        firstIntegral += y;
        w2 = std::exchange (w1, w);
        sum += y * y;
    }

    for (auto* state : { &w1, &w2, &firstIntegral, &secondIntegral })
        *state = float (finiteOrZero (*state));
    return sum;
}

CoreEvf8::CoreEvf8 (float sampleRate, Reading wanted)
    : reading (wanted), filter (sampleRate),
      blockLength (std::max (saturatedInteger (sampleRate) / kBlocksPerSecond, 1)), remaining (blockLength)
{
}

void CoreEvf8::process (Block block)
{
    for (auto rest = block.samples; ! rest.empty();)
    {
        const auto count = std::min (remaining, int (rest.size()));
        energy += filter.energyOf (rest.first (count));
        rest = rest.subspan (count);

        remaining -= count;
        if (remaining == 0)
            endBlock();
    }
}

void CoreEvf8::endBlock()
{
    blockPowers[blockCount++ % blockPowers.size()] = std::exchange (energy, 0.0f) / float (blockLength);
    remaining = blockLength;

    shortLevel = windowLevel (kShortWindowBlocks);
    longLevel = windowLevel (kLongWindowBlocks);
    if (reading != Reading::shortWindow && reading != Reading::longWindow)
        fillHistograms();
}

float CoreEvf8::windowLevel (int blocks) const
{
    float sum = 0;
    for (int age = 1; age <= blocks; ++age)
        sum += blockPowers[(blockCount - std::uint64_t (age)) % blockPowers.size()];

    const auto decibels = 10 * std::log10 (sum / float (blocks)) - kFilterGainAt1kHzDb;
    return std::isfinite (decibels) ? std::max (decibels, kFloorDb) : kFloorDb;
}

void CoreEvf8::fillHistograms()
{
    if (blockCount % kBlocksPerShortEntry == 0)
        shortHistogram.add (shortLevel);
    if (blockCount % kBlocksPerLongEntry != 0)
        return;

    longHistogram.add (longLevel);
    if (shortHistogram.count() >= kFewestShortEntries)
    {
        relativeGate = shortHistogram.meanLevel() + kIntegratedGateDb;
        integrated = shortHistogram.meanLevelFrom (relativeGate);
    }
    if (longHistogram.count() >= kFewestLongEntries)
        range = longHistogram.rangeFrom (longHistogram.meanLevel() + kRangeGateDb);
}

double CoreEvf8::level()
{
    const float inReadingOrder[] { shortLevel, longLevel, integrated, relativeGate, range.low - range.high };
    return dbToGain (inReadingOrder[int (reading)]);
}
} // namespace vorlan
