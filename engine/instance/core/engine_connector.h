// An instance's connection to a further engine elsewhere, for a configuration that asks for one.
#pragma once

#include "engine/remote/client/remote_engine.h"
#include "engine/runtime/text/runtime_texts.h"

namespace vorlan
{
// Belongs to the thread that builds the core. Destroying it closes the connection.
class EngineConnector
{
public:
    // The address "0" is none. The server is not asked for an engine.
    void connect (std::string_view address, std::int32_t port)
    {
        remoteEngine = address != texts::none ? std::make_unique<RemoteEngine>() : nullptr;
        if (remoteEngine != nullptr)
            remoteEngine->connect (address, port);
    }

    bool isConnected() const { return remoteEngine != nullptr && remoteEngine->isConnected(); }

private:
    std::unique_ptr<RemoteEngine> remoteEngine;
};
} // namespace vorlan
