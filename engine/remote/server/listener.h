// The thread that accepts a server's clients on one transport.
#pragma once

#include "engine/remote/server/session.h"

namespace vorlan
{
struct ListenerStatus
{
    LinkTransport transport;
    std::int32_t port; // the one that it really got, or else the one that it asked for
    bool isListening;
};

// It listens from its construction, and accepts once it has been started. Its sessions end with it.
class CoreDtsv final : public CoreTthh
{
public:
    // A failure is logged. The context outlives it.
    CoreDtsv (LinkTransport transport, ServerContext& context);
    ~CoreDtsv() override;

    const ListenerStatus& status() const { return listening; }

    void requestStop() override;

private:
    void run() override;
    void acceptOne();

    ServerContext& context;
    CoreSckt endpoint;
    const ListenerStatus listening;
    SharedEvent stopped;
    std::vector<std::unique_ptr<CoreDsrv>> sessions; // its own thread's, until that has been joined
};
} // namespace vorlan
