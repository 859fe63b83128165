// A program's stereo delay: a share of its longest time, or the sum of up to eight timed terms.
#pragma once

#include "engine/stages/controls/control.h"
#include "engine/stages/delay/delay_line.h"
#include "engine/stages/delay/delay_times.h"

#include <optional>

namespace vorlan
{
struct DelayTermSettings
{
    CoreString a = "0", b = "0";
    CoreString function = "0"; // a key of the DelayTimeTable; with "0" the term is unused
};

struct DelayerSettings
{
    std::int32_t maxDelayMicroseconds = 0, minDelayMicroseconds = 0;
    std::int32_t fadeMicroseconds = 2000;
    CoreString source = "ON";                 // chooses between the two times, unless a term is used
    bool muteLeft = false, muteRight = false; // that side passes undelayed
    std::array<DelayTermSettings, 8> terms = {};
};

// Publishes its delay as DELAYER1. Its owner keeps `configure` and `reset` away from the rest, which is for
// the audio thread.
class DelayerModulator
{
public:
    DelayerModulator (SignalTableRef signals, CoreRef<CorePool> pool);

    // Undelayed until the first tick. It stays inactive when the longest delay is less than a sample, and
    // when it throws CoreAnsx because memory is short.
    void configure (const DelayerSettings& newSettings, std::int32_t sampleRate);

    // Inactive, with the default settings and without its lines.
    void reset();

    // Samples that are added to the delay from the next tick on. `configure` sets 0.
    void setDelayOffset (std::int32_t samples) { delayOffset = samples; }

    // A tempo of 0 leaves everything as it is.
    void tick (std::int32_t sampleRate, double tempo);

    void processFrame (double& left, double& right)
    {
        if (! lines)
            return;
        left = lines->left.process (left);
        right = lines->right.process (right);
    }

    // Both of one length.
    void process (std::span<double> left, std::span<double> right);
    void clearLines();

    const DelayerSettings& settings() const { return current; }
    bool isActive() const { return lines.has_value(); }
    bool isDelaying() const { return delaying; }           // by more than 0, since the last tick
    std::int32_t maxDelay() const { return longestDelay; } // in samples; -1 when the settings give none

private:
    struct DelayTerm
    {
        Control a, b;
        const DelayTimeEntry* function;
    };

    struct Lines
    {
        DelayLine left, right;
    };

    // Both also publish the delay.
    std::int32_t delayFromSource();
    std::int32_t delayFromTerms (std::int32_t sampleRate, double tempo);

    SignalTableRef signals;
    CoreRef<CorePool> pool;
    DelayerSettings current;
    Control source;
    EngineVector<DelayTerm> terms; // those in use
    std::optional<Lines> lines;
    std::int32_t longestDelay = -1, shortestDelay = 0, delayOffset = 0;
    bool delaying = false;
};
} // namespace vorlan
