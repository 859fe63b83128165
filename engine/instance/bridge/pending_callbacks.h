// Actions that wait for a report of the engine.
#pragma once

#include "engine/instance/bridge/engine_effect.h"

#include <functional>
#include <mutex>
#include <vector>

namespace vorlan
{
struct PendingCallback
{
    EngineOpcode opcode;
    std::function<void()> action;
};

// For any thread but the audio thread.
class PendingCallbackList
{
public:
    void add (EngineOpcode opcode, std::function<void()> action);

    // Takes out the actions that wait for this opcode and runs them, the newest first. What they add in
    // turn waits for the next report.
    void run (EngineOpcode opcode);

private:
    std::mutex lock;
    std::vector<PendingCallback> entries;
};
} // namespace vorlan
