// The preamp programs, and the queue in which requests for them wait for the engine.
#pragma once

#include "platform/word_wait.h"

#include <array>
#include <optional>
#include <string_view>

namespace vorlan
{
enum class PreampProgram
{
    off,
    x1,
    x2,
    x4,
    x8,
    x16
};

inline constexpr std::array<std::string_view, 6> kPreampProgramNames { "Pre Off", "Pre X1", "Pre X2",
                                                                       "Pre X4",  "Pre X8", "Pre X16" };

// Any thread may push or close, without a lock or an allocation; one thread takes.
class ProgramRequests
{
public:
    // False, and nothing is queued, for the program last asked for. An older request for the same program
    // that is still waiting gives up its place, so the last request is always the last one taken.
    bool push (PreampProgram program);

    // Waits for the oldest request, which counts as running until the next call. Nothing once the queue is
    // closed, whatever it still holds.
    std::optional<PreampProgram> take();

    // Until no request is waiting or running, or the queue is closed. False when the time ran out.
    bool waitUntilServed (platform::Deadline deadline) const;

    void close();

private:
    // No program waits twice, so the whole queue fits in the word that the waiters sleep on.
    platform::WaitWord word { 0 };
};
} // namespace vorlan
