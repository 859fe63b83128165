// RAWFUN: publishes what an envelope kind makes of the values of one or two raw elements.
#pragma once

#include "engine/stages/vectors/raw_vector_node.h"

namespace vorlan
{
struct RawFunSettings
{
    CoreString a = {}, b = {};                 // sources
    std::array<CoreString, 2> inputNames = {}; // C and D: the loader links the raw elements of these names
    CoreString kind = {};                      // FUN
    bool unbounded = false;                    // DISABLEBOUNDS
};

// Only `tick` is for the audio thread.
class RawFunModulator
{
public:
    RawFunModulator (const SignalTableRef&, Signal output);

    // Both drop the links.
    void configure (RawFunSettings, int rate);
    void reset();

    // Input 0 or 1. The modulator holds the node.
    void link (int input, CoreRef<RawVectorNode>);

    bool isActive() const { return kind != nullptr; }
    const RawFunSettings& settings() const { return kept; }

    // Does nothing while the kind lacks something that it reads.
    void tick();

private:
    SignalTableRef signals;
    Signal output;
    RawFunSettings kept;
    Control controlA, controlB;
    const EnvelopeKindEntry* kind = nullptr;
    int sampleRate = 0;

    std::array<CoreRef<RawVectorNode>, 2> inputs;
    ChangeWatch<2> lastInputs;
};
} // namespace vorlan
