// One connection to a server, and the thread that answers it.
#pragma once

#include "engine/remote/server/hub_command.h"
#include "engine/remote/server/typed_calls.h"
#include "engine/runtime/threads/worker_thread.h"

namespace vorlan
{
// The context outlives it.
class ServerSession
{
public:
    // The function is called when the client may soon send audio.
    ServerSession (std::unique_ptr<CoreSckt> connection, ServerContext& context,
                   std::function<void()> raisePriority);

    // Until the client leaves, the link fails, a request makes no sense or a command throws. Then it closes
    // the connection, detaches from its engines and releases those that it made for nobody.
    void serve();

    // From any thread: the command under way is the last.
    void close() { channel.socket()->close(); }

private:
    struct Attachment
    {
        std::int32_t instanceIndex;
        bool wasFirst;
    };

    bool greet();
    void end();

    // False ends the session.
    bool serveCommand();
    bool serveAttach();
    bool serveCreate (bool member);
    bool serveHubCommand (const HubCommand& command);

    EngineVariables* engine() const { return instance.isSet() ? instance->variables() : nullptr; }

    ServerContext& context;
    const std::function<void()> raisePriority;
    LinkChannel channel;
    TypedCallServer typedCalls { channel, context.files };

    CoreRef<ServedInstance> instance; // that of the last attach
    std::vector<Attachment> attachments;
    std::vector<std::int32_t> madeInstances;
};

// Serves a session from its construction on. Any thread may call it.
class CoreDsrv final : public CoreTthh
{
public:
    CoreDsrv (std::unique_ptr<CoreSckt> connection, ServerContext& context);
    ~CoreDsrv() override;

    void requestStop() override;
    bool hasEnded() const { return ended || ! isRunning(); }

private:
    void run() override;
    void makeTimeCritical();

    ServerSession session;
    std::atomic<bool> ended { false };
};
} // namespace vorlan
