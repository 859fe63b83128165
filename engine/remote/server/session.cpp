// One connection to a server, and the thread that answers it.
#include "engine/remote/server/session.h"

#include "engine/runtime/files/paths.h"
#include "engine/runtime/log/engine_log.h"

namespace vorlan
{
namespace
{
constexpr int kGreetingMilliseconds = 5000;

// Null means that the code is not one of the hub's commands; `serveCommand` then tries it as a
// typed call.
const HubCommand* findHubCommand (RequestCode code)
{
    // These codes belong to the typed calls. Turning them away first spares each audio block a
    // search through both tables.
    if (code >= RequestCode::audioBlock && code <= RequestCode::getah)
        return nullptr;

    for (const auto table : { serverCommands(), registryCommands() })
        if (const auto found = std::ranges::find (table, code, &HubCommand::code); found != table.end())
            return &*found;
    return nullptr;
}
} // namespace

ServerSession::ServerSession (std::unique_ptr<CoreSckt> connection, ServerContext& server,
                              std::function<void()> priorityRaiser)
    : context (server), raisePriority (std::move (priorityRaiser))
{
    channel.setSocket (std::move (connection));
}

void ServerSession::serve()
{
    // A command that throws ends this session but not the thread's function. The error is caught
    // here so that `end` still runs; otherwise the hub would go on counting the attachments of a
    // client that has gone.
    try
    {
        // A failed greeting skips the loop, yet the session is still ended in the regular way
        // below.
        for (bool goesOn = greet(); goesOn && channel.socket()->isReady();)
            goesOn = serveCommand();
    }
    catch (const std::exception& error)
    {
        engineLogError ({ "A client's session was ended by an error: ", error.what() }, 1);
    }
    end();
}

bool ServerSession::greet()
{
    auto& endpoint = *channel.socket();
    // Without a limit, a peer that connects and stays silent would hold this thread for good.
    endpoint.setDeadline (platform::Deadline (kGreetingMilliseconds));
    const bool greeted = endpoint.expectGreeting() && endpoint.sendGreeting();
    endpoint.setDeadline (platform::Deadline (platform::kWaitForever)); // until the client leaves, or `close`
    return greeted;
}

void ServerSession::end()
{
    close();

    // This handle is dropped before the hub's, so that the engine is destroyed on the hub's thread.
    instance.reset();
    // Each successful attach has its own entry, also when one index was attached twice, so the hub
    // gets as many detaches as attaches, each with the `wasFirst` that it returned.
    for (const auto& attachment : attachments)
        context.hub.detachInstance (attachment.instanceIndex, attachment.wasFirst);
    if (attachments.empty())
        context.hub.detachInstance (-1, false); // The end of a session always counts as a change.

    // This follows the detaching, since until then the session's own attachments would count as
    // use.
    for (const auto index : madeInstances)
        context.hub.releaseUnusedInstance (index);
}

bool ServerSession::serveCommand()
{
    // Behind a request that was ignored come its arguments. They must not pass for commands: their first
    // field is wider than a request code.
    RequestHeader header;
    if (! channel.receive (header) || header.code.size() != sizeof (RequestCode))
        return false;

    const auto code = header.code.get();
    if (code == RequestCode::close)
        return false;
    if (code == RequestCode::attach)
        return serveAttach();
    if (code == RequestCode::createInstance || code == RequestCode::createMember)
        return serveCreate (code == RequestCode::createMember);
    if (const auto* command = findHubCommand (code))
        return serveHubCommand (*command);
    // Without an engine the request is ignored and gets no answer. The test also guards
    // `*instance`, because `engine` returns null for a handle that is not set.
    return engine() == nullptr || typedCalls.serveTypedCall (code, *instance);
}

bool ServerSession::serveAttach()
{
    RegisterMessage message;
    if (! channel.receive (message))
        return false;

    const auto index = message.instanceIndex.get();
    auto attached = context.hub.attachInstance (index);
    // The new handle replaces the old one even if the attach failed, which leaves the session
    // without an engine. Earlier attachments stay listed and are undone in `end`.
    instance = std::move (attached.instance);
    if (instance.isSet())
        attachments.push_back ({ index, attached.first });

    raisePriority();
    return true;
}

bool ServerSession::serveCreate (bool member)
{
    RegisterMessage message;
    if (! channel.receive (message))
        return false;

    const auto path = context.files.configurationFor (message.folder.get(), message.fileName.get());
    auto made = context.maker.make (path, { .member = member });
    const auto kind = member ? InstanceKind::member : InstanceKind::plain;
    // The index is noted as soon as the hub has the instance, so that `end` can release it even if
    // the reply below fails.
    madeInstances.push_back (context.hub.addInstance (std::move (made), kind, fileName (path)));
    message.instanceIndex.replace (madeInstances.back());
    return channel.send (message);
}

bool ServerSession::serveHubCommand (const HubCommand& command)
{
    TextValueMessage message; // Its value field takes any bytes.
    if (! channel.receive (message))
        return false;

    const auto [a, b] = message.address().pair.value_or (IndexPair {});
    command.run ({ a, b, message.value, context.hub, context.settings, raisePriority, engine() != nullptr });
    // The value field carries the argument in and the result out, which is why the same message is
    // sent back. A command without a result gets a bare acknowledgement.
    return command.answers ? channel.sendAck (message) : channel.sendAck();
}

CoreDsrv::CoreDsrv (std::unique_ptr<CoreSckt> connection, ServerContext& context)
    : session (std::move (connection), context, [this] { makeTimeCritical(); })
{
    // The thread starts in the body, when `session` and `ended` both exist, for `run` uses them at
    // once.
    start();
}

CoreDsrv::~CoreDsrv()
{
    // The thread must be joined here, while the members are still alive: a base class's destructor
    // would run after `session` was destroyed.
    requestStop();
    stopAndJoin();
}

void CoreDsrv::requestStop()
{
    CoreTthh::requestStop();
    // After the greeting the thread waits for requests without a limit, so a stop request alone
    // might go unseen. Closing the connection ends that wait.
    session.close();
}

void CoreDsrv::run()
{
    session.serve();
    // Set last, so that whoever sees it knows that the session has already detached from the hub.
    ended = true;
}

// Reached through the session's `raisePriority`, hence on the thread whose priority changes.
void CoreDsrv::makeTimeCritical()
{
    setPriority (ThreadPriority::timeCritical);
    applyPriority();
}
} // namespace vorlan
