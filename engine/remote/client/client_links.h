// A client's three connections to a server, which stand and fall together.
#pragma once

#include "engine/remote/messages/call_families.h"
#include "engine/remote/messages/link_channel.h"
#include "engine/runtime/threads/locks.h"

#include <functional>
#include <utility>

namespace vorlan
{
// Gives an endpoint that is connected but not yet greeted, or null.
using LinkDialler = std::function<std::unique_ptr<CoreSckt> (LinkTransport transport, std::string_view host,
                                                             std::int32_t port, const platform::Deadline&)>;

std::unique_ptr<CoreSckt> dialLink (LinkTransport transport, std::string_view host, std::int32_t port,
                                    const platform::Deadline& deadline);

struct LinkPatience
{
    int connectMilliseconds = 5000; // for all three links
    int audioMilliseconds = 1000;
    int callMilliseconds = 60'000;
    int openingMilliseconds = 10'000; // for all replies together, as long as a live host waits for a boot
    int closingMilliseconds = 1000;   // for all replies together, once the waits have been abandoned
};

// Any thread may call anything. A time-out or a failed transfer breaks all three links, since a late reply
// would answer the next call.
class ClientLinks
{
    struct Line;

public:
    enum class Role
    {
        calls,
        audio,
        batch
    };

    static constexpr Role kRoles[] = { Role::calls, Role::audio, Role::batch };

    // One request and its answer, during which the channel is nobody else's.
    class Exchange
    {
    public:
        // Waits for its turn. Throws the call's name when there is no connection at all.
        Exchange (ClientLinks& links, Role role, std::string_view callName);

        // For the audio thread: it only tries, and nothing that it does allocates, logs or throws.
        explicit Exchange (ClientLinks& links) noexcept;

        ~Exchange();
        Exchange (const Exchange&) = delete;
        Exchange& operator= (const Exchange&) = delete;

        bool hasTurn() const { return holdsLock; }

        template <LinkMessage Message>
        Message& reused()
        {
            return line.channel.reused<Message>();
        }

        // These three are false when the links are broken, or break now.
        template <typename... Messages>
        bool send (RequestCode code, Messages&... arguments)
        {
            inStep = ! links.isBroken() && line.channel.send (RequestHeader { code }, arguments...);
            return inStep;
        }

        template <LinkMessage Message>
        bool receive (Message& reply)
        {
            if (std::exchange (inStep, false))
                inStep = line.channel.receive (reply, excess);
            return inStep;
        }

        template <LinkMessage Message>
        bool ask (RequestCode code, Message& message)
        {
            return send (code, message) && receive (message);
        }

        // Throws the call's name unless the server acknowledges its success.
        void receiveAck();

    private:
        ClientLinks& links;
        Line& line;
        const std::string_view name;
        const Excess excess;
        bool holdsLock = true;
        bool inStep = true; // also false while an exception leaves a receive
    };

    static constexpr int kMostFramesPerRequest = 8192;

    ClientLinks (LinkDialler dialler, LinkPatience patience);

    // Closes what was open. False, with nothing left open, unless all three were greeted in time.
    bool open (LinkTransport transport, std::string_view host, std::int32_t port);

    // Tells the server, if it is still there.
    void close();

    bool isBroken() const noexcept { return broken; }

    // Each of these sets one time at which all waits but the audio's end. The second returns when the long
    // ones under way have ended or have been cut off.
    void beginOpening() { endWaitsIn (patience.openingMilliseconds); }
    void abandonWaits();
    void allowLongWaits() { endOfWaits = kNoEnd; }

private:
    struct Line
    {
        CoreLock lock;
        LinkChannel channel;
        std::atomic<bool> waitsLong { false };
    };

    using Endpoints = std::array<std::unique_ptr<CoreSckt>, std::size (kRoles)>;

    Line& lineOf (Role role) { return lines[std::size_t (role)]; }
    void replaceEndpoints (Endpoints endpoints);
    void endWaitsIn (int milliseconds) { endOfWaits = platform::millisecondClock() + milliseconds; }
    int timeFor (int usualMilliseconds) const;
    void breakAll() noexcept;
    void logFailureOnce() noexcept;

    const LinkDialler dial;
    const LinkPatience patience;

    // An endpoint is replaced under all of these locks, so any one of them keeps all three alive.
    std::array<Line, std::size (kRoles)> lines;
    CoreLock endpointsLock;

    static constexpr std::int64_t kNoEnd = INT64_MAX;

    std::atomic<bool> broken { false }, failureLogged { false };
    std::atomic<std::int64_t> endOfWaits { kNoEnd }; // by the millisecond clock
};
} // namespace vorlan
