// A client's three connections to a server.
#include "engine/remote/client/client_links.h"

#include "engine/runtime/engine_error.h"
#include "engine/runtime/log/engine_log.h"

namespace vorlan
{
namespace
{
// Sizes message and send buffer for the longest block, so that the audio thread never allocates and a request
// leaves in one write.
void makeRoomForAudio (AudioBlockMessage& block, CoreSckt& endpoint)
{
    for (auto& channel : block.samples)
        channel.assignZeros (ClientLinks::kMostFramesPerRequest * sizeof (double));

    RequestHeader header;
    endpoint.setBufferSize (std::int32_t (wireSizeOf (header) + wireSizeOf (block)));
}
} // namespace

std::unique_ptr<CoreSckt> dialLink (LinkTransport transport, std::string_view host, std::int32_t port,
                                    const platform::Deadline& deadline)
{
    auto endpoint = std::make_unique<CoreSckt> (transport);
    if (! endpoint->open (0))
        return nullptr;

    endpoint->setDeadline (deadline);
    return endpoint->connect (port, host) ? std::move (endpoint) : nullptr;
}

ClientLinks::ClientLinks (LinkDialler dialler, LinkPatience limits)
    : dial (std::move (dialler)), patience (limits)
{
}

bool ClientLinks::open (LinkTransport transport, std::string_view host, std::int32_t port)
{
    close();

    const platform::Deadline deadline (timeFor (patience.connectMilliseconds));
    Endpoints endpoints;
    for (auto& endpoint : endpoints)
    {
        endpoint = dial (transport, host, port, deadline);
        if (endpoint == nullptr)
            return false;

        endpoint->setDeadline (deadline);
        if (! endpoint->sendGreeting() || ! endpoint->expectGreeting())
            return false;
    }

    replaceEndpoints (std::move (endpoints));
    return true;
}

void ClientLinks::close()
{
    replaceEndpoints ({});
}

void ClientLinks::replaceEndpoints (Endpoints endpoints)
{
    const CoreLock::Hold first (lines[0].lock), second (lines[1].lock), third (lines[2].lock);

    const platform::Deadline deadline (patience.closingMilliseconds);
    for (auto& line : lines)
        if (auto* old = line.channel.socket(); old != nullptr && ! broken)
        {
            old->setDeadline (deadline);
            line.channel.send (RequestHeader { RequestCode::close });
        }

    if (const auto& audio = endpoints[std::size_t (Role::audio)])
    {
        auto& block = lineOf (Role::audio).channel.reused<AudioBlockMessage>();
        block = {};
        makeRoomForAudio (block, *audio);
    }

    const CoreLock::Hold replacing (endpointsLock);
    for (std::size_t i = 0; i < lines.size(); ++i)
        lines[i].channel.setSocket (std::move (endpoints[i]));
    broken = failureLogged = false;
}

int ClientLinks::timeFor (int usualMilliseconds) const
{
    const auto left = endOfWaits - platform::millisecondClock();
    return int (std::clamp<std::int64_t> (left, 0, usualMilliseconds));
}

void ClientLinks::abandonWaits()
{
    // A call sets `waitsLong` before it reads this time, so no long wait can begin unseen.
    endWaitsIn (patience.closingMilliseconds);

    const platform::Deadline deadline (patience.closingMilliseconds);
    while (std::ranges::any_of (lines, [] (const Line& line) { return line.waitsLong.load(); }))
    {
        if (deadline.millisecondsLeft() == 0)
        {
            const CoreLock::Hold held (endpointsLock);
            breakAll();
            return;
        }
        platform::sleepMilliseconds (1);
    }
}

void ClientLinks::breakAll() noexcept
{
    if (broken.exchange (true))
        return;

    for (auto& line : lines)
        if (auto* endpoint = line.channel.socket())
            endpoint->close();
}

void ClientLinks::logFailureOnce() noexcept
{
    if (broken && ! failureLogged.exchange (true))
        engineLogError ("The link to the engine server is broken", 1);
}

ClientLinks::Exchange::Exchange (ClientLinks& owner, Role role, std::string_view callName)
    : links (owner), line (owner.lineOf (role)), name (callName), excess (Excess::stored)
{
    line.lock.acquire();
    if (line.channel.socket() == nullptr)
    {
        line.lock.release();
        throw CoreAnsx (name);
    }

    line.waitsLong = true;
    const int milliseconds = links.timeFor (links.patience.callMilliseconds);
    line.waitsLong = milliseconds > links.patience.closingMilliseconds;
    line.channel.socket()->setDeadline (platform::Deadline (milliseconds));
}

ClientLinks::Exchange::Exchange (ClientLinks& owner) noexcept
    : links (owner), line (owner.lineOf (Role::audio)), excess (Excess::dropped),
      holdsLock (line.lock.tryAcquire())
{
    if (! holdsLock)
        return;

    if (auto* endpoint = line.channel.socket())
        endpoint->setDeadline (platform::Deadline (links.patience.audioMilliseconds));
    else
    {
        line.lock.release();
        holdsLock = false;
    }
}

ClientLinks::Exchange::~Exchange()
{
    if (! holdsLock)
        return;

    if (! inStep)
        links.breakAll();

    const bool onAudioThread = excess == Excess::dropped;
    if (! onAudioThread)
        links.logFailureOnce();

    line.waitsLong = false;
    line.lock.release();
}

void ClientLinks::Exchange::receiveAck()
{
    AckMessage ack;
    if (! receive (ack) || ack.status.get() != AckMessage::kSuccess)
        throw CoreAnsx (name);
}
} // namespace vorlan
