// One connection to a server, and the thread that answers it.
#pragma once

#include "engine/remote/server/hub_command.h"
#include "engine/remote/server/typed_calls.h"

namespace vorlan
{
// It serves from its construction until the client leaves, the link fails, a request makes no sense or a
// command throws. Then it closes the connection and detaches from its engines. The context outlives it.
class CoreDsrv final : public CoreTthh
{
public:
    CoreDsrv (std::unique_ptr<CoreSckt> connection, ServerContext& context);
    ~CoreDsrv() override;

    // Any thread may call these two.
    void requestStop() override;
    bool hasEnded() const { return ended || ! isRunning(); }

private:
    struct Attachment
    {
        std::int32_t instanceIndex;
        bool wasFirst;
    };

    void run() override;
    bool greet();
    void end();

    // False ends the session.
    bool serveCommand();
    bool serveAttach();
    bool serveCreate (bool member);
    bool serveHubCommand (const HubCommand& command);

    EngineVariables* engine() const { return instance.isSet() ? instance->variables() : nullptr; }

    ServerContext& context;
    LinkChannel channel;
    TypedCallServer typedCalls { channel, context.files };

    CoreRef<ServedInstance> instance; // that of the last attach
    std::vector<Attachment> attachments;
    std::atomic<bool> ended { false };
};
} // namespace vorlan
