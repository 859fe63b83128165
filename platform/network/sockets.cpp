// Streams, listeners and datagrams on the socket calls that both systems have.
#include "platform/network/closable_handle.h"
#include "platform/network/datagram_socket.h"
#include "platform/network/native_sockets.h"

#include <cstddef>
#include <cstring>

namespace platform
{
namespace
{
using native::Awaited;
using native::Failure;
using native::Socket;

struct SocketAddress
{
    const sockaddr* get() const { return reinterpret_cast<const sockaddr*> (&storage); }

    sockaddr_storage storage {};
    socklen_t size = 0; // stays 0 for a name that is too long, and every call refuses that
};

SocketAddress socketAddressOf (IpAddress ip)
{
    sockaddr_in internet {};
    internet.sin_family = AF_INET;
    internet.sin_addr.s_addr = htonl (ip.host);
    internet.sin_port = htons (ip.port);

    SocketAddress address { .size = sizeof internet };
    std::memcpy (&address.storage, &internet, sizeof internet);
    return address;
}

// A path ends in a zero byte; an abstract name begins with one instead.
SocketAddress socketAddressOf (StreamKind kind, const StreamAddress& given)
{
    if (kind == StreamKind::tcp)
        return socketAddressOf (given.ip);

    sockaddr_un local {};
    if (given.name.size() >= sizeof local.sun_path)
        return {};

    local.sun_family = AF_UNIX;
    given.name.copy (local.sun_path + (kind == StreamKind::namedPipe ? 1 : 0), given.name.size());

    SocketAddress address { .size = socklen_t (offsetof (sockaddr_un, sun_path) + given.name.size() + 1) };
    std::memcpy (&address.storage, &local, sizeof local);
    return address;
}

IpAddress ipAddressOf (const sockaddr_in& internet)
{
    return { ntohl (internet.sin_addr.s_addr), ntohs (internet.sin_port) };
}

bool switchOn (Socket& socket, int level, int option)
{
    const int on = 1;
    return setsockopt (socket.handle, level, option, reinterpret_cast<const char*> (&on), sizeof on) == 0;
}

bool mayTryAgain (Socket& socket, Awaited awaited, const Deadline& deadline)
{
    return native::lastFailure() == Failure::notYet && native::waitFor (socket, awaited, deadline);
}

// What the three kinds of socket have in common.
class OwnedSocket
{
public:
    using Handle = ClosableHandle<Socket, native::freeSocket>;

    explicit OwnedSocket (Socket opened) : handle (opened) {}

    Handle::Use use() { return Handle::Use (handle); }

    void close() noexcept
    {
        if (const auto socket = use())
            handle.close ([&] { native::interrupt (*socket); });
    }

    bool bind (const SocketAddress& address)
    {
        const auto socket = use();
        return socket && ::bind (socket->handle, address.get(), address.size) == 0;
    }

    std::uint16_t port()
    {
        sockaddr_in own {};
        socklen_t size = sizeof own;
        const auto socket = use();
        const bool known =
            socket && getsockname (socket->handle, reinterpret_cast<sockaddr*> (&own), &size) == 0;
        return known && own.sin_family == AF_INET ? ipAddressOf (own).port : 0;
    }

private:
    const native::SocketLibrary library;
    Handle handle;
};

template <typename Made, typename... Arguments>
std::unique_ptr<Made> openAs (int family, int type, Arguments... arguments)
{
    const native::SocketLibrary library;
    const auto socket = native::openSocket (family, type);
    return socket ? std::make_unique<Made> (*socket, arguments...) : nullptr;
}

int familyOf (StreamKind kind)
{
    return kind == StreamKind::tcp ? AF_INET : AF_UNIX;
}

class SocketStream final : public Stream
{
public:
    SocketStream (Socket opened, StreamKind streamKind) : owned (opened), kind (streamKind)
    {
        // Nagle's algorithm would only delay the requests: each is sent as a whole, and its sender waits for
        // the reply.
        if (kind == StreamKind::tcp)
            switchOn (opened, IPPROTO_TCP, TCP_NODELAY);
    }

    bool connect (const StreamAddress& address, const Deadline& deadline) override
    {
        constexpr int kBusyPauseMilliseconds = 5;

        auto failure = tryConnect (address, deadline);
        for (; failure == Failure::busy && deadline.millisecondsLeft() != 0;
             failure = tryConnect (address, deadline))
            sleepMilliseconds (kBusyPauseMilliseconds);
        return ! failure && hasWelcomePeer();
    }

    // Nothing when it is connected.
    std::optional<Failure> tryConnect (const StreamAddress& given, const Deadline& deadline)
    {
        const auto socket = owned.use();
        if (! socket)
            return Failure::other;

        const auto address = socketAddressOf (kind, given);
        if (::connect (socket->handle, address.get(), address.size) == 0)
            return std::nullopt;
        if (const auto failure = native::lastConnectFailure(); failure != Failure::notYet)
            return failure;

        int error = 0;
        socklen_t size = sizeof error;
        if (native::waitFor (*socket, Awaited::connection, deadline)
            && getsockopt (socket->handle, SOL_SOCKET, SO_ERROR, reinterpret_cast<char*> (&error), &size) == 0
            && error == 0)
            return std::nullopt;
        return Failure::other;
    }

    // An abstract socket has no permissions: anybody can take its name, or connect to it.
    bool hasWelcomePeer()
    {
        const auto socket = owned.use();
        return socket && (kind != StreamKind::namedPipe || native::isOwnUser (*socket));
    }

