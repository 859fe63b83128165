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
    // A request for the same program that is still waiting gives up its place, so the last request is
    // always the last one taken.
    void push (PreampProgram program);

    // Waits for the oldest request. Nothing once the queue is closed, whatever it still holds.
    std::optional<PreampProgram> take();

    void close();

private:
    // No program waits twice, so the whole queue fits in the word that the taker sleeps on: four bits a
    // request, the oldest lowest, each the program's number plus one.
    platform::WaitWord word { 0 };
};
} // namespace vorlan
