// A real server in the test's own process, with stand-ins for engines.
#pragma once

#include "engine/remote/server/listener_pair.h"
#include "platform/scheduling.h"
#include "tests/engine/remote/support/stand_in_engine.h"

namespace test
{
// On a TCP port of the system's choice.
inline vorlan::ServerSettings usualServerSettings()
{
    return { .versionText = "1.4.556", .configPath = "own.xml", .servedFolders = {}, .ring = {} };
}

// The system doesn't choose a pipe's number: this one is no other running test's.
inline std::int32_t pipeNumberOfThisProcess()
{
    return 1'000'000 + platform::processId();
}

template <typename Condition>
bool becomesTrue (Condition condition)
{
    for (const platform::Deadline deadline (20'000); ! condition(); platform::sleepMilliseconds (1))
        if (deadline.millisecondsLeft() == 0)
            return false;
    return true;
}

struct LoopbackServer
{
    static constexpr const char* kHost = "127.0.0.1";

    explicit LoopbackServer (vorlan::ServerSettings settings = usualServerSettings())
        : pair (std::in_place, std::move (settings), maker), port (pair->listeners().front().port)
    {
    }

    StandInMaker maker;
    std::optional<vorlan::ServerListenerPair> pair; // reset it, and the server is gone
    const std::int32_t port;
};
} // namespace test
