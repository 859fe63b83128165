// How a remote engine finds its server, and leaves it.
#include "engine/documents/keywords/constant_texts.h"
#include "engine/remote/client/remote_engine.h"
#include "engine/runtime/engine_error.h"

namespace vorlan
{
bool RemoteEngine::connect (std::string_view host, std::int32_t port)
{
    beginConnecting (host, port);
    connected = links.open (CoreSckt::transportForHost (host), host, port);
    return connected;
}

bool RemoteEngine::connectToServer (std::string_view host, std::int32_t port,
                                    const Registration& registration)
{
    beginConnecting (host, port);
    links.beginOpening();
    try
    {
        if (links.open (CoreSckt::transportForHost (host), host, port) && enterServer (registration)
            && moveToNextServer (host, port, registration))
        {
            getbl (LongId::latency);
            connected = ! links.isBroken();
        }
    }
    catch (const CoreAnsx&)
    {
        // A server that doesn't acknowledge is as good as none.
    }

    if (! connected)
        links.close();
    return connected;
}

void RemoteEngine::disconnect()
{
    connected = false;
    links.close();
}

CoreString RemoteEngine::serverName() const
{
    const CoreLock::Hold held (nameLock);
    return name;
}

void RemoteEngine::beginConnecting (std::string_view host, std::int32_t port)
{
    links.allowLongWaits();
    connected = playsDry = false;
    knownLatency = 0;

    const CoreLock::Hold held (nameLock);
    name = std::string (host) + ':' + std::to_string (port);
}

bool RemoteEngine::enterServer (const Registration& registration)
{
    RegisterMessage message;
    message.folder.replace (registration.folder);
    message.fileName.replace (registration.fileName);

    const auto code = registration.member ? RequestCode::createMember : RequestCode::createInstance;
    if (! Exchange (links, ClientLinks::Role::calls, calls::ints.set.name).ask (code, message))
        return false;

    attach (message.instanceIndex.get());
    return true;
}

// True also when there is nowhere to move, and when the way leads back to the first server.
bool RemoteEngine::moveToNextServer (std::string_view host, std::int32_t port,
                                     const Registration& registration)
{
    // All peers compare versions as text, by which "1.4.1000" is older than "1.4.379".
    if (getbs (TextId::serverVersion).less (texts::linkVersion))
        return true;

    const auto nextPort = getbi (IntId::nextServerPort);
    if (nextPort <= 0)
        return true;

    const auto nextHost = getbs (TextId::nextServerAddress);
    return (links.open (LinkTransport::tcp, nextHost, nextPort)
            || links.open (CoreSckt::transportForHost (host), host, port))
           && enterServer (registration);
}

// The request has no reply, and a server ignores its two texts.
void RemoteEngine::attach (std::int32_t instanceIndex)
{
    RegisterMessage message;
    message.instanceIndex.replace (instanceIndex);

    for (const auto role : ClientLinks::kRoles)
        if (! Exchange (links, role, calls::ints.set.name).send (RequestCode::attach, message))
            throw CoreAnsx (calls::ints.set.name);
}
} // namespace vorlan
