// What an envelope follower's input passes.
#include "engine/stages/followers/side_chain_filter.h"

#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/levels.h"

#include <numbers>
#include <utility>

namespace vorlan
{
namespace
{
// Highest degree first, which is the order of a filter's delays.
constexpr std::array<double, 4> polynomialFromRoots (std::array<double, 3> roots)
{
    std::array<double, 4> coefficients { 1 };
    for (const auto root : roots)
        for (auto i = roots.size(); i > 0; --i)
            coefficients[i] -= root * coefficients[i - 1];
    return coefficients;
}

constexpr auto kTiltZeros = polynomialFromRoots ({ 0.99572754, 0.94790649, 0.53567505 });
constexpr auto kTiltPoles = polynomialFromRoots ({ 0.98443604, 0.83392334, 0.07568359 });

constexpr double kHighestFrequency = 0.49;
} // namespace

void SideChainFilter::setHighPass (double frequency, int order)
{
    const auto tangent =
        std::tan (std::numbers::pi * std::clamp (finiteOrZero (frequency), 0.0, kHighestFrequency));
    const auto k = tangent * (std::numbers::sqrt2 + tangent);
    feedback = 1 / (k + 1);
    gain = 1 - k;
    stageCount = std::clamp (order / 2, 0, int (stages.size()));
}

void SideChainFilter::process (std::span<double> samples)
{
    for (auto& sample : samples)
        sample = tilted ? tilt (sample) : highPass (sample);
}

double SideChainFilter::highPass (double x)
{
    for (auto& stage : std::span (stages).first (stageCount))
    {
        stage.lastOutput = flushSubnormal ((feedback * stage.lastOutput + x - stage.lastInput) * gain);
        stage.lastInput = std::exchange (x, stage.lastOutput);
    }
    return x;
}

double SideChainFilter::tilt (double x)
{
    const auto y = flushSubnormal (x + tiltState[0]);
    for (std::size_t i = 1; i < tiltState.size(); ++i)
        tiltState[i - 1] = flushSubnormal (x * kTiltZeros[i] - y * kTiltPoles[i] + tiltState[i]);
    return y;
}
} // namespace vorlan