    bool send (std::span<const char> bytes, const Deadline& deadline) override
    {
        const auto socket = owned.use();
        if (! socket)
            return false;

        while (! bytes.empty())
        {
            const auto count = int (std::min<std::size_t> (bytes.size(), INT32_MAX));
            if (const auto sent = ::send (socket->handle, bytes.data(), count, native::kSendFlags); sent > 0)
                bytes = bytes.subspan (std::size_t (sent));
            else if (! mayTryAgain (*socket, Awaited::room, deadline))
                return false;
        }
        return true;
    }

    std::size_t receive (std::span<char> room, const Deadline& deadline) override
    {
        const auto socket = owned.use();
        if (! socket)
            return 0;

        do
            if (const auto count = native::receiveSome (*socket, room, deadline.millisecondsLeft());
                count >= 0)
                return std::size_t (count);
        while (mayTryAgain (*socket, Awaited::input, deadline));
        return 0;
    }

    void close() noexcept override { owned.close(); }

private:
    OwnedSocket owned;
    const StreamKind kind;
};

// A server that was killed leaves its file behind, which would keep the next one from binding.
void removeAbandonedSocketFile (const StreamAddress& address)
{
    const auto probe = openAs<SocketStream> (AF_UNIX, SOCK_STREAM, StreamKind::localSocket);
    if (probe != nullptr && probe->tryConnect (address, Deadline (0)) == Failure::refused)
        native::removeSocketFile (address.name);
}

class SocketListener final : public StreamListener
{
public:
    SocketListener (Socket opened, StreamKind streamKind) : owned (opened), kind (streamKind)
    {
        if (kind == StreamKind::tcp && native::kListenersReuseAddresses)
            switchOn (opened, SOL_SOCKET, SO_REUSEADDR);
    }

    ~SocketListener() override
    {
        if (! socketFile.empty())
            native::removeSocketFile (socketFile);
    }

    bool bind (const StreamAddress& address) override
    {
        if (kind == StreamKind::localSocket)
            removeAbandonedSocketFile (address);
        if (! owned.bind (socketAddressOf (kind, address)))
            return false;

        if (kind == StreamKind::localSocket)
            socketFile = address.name;
        return true;
    }

    bool listen (int backlog) override
    {
        const auto socket = owned.use();
        return socket && ::listen (socket->handle, std::max (backlog, 1)) == 0;
    }

    std::uint16_t port() override { return owned.port(); }

    std::unique_ptr<Stream> accept (const Deadline& deadline) override
    {
        const auto socket = owned.use();
        if (! socket)
            return nullptr;

        for (;;)
            if (auto accepted = native::acceptSocket (*socket))
            {
                // A machine that has lost its power sends no end of the stream.
                if (kind == StreamKind::tcp)
                    switchOn (*accepted, SOL_SOCKET, SO_KEEPALIVE);
                if (auto stream = std::make_unique<SocketStream> (*accepted, kind); stream->hasWelcomePeer())
                    return stream;
            }
            else if (! mayTryAgain (*socket, Awaited::caller, deadline))
                return nullptr;
    }

    void close() noexcept override { owned.close(); }

private:
    OwnedSocket owned;
    const StreamKind kind;
    std::string socketFile;
};

class UdpSocket final : public DatagramSocket
{
public:
    UdpSocket (Socket opened, DatagramReach wantedReach) : owned (opened), reach (wantedReach) {}

    bool allowBroadcast()
    {
        const auto socket = owned.use();
        return switchOn (*socket, SOL_SOCKET, SO_BROADCAST);
    }

    // Only a given port is shared: to a socket that shares, the system might give one that others share
    // already.
    bool bind (std::uint16_t wanted) override
    {
        const auto socket = owned.use();
        if (socket && reach == DatagramReach::broadcast && wanted != 0
            && ! switchOn (*socket, SOL_SOCKET, SO_REUSEADDR))
            return false;
        return owned.bind (socketAddressOf ({ .port = wanted }));
    }

    std::uint16_t port() override { return owned.port(); }

    bool send (std::span<const char> bytes, IpAddress to) override
    {
        const auto address = socketAddressOf (to);
        const auto socket = owned.use();
        return socket
               && sendto (socket->handle, bytes.data(), int (bytes.size()), native::kSendFlags, address.get(),
                          address.size)
                      == std::ssize (bytes);
    }

    std::optional<Received> receive (std::span<char> room, const Deadline& deadline) override
    {
        const auto socket = owned.use();
        if (! socket)
            return std::nullopt;

        sockaddr_in sender {};
        do
            if (const auto size = native::receiveDatagram (*socket, room, sender); size >= 0)
                return Received { std::size_t (size), ipAddressOf (sender) };
        while (mayTryAgain (*socket, Awaited::input, deadline));
        return std::nullopt;
    }

    void close() noexcept override { owned.close(); }

private:
    OwnedSocket owned;
    const DatagramReach reach;
};
} // namespace

std::unique_ptr<Stream> native::openSocketStream (StreamKind kind)
{
    return openAs<SocketStream> (familyOf (kind), SOCK_STREAM, kind);
}

std::unique_ptr<StreamListener> native::openSocketListener (StreamKind kind)
{
    return openAs<SocketListener> (familyOf (kind), SOCK_STREAM, kind);
}

std::unique_ptr<Stream> Stream::open (StreamKind kind)
{
    return kind == StreamKind::namedPipe ? native::openPipe() : native::openSocketStream (kind);
}

std::unique_ptr<StreamListener> StreamListener::open (StreamKind kind)
{
    return kind == StreamKind::namedPipe ? native::openPipeListener() : native::openSocketListener (kind);
}

std::unique_ptr<DatagramSocket> DatagramSocket::open (DatagramReach reach)
{
    auto socket = openAs<UdpSocket> (AF_INET, SOCK_DGRAM, reach);
    if (socket != nullptr && reach == DatagramReach::broadcast && ! socket->allowBroadcast())
        return nullptr;
    return socket;
}
} // namespace platform
