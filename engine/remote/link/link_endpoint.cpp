// One end of an engine link.
#include "engine/remote/link/link_endpoint.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/remote/link/datagram_link.h"
#include "engine/remote/link/pipe_link.h"
#include "engine/remote/link/stream_link.h"
#include "platform/ascii.h"

#include <array>
#include <utility>

namespace vorlan
{
namespace
{
constexpr std::int32_t kFirstBufferSize = 1024, kFirstPipeBufferSize = 8192;

// Large enough to take in a usual audio reply, 11 fields and their lengths, with one read.
constexpr std::size_t kReadBufferSize = 64 * 1024;

constexpr std::string_view kGreeting { texts::linkGreeting.data(), texts::linkGreeting.size() + 1 };

std::unique_ptr<LinkCarrier> openCarrier (LinkTransport transport, DatagramTiming timing)
{
    switch (transport)
    {
        case LinkTransport::tcp:
            return StreamLink::open (platform::StreamKind::tcp);
        case LinkTransport::localStream:
            return StreamLink::open (platform::StreamKind::localSocket);
        case LinkTransport::udp:
            return DatagramLink::open (platform::DatagramReach::oneHost, timing);
        case LinkTransport::udpBroadcast:
            return DatagramLink::open (platform::DatagramReach::broadcast, timing);
        case LinkTransport::namedPipe:
            return std::make_unique<PipeServer>();
    }
    return nullptr;
}
} // namespace

CoreSckt::CoreSckt (LinkTransport kind, DatagramTiming timing) : transport (kind), datagramTiming (timing)
{
    setBufferSize (transport == LinkTransport::namedPipe ? kFirstPipeBufferSize : kFirstBufferSize);
}

CoreSckt::CoreSckt (std::unique_ptr<LinkCarrier> connected) : CoreSckt (LinkTransport::tcp)
{
    startWith (std::move (connected), true);
}

LinkTransport CoreSckt::transportForHost (std::string_view host)
{
    return platform::trimAscii (host) == texts::dot ? LinkTransport::namedPipe : LinkTransport::tcp;
}

bool CoreSckt::open (std::int32_t port)
{
    ready = false;
    carrier.reset();
    ownPort = port;
    startWith (openCarrier (transport, datagramTiming), transport != LinkTransport::namedPipe);
    return carrier.get() != nullptr;
}

void CoreSckt::startWith (std::unique_ptr<LinkCarrier> fresh, bool isReadyAtOnce)
{
    readBuffer.resize (kReadBufferSize);
    unread = {};
    pending = 0;
    broken = false;
    ready = carrier.replace (std::move (fresh)) != nullptr && isReadyAtOnce;
}

bool CoreSckt::bindLocal()
{
    auto* link = carrier.get();
    const auto bound = link != nullptr ? link->bind (ownPort) : std::nullopt;
    ownPort = bound.value_or (ownPort);
    return bound.has_value();
}

bool CoreSckt::listen (int backlog)
{
    auto* link = carrier.get();
    return link != nullptr && link->listen (backlog);
}

std::unique_ptr<CoreSckt> CoreSckt::accept()
{
    auto* link = carrier.get();
    auto connected = link != nullptr ? link->accept (deadline) : nullptr;
    if (connected == nullptr)
        return nullptr;

    auto endpoint = std::make_unique<CoreSckt> (transport, datagramTiming);
    endpoint->startWith (std::move (connected), true);
    return endpoint;
}

bool CoreSckt::connect (std::int32_t port, std::string_view host)
{
    auto* link = carrier.get();
    if (link == nullptr || ! link->connect (port, host, deadline))
        return false;

    ready = ! broken;
    return ready;
}

void CoreSckt::setBufferSize (std::int32_t bytes)
{
    if (bytes < 1)
        return;

    const auto size = std::size_t (bytes);
    if (pending > size || (pending > 0 && size > sendBuffer.size()))
        flush();

    sendBuffer.resize (std::max (sendBuffer.size(), size));
    bufferSize = size;
}

void CoreSckt::write (const void* bytes, std::size_t count)
{
    for (std::span rest (static_cast<const char*> (bytes), count); ! rest.empty();)
    {
        if (pending == bufferSize && ! flush())
            return;

        const auto piece = std::min (bufferSize - pending, rest.size());
        std::copy_n (rest.data(), piece, sendBuffer.data() + pending);
        pending += piece;
        rest = rest.subspan (piece);
    }
}

bool CoreSckt::flush()
{
    if (const auto count = std::exchange (pending, 0); count > 0)
        if (auto* link = readyCarrier();
            link == nullptr || ! link->send ({ sendBuffer.data(), count }, deadline))
            return fail();
    return ! broken;
}

bool CoreSckt::readExact (void* destination, std::size_t count)
{
    auto* link = readyCarrier();
    if (link == nullptr)
        return false;

    for (std::span missing (static_cast<char*> (destination), count); ! missing.empty();)
    {
        if (unread.empty())
            unread = { readBuffer.data(), link->receive (readBuffer, deadline) };
        if (unread.empty())
            return fail();

        const auto piece = std::min (unread.size(), missing.size());
        std::copy_n (unread.data(), piece, missing.data());
        unread = unread.subspan (piece);
        missing = missing.subspan (piece);
    }
    return true;
}

bool CoreSckt::fail() noexcept
{
    broken = true;
    ready = false;
    return false;
}

bool CoreSckt::sendGreeting()
{
    write (kGreeting.data(), kGreeting.size());
    return flush();
}

bool CoreSckt::expectGreeting()
{
    std::array<char, kGreeting.size()> heard {};
    return readExact (heard.data(), heard.size()) && std::ranges::equal (heard, kGreeting);
}

CoreString resolveHostAddress (std::string_view name)
{
    return name == texts::none ? platform::lookUpOwnAddress() : platform::lookUpHost (name);
}
} // namespace vorlan
