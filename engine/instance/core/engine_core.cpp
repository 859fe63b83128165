// An engine core as the client of a server.
#include "engine/instance/core/engine_core.h"

namespace vorlan
{
EngineVariables& EngineCore::target()
{
    if (auto* server = remote.load())
        return *server;
    return local;
}

bool EngineCore::connect (std::string_view host, std::int32_t port)
{
    return goRemote ([&] (RemoteEngine& engine) { return engine.connect (host, port); });
}

bool EngineCore::connectToServer (std::string_view host, std::int32_t port, const Registration& registration)
{
    return goRemote ([&] (RemoteEngine& engine)
                     { return engine.connectToServer (host, port, registration); });
}

bool EngineCore::goRemote (const std::function<bool (RemoteEngine&)>& connectEngine)
{
    const CoreLock::Hold held (connectionLock);
    remote = nullptr;
    if (remoteEngine == nullptr)
        remoteEngine = std::make_unique<RemoteEngine>();

    if (connectEngine (*remoteEngine))
        remote = remoteEngine.get();
    return isRemote();
}

void EngineCore::disconnect()
{
    const CoreLock::Hold held (connectionLock);
    if (auto* server = remote.exchange (nullptr))
        server->disconnect();
}

CoreString EngineCore::serverName() const
{
    const auto* server = remote.load();
    return server != nullptr ? server->serverName() : "";
}

void EngineCore::abandonWaits()
{
    if (auto* server = remote.load())
        server->abandonWaits();
}

void EngineCore::allowLongWaits()
{
    if (auto* server = remote.load())
        server->allowLongWaits();
}

std::int32_t EngineCore::latency()
{
    const auto* server = remote.load();
    return server != nullptr ? server->latency() : local.getbl (LongId::latency, {});
}

void EngineCore::refreshLatency()
{
    if (auto* server = remote.load())
        server->refreshLatency();
}
} // namespace vorlan
