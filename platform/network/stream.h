// Byte streams between processes, and the listeners that accept them: TCP, local sockets and named pipes.
//
// One thread at a time uses an object, but any may close it. Closing ends a wait that is under way and makes
// every later call fail; it neither waits nor allocates. No child process inherits a handle.
#pragma once

#include "platform/clock.h"
#include "platform/network/ip_address.h"

#include <memory>
#include <span>

namespace platform
{
enum class StreamKind
{
    tcp,
    localSocket,

    // On Windows it refuses other machines. On Linux it is an abstract local socket, and refuses other users.
    namedPipe
};

struct StreamAddress
{
    IpAddress ip {};     // for TCP
    std::string name {}; // a local socket's path, or a pipe's bare name
};

class Stream
{
public:
    // Not yet connected. Null when the system gives none, or doesn't have that kind.
    static std::unique_ptr<Stream> open (StreamKind kind);
    virtual ~Stream() = default;

    // Only once for each stream. It waits for a listener that is busy, but not for one that isn't there.
    virtual bool connect (const StreamAddress& address, const Deadline& deadline) = 0;

    // False unless all bytes went out in time. Neither `send` nor `receive` allocates.
    virtual bool send (std::span<const char> bytes, const Deadline& deadline) = 0;

    // As many bytes as are there and fit. 0 when the peer has gone, the stream was closed or the time ran
    // out; only after a time-out can the stream still be used.
    virtual std::size_t receive (std::span<char> room, const Deadline& deadline) = 0;

    // The peer reads what was sent, and then the end of the stream.
    virtual void close() noexcept = 0;
};

class StreamListener
{
public:
    // The backlog of a pipe that is meant for one peer. On Windows it accepts only once.
    static constexpr int kOnePeerOnly = 0;

    static std::unique_ptr<StreamListener> open (StreamKind kind);
    virtual ~StreamListener() = default;

    // Either `bind` or `listen` fails when somebody else has the address.
    virtual bool bind (const StreamAddress& address) = 0;
    virtual bool listen (int backlog) = 0;

    // Of a TCP listener that is bound; else 0.
    virtual std::uint16_t port() = 0;

    // Null when nobody came in time, when it was closed, or when the system has no more handles.
    virtual std::unique_ptr<Stream> accept (const Deadline& deadline) = 0;

    virtual void close() noexcept = 0;
};
} // namespace platform
