// An instance's connection to a further engine elsewhere, for a configuration that asks for one.
#pragma once

#include "engine/runtime/text/runtime_texts.h"
#include "engine/variables/engine_variables.h"

#include <functional>
#include <memory>

namespace vorlan
{
// Belongs to the thread that builds the core. Destroying it closes the connection.
class EngineConnector
{
public:
    // Gives the engine at that address, or null. Without one no address can be reached.
    using Dial =
        std::function<std::unique_ptr<EngineVariables> (std::string_view address, std::int32_t port)>;

    explicit EngineConnector (Dial dialToUse) : dial (std::move (dialToUse)) {}

    // The address "0" is none.
    void connect (std::string_view address, std::int32_t port)
    {
        remoteEngine = dial && address != texts::none ? dial (address, port) : nullptr;
    }

    bool isConnected() const { return remoteEngine != nullptr; }

private:
    const Dial dial;
    std::unique_ptr<EngineVariables> remoteEngine;
};
} // namespace vorlan
