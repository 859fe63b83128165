// Takes the line of the routing operation "debug" from the audio thread to one that may print it.
#pragma once

#include "engine/runtime/text/engine_string.h"

#include <array>
#include <atomic>
#include <optional>

namespace vorlan
{
struct DebugLine
{
    std::int32_t channels = 0;
    std::array<double, 4> inputsDb {}, outputsDb {}; // of each channel's first sample

    // With its line feed. Not for the audio thread.
    CoreString text() const;
};

// Holds one line. Any thread may post and take; neither waits.
class DebugMailbox
{
public:
    // The line is lost while the last one has not been taken.
    void post (const DebugLine& newLine);
    std::optional<DebugLine> take();

private:
    enum class State
    {
        empty,
        inUse,
        full
    };

    bool claim (State expected) { return state.compare_exchange_strong (expected, State::inUse); }

    std::atomic<State> state { State::empty };
    DebugLine line;
};
} // namespace vorlan
