// A program's stereo delay.
#include "engine/stages/delay/delayer.h"

#include "engine/runtime/numbers/integers.h"
#include "engine/runtime/text/runtime_texts.h"

namespace vorlan
{
DelayerModulator::DelayerModulator (SignalTableRef signalTable, CoreRef<CorePool> linePool)
    : signals (std::move (signalTable)), pool (std::move (linePool)), source (signals, 0, 1)
{
}

void DelayerModulator::configure (const DelayerSettings& newSettings, std::int32_t sampleRate)
{
    lines.reset();
    delaying = false;
    delayOffset = 0;

    current = newSettings;
    current.minDelayMicroseconds = std::max (current.minDelayMicroseconds, 0);
    longestDelay = current.maxDelayMicroseconds < 1
                       ? -1
                       : microsecondsToSamples (sampleRate, current.maxDelayMicroseconds);
    shortestDelay = std::min (microsecondsToSamples (sampleRate, current.minDelayMicroseconds), longestDelay);
    source.assign (current.source);

    terms.clear();
    for (const auto& term : current.terms)
    {
        if (term.function == texts::none)
            continue;

        terms.push_back ({ Control (signals), Control (signals), &DelayTimeTable::find (term.function) });
        terms.back().a.assign (term.a);
        terms.back().b.assign (term.b);
    }

    if (longestDelay > 0)
    {
        const auto fade =
            std::min (microsecondsToSamples (sampleRate, current.fadeMicroseconds), longestDelay / 2);
        lines = Lines { { pool, longestDelay, fade }, { pool, longestDelay, fade } };
    }
}

void DelayerModulator::reset()
{
    configure ({}, 0);
}

// The delay is set in every tick: a line that has it already does nothing.
void DelayerModulator::tick (std::int32_t sampleRate, double tempo)
{
    if (! lines || tempo == 0)
        return;

    const auto wanted = terms.empty() ? delayFromSource() : delayFromTerms (sampleRate, tempo);
    const auto delay = saturatedInteger (double (wanted) + delayOffset);
    delaying = delay > 0;
    lines->left.setDelay (current.muteLeft ? 0 : delay);
    lines->right.setDelay (current.muteRight ? 0 : delay);
}

std::int32_t DelayerModulator::delayFromSource()
{
    const auto delay = wholeSteps ((longestDelay - shortestDelay) * source.value() + shortestDelay);
    signals->publish (Signal::delayer1, unitToBipolar (double (delay) / longestDelay));
    return delay;
}

std::int32_t DelayerModulator::delayFromTerms (std::int32_t sampleRate, double tempo)
{
    if (sampleRate < 1)
        return 0;

    double sum = 0;
    for (const auto& term : terms)
        sum += term.function->microseconds (term.a.value(), term.b.value(), tempo);

    const double longest = current.maxDelayMicroseconds, shortest = current.minDelayMicroseconds;
    const auto microseconds = std::max (shortest, std::min (longest, sum));
    signals->publish (Signal::delayer1, unitToBipolar (microseconds / longest));
    return microsecondsToSamples (sampleRate, saturatedInteger (microseconds));
}

void DelayerModulator::process (std::span<double> left, std::span<double> right)
{
    for (std::size_t i = 0; i < left.size(); ++i)
        processFrame (left[i], right[i]);
}

void DelayerModulator::clearLines()
{
    if (! lines)
        return;

    lines->left.clear();
    lines->right.clear();
}
} // namespace vorlan
