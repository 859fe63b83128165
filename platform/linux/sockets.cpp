// Waiting on sockets with poll and an eventfd.
#include "platform/network/native_sockets.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/stat.h>

namespace platform::native
{
namespace
{
constexpr int kNewSocketFlags = SOCK_CLOEXEC | SOCK_NONBLOCK;

std::optional<Socket> adopt (int handle) noexcept
{
    if (handle < 0)
        return std::nullopt;

    const int interruption = eventfd (0, EFD_CLOEXEC | EFD_NONBLOCK);
    if (interruption >= 0)
        return Socket { handle, interruption };

    ::close (handle);
    return std::nullopt;
}

bool letReceiveWait (Socket& socket, int milliseconds) noexcept
{
    if (! socket.blocks)
        socket.blocks = fcntl (socket.handle, F_SETFL, 0) == 0;

    if (milliseconds != socket.receiveMilliseconds)
    {
        const int limit = std::max (milliseconds, 0); // SO_RCVTIMEO takes 0 for no limit
        const timeval time { limit / 1000, limit % 1000 * 1000 };
        if (setsockopt (socket.handle, SOL_SOCKET, SO_RCVTIMEO, &time, sizeof time) != 0)
            return false;
        socket.receiveMilliseconds = milliseconds;
    }
    return true;
}
} // namespace

SocketLibrary::SocketLibrary() noexcept = default;
SocketLibrary::~SocketLibrary() = default;

std::optional<Socket> openSocket (int family, int type) noexcept
{
    return adopt (::socket (family, type | kNewSocketFlags, 0));
}

std::optional<Socket> acceptSocket (Socket& listener) noexcept
{
    return adopt (accept4 (listener.handle, nullptr, nullptr, kNewSocketFlags));
}

void freeSocket (Socket socket) noexcept
{
    ::close (socket.handle);
    ::close (socket.interruption);
}

void interrupt (Socket& socket) noexcept
{
    eventfd_write (socket.interruption, 1);
    shutdown (socket.handle, SHUT_RDWR); // This also ends the wait in receiveSome.
}

bool waitFor (Socket& socket, Awaited awaited, const Deadline& deadline) noexcept
{
    const bool reads = awaited == Awaited::input || awaited == Awaited::caller;
    pollfd watched[] = { { socket.handle, short (reads ? POLLIN : POLLOUT), 0 },
                         { socket.interruption, POLLIN, 0 } };
    for (;;)
        if (const int ready = poll (watched, std::size (watched), deadline.millisecondsLeft());
            ready >= 0 || errno != EINTR)
            return ready > 0 && watched[1].revents == 0;
}

// A reply is hardly ever there yet, so a blocking recv saves two of the three system calls recv, poll and
// recv. Its time-out is rarely set anew, since all audio blocks wait equally long.
std::ptrdiff_t receiveSome (Socket& socket, std::span<char> room, int milliseconds) noexcept
{
    const bool waits = milliseconds != 0 && letReceiveWait (socket, milliseconds);
    return recv (socket.handle, room.data(), room.size(), waits ? 0 : MSG_DONTWAIT);
}

std::ptrdiff_t receiveDatagram (Socket& socket, std::span<char> room, sockaddr_in& sender) noexcept
{
    socklen_t senderSize = sizeof sender;
    return recvfrom (socket.handle, room.data(), room.size(), 0, reinterpret_cast<sockaddr*> (&sender),
                     &senderSize);
}

Failure lastFailure() noexcept
{
    return errno == EAGAIN || errno == EINTR || errno == ECONNABORTED ? Failure::notYet : Failure::other;
}

Failure lastConnectFailure() noexcept
{
    switch (errno)
    {
        case EINPROGRESS:
            return Failure::notYet;
        case EAGAIN:
            return Failure::busy;
        case ECONNREFUSED:
            return Failure::refused;
        default:
            return Failure::other;
    }
}

bool isOwnUser (Socket& connected) noexcept
{
    ucred peer {};
    socklen_t size = sizeof peer;
    return getsockopt (connected.handle, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

void removeSocketFile (const std::string& path)
{
    if (struct stat status {}; lstat (path.c_str(), &status) == 0 && S_ISSOCK (status.st_mode))
        unlink (path.c_str());
}

std::vector<NetworkInterface> networkInterfaces()
{
    ifaddrs* first = nullptr;
    if (getifaddrs (&first) != 0)
        return {};

    std::vector<NetworkInterface> found;
    for (const auto* each = first; each != nullptr; each = each->ifa_next)
        if (each->ifa_addr != nullptr && each->ifa_addr->sa_family == AF_INET)
        {
            sockaddr_in address {};
            std::memcpy (&address, each->ifa_addr, sizeof address);
            found.push_back ({ ntohl (address.sin_addr.s_addr), (each->ifa_flags & IFF_UP) != 0,
                               (each->ifa_flags & IFF_LOOPBACK) != 0 });
        }
    freeifaddrs (first);
    return found;
}

std::unique_ptr<Stream> openPipe()
{
    return openSocketStream (StreamKind::namedPipe);
}

std::unique_ptr<StreamListener> openPipeListener()
{
    return openSocketListener (StreamKind::namedPipe);
}
} // namespace platform::native
