// EVF: follows the level of the audio. A program's followers publish it; the processor's are its meters.
#pragma once

#include "engine/stages/followers/follower_input.h"
#include "engine/stages/followers/follower_publisher.h"
#include "engine/stages/followers/side_chain_filter.h"

namespace vorlan
{
// `feed`, `pushSample` and `tick` are for the audio thread. No two calls overlap.
class EvfModulator
{
public:
    // A meter: it reads no signal and publishes none, has no filter, and its output may exceed 1.
    explicit EvfModulator (CoreRef<CorePool>);

    // EVF1 to EVF12 of a program.
    EvfModulator (CoreRef<CorePool>, const SignalTableRef&, int number);

    // Starts from silence, and ends with a tick. After a CoreAnsx it is inactive.
    void configure (EvfSettings, double sampleRate);

    // Back to the default settings, which are inactive. It publishes nothing.
    void clear();

    // Edits of the filter's frequency and order take effect at the next tick, all others with `reconfigure`.
    const EvfSettings& settings() const { return kept; }
    EvfSettings& editSettings() { return kept; }
    void reconfigure() { configure (kept, sampleRate); }

    // Replaces the weight that followed from the output balance, until the next configure.
    void setOutputWeight (double weight) { input.setOutputWeight (weight); }

    // Only of a program's follower. Their bounds are the times in samples, scaled for the type.
    const Control& attackControl() const { return links->attackControl; }
    const Control& releaseControl() const { return links->releaseControl; }

    bool isActive() const { return active; }
    bool takesSideChain() const { return active && sideChain; }

    // One frame of the program's input, or of the side chain, and of its output.
    void feed (double inLeft, double inRight, double outLeft, double outRight, bool bypassFilter = false)
    {
        filterBypass = bypassFilter;
        if (followedSignal)
            pushSample (bipolarToUnipolar (links->signals->value (*followedSignal)));
        else
            pushSample (input.mix (inLeft, inRight, outLeft, outRight), outLeft, outRight);
    }

    // The pair is for the correlation type. NaN and anything beyond 1e9 count as 0.
    void pushSample (double sample, double left = 0, double right = 0)
    {
        if (active && input.push (sample, left, right))
            processBlock();
    }

    // Takes in what has been collected, follows the times, and sets and publishes the output.
    void tick (bool fullOutput = false);

    // A gain, as of the last tick.
    double output() const { return level; }

private:
    // What only a program's follower has.
    struct Links
    {
        Links (const SignalTableRef&, int number);

        SignalTableRef signals;
        Control attackControl, releaseControl;
        std::optional<Signal> attackCoef, releaseCoef, filterScale;
        FollowerPublisher publisher;
    };

    struct TimeRange
    {
        TimeRange (int minimum, int maximum, double factor);

        double low, high;
    };

    void setUp();
    void link();

    bool isFiltered() const { return links && links->filterScale; }
    void tuneFilter();
    void processBlock();
    void followTimes();
    double readLevel (bool fullOutput);

    CoreRef<CorePool> pool;
    EvfSettings kept;
    double sampleRate = 44100;

    // As of the last configure.
    const FollowerType* type;
    bool active = false, sideChain = false, routingDirect = false;
    TimeRange attack { 0, 0, 1 }, release { 0, 0, 1 };
    double adjustGain = 1;
    std::optional<Signal> followedSignal;
    std::optional<Links> links;

    FollowerInput input;
    SideChainFilter filter;
    bool filterBypass = false;
    EnvelopeDetector envelope;
    std::unique_ptr<CoreEvfb> detector;
    ChangeWatch<> lastAttackTime, lastReleaseTime;

    double lastInputLevel = 0, level = 0;
};
} // namespace vorlan
