// A thread that makes one typed call on a processor, so that a core can ask all its processors at once.
#pragma once

#include "engine/runtime/threads/worker_thread.h"
#include "engine/variables/engine_variables.h"

namespace vorlan
{
// A requester posts to any number of workers and then waits for each. Every post needs its wait, from any
// thread; a second post is held up until then.
class CoreTprc final : public CoreTthh
{
public:
    // Starts the thread. The processor must outlive the worker.
    CoreTprc (EngineVariables& processor, std::int32_t slotIndex);
    ~CoreTprc() override;

    void postGetbb (BoolId id, VariableAddress address = {});
    void postSetbb (BoolId id, bool value, VariableAddress address = {});

    // The bytes must stay until the wait is over. An empty chunk is not handed on.
    void postSetck (std::string_view chunk, bool delayed);

    // The answer of a getbb. False for the other calls, for one that threw, and when nothing was posted.
    bool wait();

    void requestStop() override;

private:
    struct Request
    {
        enum class Call
        {
            getbb,
            setbb,
            setck
        };

        Call call = Call::getbb;
        BoolId id = {};
        VariableAddress address = {};
        std::string_view chunk = {};
        bool flag = false; // the value to set, or whether the chunk is delayed
    };

    void post (const Request& next);
    void run() override;
    void serve() noexcept;

    EngineVariables& processor;
    const std::int32_t slotIndex;

    CoreLock idle;                        // taken from a post until its wait is over
    CoreLock requested { 0 }, done { 0 }; // one unit for each request, and for each answer
    std::atomic<bool> posted { false };
    Request request;
    bool answer = false;
};
} // namespace vorlan
