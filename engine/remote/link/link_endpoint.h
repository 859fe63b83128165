// One end of an engine link: a send buffer and a read buffer over the carrier of any transport.
#pragma once

#include "engine/remote/link/link_carrier.h"
#include "engine/runtime/text/engine_string.h"

#include <memory>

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
    explicit CoreSckt (LinkTransport transport);

    // Ready at once, over a carrier that is connected already.
    explicit CoreSckt (std::unique_ptr<LinkCarrier> connected);

    ~CoreSckt();

    // The named pipe for ".", else TCP.
    static LinkTransport transportForHost (std::string_view host);

    bool open (std::int32_t port);
    bool bindLocal();
    bool listen (int backlog);

    // After bindLocal: the port that the system really gave. A pipe's is the number in its name.
    std::int32_t localPort() const;

    // Null when nobody came in time, or when the endpoint was closed.
    std::unique_ptr<CoreSckt> accept();

    // The host is a dotted IPv4 address; pipes and local streams don't look at it.
    bool connect (std::int32_t port, std::string_view host);

    // Ends a blocked read, write, accept or connect. It neither waits nor allocates.
    void close() noexcept;

    // Open or connected, and neither closed nor broken.
    bool isReady() const noexcept;

    // For all waits from now on. At first there is none.
    void setDeadline (const platform::Deadline& deadline) noexcept;

    // Only this one allocates, and only when the size is the largest so far. Below 1 it does nothing.
    void setBufferSize (std::int32_t bytes);

    // Nothing leaves before the buffer is full or flushed.
    void write (const void* bytes, std::size_t count);
    bool flush();

    bool readExact (void* destination, std::size_t count);

    // The first writes and flushes it.
    bool sendGreeting();
    bool expectGreeting();
};

// The first IPv4 address of a host as dotted text, or the empty text. The name "0" is this machine.
CoreString resolveHostAddress (std::string_view name);
} // namespace vorlan
