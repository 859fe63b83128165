// Two endpoints that are connected through the system.
#pragma once

#include "engine/remote/link/link_endpoint.h"
#include "platform/scheduling.h"

#include <future>

namespace test
{
// Long enough for a busy machine. Tests that expect a prompt end compare with half of it, so that
// an end by the deadline cannot pass for a prompt one.
inline constexpr int kPatienceMilliseconds = 20'000;

// A test's threads may stand still for longer than the real 30 ms.
inline constexpr vorlan::DatagramTiming kPatientTiming { kPatienceMilliseconds, kPatienceMilliseconds };

// The result of open is dropped, so a caller gets an endpoint even for a port that was refused and
// has to notice it by a later call.
inline std::unique_ptr<vorlan::CoreSckt> openEndpoint (vorlan::LinkTransport transport, std::int32_t port = 0,
                                                       vorlan::DatagramTiming timing = kPatientTiming)
{
    auto endpoint = std::make_unique<vorlan::CoreSckt> (transport, timing);
    endpoint->setDeadline (platform::Deadline (kPatienceMilliseconds));
    endpoint->open (port);
    return endpoint;
}

inline std::unique_ptr<vorlan::CoreSckt> listenOn (vorlan::LinkTransport transport, int backlog = 8,
                                                   vorlan::DatagramTiming timing = kPatientTiming)
{
    using enum vorlan::LinkTransport;
    // A named transport gets a number made from the process id, so that test processes running
    // side by side do not meet: process 4321 listens on 2,004,321. Two such listeners in one
    // process would collide. The others pass 0 and take the port the system picks.
    const bool isNamed = transport == namedPipe || transport == localStream;

    auto listener = openEndpoint (transport, isNamed ? 2'000'000 + platform::processId() : 0, timing);
    if (! listener->bindLocal() || ! listener->listen (backlog))
        throw std::runtime_error ("cannot listen");
    return listener;
}

struct LinkedPair
{
    // The client may have to call another port, behind which the listener lies.
    explicit LinkedPair (vorlan::CoreSckt& listener, std::unique_ptr<vorlan::CoreSckt> caller,
                         std::int32_t port)
        : client (std::move (caller))
    {
        // Accept and connect run at the same time, as either may need the other to get on. The
        // result is fetched before anything is thrown, so the thread is done with the listener by
        // then.
        auto accepted = std::async (std::launch::async, [&] { return listener.accept(); });
        const bool connected = client->connect (port, "127.0.0.1");
        server = accepted.get();
        if (! connected || server == nullptr)
            throw std::runtime_error ("cannot connect");
        // The accepted end did not come from openEndpoint, so it gets its deadline here.
        server->setDeadline (platform::Deadline (kPatienceMilliseconds));
    }

    // The listener ends with this call, and the pair has to work on without it.
    static LinkedPair over (vorlan::LinkTransport transport)
    {
        const auto listener = listenOn (transport);
        return LinkedPair (*listener, openEndpoint (transport), listener->localPort());
    }

    std::unique_ptr<vorlan::CoreSckt> client, server;
};

// What write meets is not looked at here: a failed endpoint stays broken, so the flush reports it.
inline bool sendText (vorlan::CoreSckt& endpoint, std::string_view text)
{
    endpoint.write (text.data(), text.size());
    return endpoint.flush();
}

// A failure comes back as the word "failed", so a text of those six letters could not be told from
// one.
inline std::string readText (vorlan::CoreSckt& endpoint, std::size_t count)
{
    std::string text (count, '?');
    return endpoint.readExact (text.data(), count) ? text : "failed";
}

// No two stretches of it that a fault could swap are alike.
inline std::string countingText (std::size_t size)
{
    // Whole numbers are added until the size is reached, and the rest is cut off: a size of 5
    // builds "0 1 2 " and gives "0 1 2".
    std::string text;
    for (int i = 0; text.size() < size; ++i)
        text += std::to_string (i) + ' ';
    return text.substr (0, size);
}
} // namespace test
