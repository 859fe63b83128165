// The commands that a session answers from its server's hub, with or without an engine.
//
// All take one value message. Its range holds two numbers, and its value field is as wide as the client made
// it: the answer goes back in that width, unless it is a text.
#pragma once

#include "engine/remote/messages/link_messages.h"
#include "engine/remote/server/server_context.h"

#include <functional>

namespace vorlan
{
struct CommandCall
{
    bool flag() const { return valueIn<bool> (value.bytes()); }
    std::int32_t integer() const { return valueIn<std::int32_t> (value.bytes()); }
    double number() const { return valueIn<double> (value.bytes()); }
    CoreString text() const { return value.get(); }

    std::int32_t a, b; // -1 without a range
    TextField& value;

    InstanceHub& hub;
    const ServerSettings& settings;
    const std::function<void()>& raisePriority;
    bool isAttached;
};

// A row of a command table. What its action returns is the answer; one that returns nothing is only
// acknowledged.
struct HubCommand
{
    template <typename Action>
    constexpr HubCommand (RequestCode request, Action)
        : code (request), answers (! std::is_void_v<std::invoke_result_t<Action, const CommandCall&>>),
          run (runAndAnswer<Action>)
    {
    }

    RequestCode code;
    bool answers;
    void (*run) (const CommandCall&);

private:
    template <typename Action>
    static void runAndAnswer (const CommandCall& call)
    {
        using Answer = std::invoke_result_t<Action, const CommandCall&>;
        if constexpr (std::is_void_v<Answer>)
            Action() (call);
        else if constexpr (std::is_arithmetic_v<Answer>)
        {
            const auto answer = Action() (call);
            call.value.overwrite (&answer, sizeof answer);
        }
        else
            call.value.replace (Action() (call));
    }
};

// About the server, its instances and members, and its ring.
std::span<const HubCommand> serverCommands();

// On the hub's two registries.
std::span<const HubCommand> registryCommands();
} // namespace vorlan
