// Detectors that move like the needle or the bar of a level meter. Tiny constants are added to keep
// subnormals away.
#include "engine/stages/followers/detectors/meter_ballistics.h"

#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/levels.h"

namespace vorlan
{
namespace
{
constexpr std::size_t kGroup = 4;
constexpr float kMostCharge = 20;

constexpr PeakBallistics::Speeds kFastPeak { 4000, 17200, 7 };
constexpr float kFastPeakScale = 0.502f;

template <typename Action>
void forEachGroup (std::span<const float> samples, Action action)
{
    for (std::size_t start = 0; start + kGroup <= samples.size(); start += kGroup)
        action (samples.subspan (start).first<kGroup>());
}

// The filters are unstable when the sample rate is too low.
float keptWithin (float state, float low, float high)
{
    return std::clamp (float (finiteOrZero (state)), low, high);
}
} // namespace

PeakBallistics::PeakBallistics (Speeds speeds, float sampleRate)
    : fastAttack (speeds.fastAttack / sampleRate), slowAttack (speeds.slowAttack / sampleRate),
      decay (1 - speeds.decay / sampleRate)
{
}

float PeakBallistics::step (std::span<const float> group)
{
    fast *= decay;
    slow *= decay;
    for (const auto sample : group)
    {
        fast += std::max (std::abs (sample) - fast, 0.0f) * fastAttack;
        slow += std::max (std::abs (sample) - slow, 0.0f) * slowAttack;
    }
    return fast + slow;
}

void PeakBallistics::endBlock (float leastCharge)
{
    fast = keptWithin (fast + leastCharge, 0, kMostCharge);
    slow = keptWithin (slow + leastCharge, 0, kMostCharge);
}

void CoreEvf1::process (Block block)
{
    float highest = 0;
    forEachGroup (block.samples,
                  [&] (auto group)
                  {
                      const auto feedback = slow * 0.5f;
                      for (const auto sample : group)
                          fast += (std::abs (sample) - feedback - fast) * speed;
                      slow += (fast - slow) * (kGroup * speed);
                      highest = std::max (highest, slow);
                  });

    fast = keptWithin (fast, -kMostCharge, kMostCharge);
    slow = keptWithin (slow + 1e-10f, -kMostCharge, kMostCharge);
    peak.offer (highest);
}

CoreEvf2::CoreEvf2 (float sampleRate)
    : ballistics (kFastPeak, sampleRate * bridges::FourfoldUpsampler::kFactor)
{
}

void CoreEvf2::process (Block block)
{
    float highest = 0;
    for (const auto sample : block.samples)
        highest = std::max (highest, ballistics.step (upsampler.raise (sample)));

    ballistics.endBlock (1e-20f);
    peak.offer (highest);
}

double CoreEvf2::level()
{
    return kFastPeakScale * peak.read();
}

void CoreEvf3::process (Block block)
{
    float highest = 0;
    for (const auto sample : block.samples)
        for (const auto raised : upsampler.raise (sample))
            highest = std::max (highest, std::abs (raised));
    peak.offer (highest);
}

void ProgrammeMeter::process (Block block)
{
    float highest = 0;
    forEachGroup (block.samples, [&] (auto group) { highest = std::max (highest, ballistics.step (group)); });

    ballistics.endBlock (1e-10f);
    peak.offer (highest);
}

void CoreEvf6::process (Block block)
{
    forEachGroup (block.samples,
                  [&] (auto group)
                  {
                      for (const auto sample : group)
                          fast += (sample * sample - fast) * speed;
                      slow += (fast - slow) * (kGroup * speed);
                  });
    peak.offer (slow > 0 ? std::sqrt (2 * slow) : 0);

    constexpr float mostPower = 50;
    fast = keptWithin (fast + 1e-20f, 0, mostPower);
    slow = keptWithin (slow + 1e-20f, 0, mostPower);
}

void CoreEvf7::process (Block block)
{
    const auto count = int (block.samples.size());
    if (std::exchange (lastBlockSize, count) != count)
        fall = std::pow (10.0f, -0.75f * float (count) / rate);

    float highest = 0;
    for (const auto sample : block.samples)
        highest = std::max (highest, std::abs (sample));

    if (highest >= held)
    {
        held = highest;
        holdCountdown = saturatedInteger (rate * 0.5f + 0.5f);
    }
    else if (holdCountdown > 0)
    {
        holdCountdown -= count;
    }
    else
    {
        held = held * fall + 1e-10f;
    }
}

CoreEvf9::CoreEvf9 (float sampleRate) : ballistics (kFastPeak, sampleRate) {}

void CoreEvf9::process (Block block)
{
    float highest = 0;
    for (const auto& sample : block.samples)
        highest = std::max (highest, ballistics.step ({ &sample, 1 }));

    ballistics.endBlock (1e-20f);
    peak.offer (highest);
}

double CoreEvf9::level()
{
    return kFastPeakScale * peak.read();
}

void CoreEf11::process (Block block)
{
    for (std::size_t i = 0; i < block.samples.size(); ++i)
    {
        a += (block.samples[i] - a) * lowPass + 1e-20f;
        b += (block.second[i] - b) * lowPass + 1e-20f;
        cross += (a * b - cross) * averaging;
        powerA += (a * a - powerA) * averaging;
        powerB += (b * b - powerB) * averaging;
    }

    for (auto* state : { &a, &b, &cross, &powerA, &powerB })
        *state = float (finiteOrZero (*state));
    for (auto* average : { &cross, &powerA, &powerB })
        *average += 1e-10f;
}

double CoreEf11::level()
{
    return bipolarToUnipolar (cross / std::sqrt (powerA * powerB + 1e-10f));
}
} // namespace vorlan
