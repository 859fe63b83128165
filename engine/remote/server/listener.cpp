// The thread that accepts a server's clients on one transport.
#include "engine/remote/server/listener.h"

#include "engine/runtime/log/engine_log.h"

namespace vorlan
{
namespace
{
constexpr int kBacklog = 50;

// A process that has run out of descriptors fails every accept at once.
constexpr int kPauseAfterFailureMilliseconds = 20;

ListenerStatus listenOn (CoreSckt& endpoint, LinkTransport transport, std::int32_t port)
{
    if (endpoint.open (port) && endpoint.bindLocal() && endpoint.listen (kBacklog))
        return { transport, endpoint.localPort(), true };

    engineLogError ({ "The engine server cannot listen on ",
                      transport == LinkTransport::tcp ? "TCP port " : "pipe ", std::to_string (port) },
                    1);
    endpoint.close();
    return { transport, port, false };
}
} // namespace

CoreDtsv::CoreDtsv (LinkTransport transport, ServerContext& server)
    : context (server), endpoint (transport), listening (listenOn (endpoint, transport, server.settings.port))
{
}

CoreDtsv::~CoreDtsv()
{
    requestStop();
    stopAndJoin();

    // All at once: one may be waiting for another.
    for (const auto& session : sessions)
        session->requestStop();
}

void CoreDtsv::requestStop()
{
    CoreTthh::requestStop();
    endpoint.close();
    stopped.signal();
}

void CoreDtsv::run()
{
    while (listening.isListening && ! isStopRequested())
        try
        {
            acceptOne();
        }
        catch (const std::exception& error)
        {
            engineLogError ({ "The engine server turned a client away: ", error.what() }, 1);
            stopped.wait (kPauseAfterFailureMilliseconds);
        }
}

void CoreDtsv::acceptOne()
{
    auto connection = endpoint.accept();
    std::erase_if (sessions, [] (const auto& session) { return session->hasEnded(); });

    if (connection == nullptr)
        stopped.wait (kPauseAfterFailureMilliseconds);
    else if (! isStopRequested())
        sessions.push_back (std::make_unique<CoreDsrv> (std::move (connection), context));
}
} // namespace vorlan
