// One end of an engine link: a send buffer and a read buffer over the carrier of any transport.
#pragma once

#include "engine/remote/link/closable_slot.h"
#include "engine/remote/link/datagram_timing.h"
#include "engine/remote/link/link_carrier.h"
#include "engine/runtime/text/engine_string.h"

#include <memory>
#include <vector>

namespace vorlan
{
enum class LinkTransport : std::int32_t
{
    tcp,
    udp,
    namedPipe,
    localStream,
    udpBroadcast
};

// A client opens on port 0 and connects; a listener opens, binds, listens and accepts. One thread at a time
// uses an endpoint, but any thread may close it. Nothing here throws for a fault of the link.
//
// After a failed transfer the endpoint is broken: every later flush and read fails at once.
class CoreSckt
{
public:
    explicit CoreSckt (LinkTransport transport, DatagramTiming timing = {});

    // Ready at once, over a carrier that is connected already.
    explicit CoreSckt (std::unique_ptr<LinkCarrier> connected);

    // The named pipe for ".", else TCP.
    static LinkTransport transportForHost (std::string_view host);

    // Closes what was open. A pipe is not ready before it is connected.
    bool open (std::int32_t port);
    bool bindLocal();
    bool listen (int backlog);

    // After bindLocal: the port that the system really gave. A pipe's is the number in its name.
    std::int32_t localPort() const { return ownPort; }

    // Null when nobody came in time, when the endpoint was closed, or when the system has no more handles.
    std::unique_ptr<CoreSckt> accept();

    // The host is a dotted IPv4 address; pipes and local streams don't look at it.
    bool connect (std::int32_t port, std::string_view host);

    // Ends a blocked read, write, accept or connect. It neither waits nor allocates.
    void close() noexcept { carrier.close(); }

    // Open or connected, and neither closed nor broken.
    bool isReady() const noexcept { return ready && ! carrier.isClosed(); }

    // Limits all later waits. Without a call only a datagram link limits its own.
    void setDeadline (const platform::Deadline& end) noexcept { deadline = end; }

    // Allocates when the size is the largest so far; reads and writes never do. A size below 1 is ignored.
    void setBufferSize (std::int32_t bytes);

    // Nothing leaves before the buffer is full or flushed.
    void write (const void* bytes, std::size_t count);
    bool flush();

    bool readExact (void* destination, std::size_t count);

    // The same text opens a link in both directions. The first call also flushes it.
    bool sendGreeting();
    bool expectGreeting();

private:
    void startWith (std::unique_ptr<LinkCarrier> fresh, bool isReadyAtOnce);
    LinkCarrier* readyCarrier() const noexcept { return ready ? carrier.get() : nullptr; }
    bool fail() noexcept; // false

    const LinkTransport transport = LinkTransport::tcp;
    const DatagramTiming datagramTiming {};
    ClosableSlot<LinkCarrier> carrier;
    std::atomic<bool> ready { false };
    bool broken = false;
    std::int32_t ownPort = 0;
    platform::Deadline deadline { platform::kWaitForever };

    std::vector<char> sendBuffer; // it never shrinks
    std::size_t bufferSize = 0, pending = 0;

    std::vector<char> readBuffer;
    std::span<const char> unread;
};

// The first IPv4 address of a host as dotted text, or the empty text. The name "0" is this machine, as others
// can reach it.
CoreString resolveHostAddress (std::string_view name);
} // namespace vorlan
