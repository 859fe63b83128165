// What each system adds to the socket calls that they have in common. Only for platform/ itself.
#pragma once

#include "platform/network/stream.h"

#ifdef _WIN32
#include "platform/windows/socket_types.h"
#else
#include "platform/linux/socket_types.h"
#endif

#include <vector>

namespace platform::native
{
// Sockets work while one of these exists, and nothing is started before the first.
class SocketLibrary
{
public:
    SocketLibrary() noexcept;
    ~SocketLibrary();
    SocketLibrary (const SocketLibrary&) = delete;
    SocketLibrary& operator= (const SocketLibrary&) = delete;

private:
    [[maybe_unused]] bool started = false;
};

// Nothing on failure. The sockets are non-blocking: only those functions here wait that take a time.
std::optional<Socket> openSocket (int family, int type) noexcept;
std::optional<Socket> acceptSocket (Socket& listener) noexcept;
void freeSocket (Socket socket) noexcept;

// From any thread. It ends this and every later wait, and the peer sees the end of the stream.
void interrupt (Socket& socket) noexcept;

enum class Awaited
{
    input,
    caller, // at a listener
    room,
    connection
};

// True when the call is worth trying again; false when the time ran out, or after an interrupt.
bool waitFor (Socket& socket, Awaited awaited, const Deadline& deadline) noexcept;

// As recv. It may itself wait that long, where this saves system calls.
std::ptrdiff_t receiveSome (Socket& socket, std::span<char> room, int milliseconds) noexcept;

// As recvfrom. A datagram that is too long is cut.
std::ptrdiff_t receiveDatagram (Socket& socket, std::span<char> room, sockaddr_in& sender) noexcept;

// Why the calling thread's last socket call failed.
enum class Failure
{
    notYet,  // wait, and try again; a connect goes on by itself
    busy,    // a connect only: the listener's queue is full
    refused, // a connect only: nobody listens there
    other
};

Failure lastFailure() noexcept;
Failure lastConnectFailure() noexcept;

bool isOwnUser (Socket& connected) noexcept;

// Leaves any other kind of file alone.
void removeSocketFile (const std::string& path);

// Those with an IPv4 address, in the system's order.
std::vector<NetworkInterface> networkInterfaces();

std::unique_ptr<Stream> openPipe();
std::unique_ptr<StreamListener> openPipeListener();

// These two are provided by the common code, for a system whose pipes are sockets.
std::unique_ptr<Stream> openSocketStream (StreamKind kind);
std::unique_ptr<StreamListener> openSocketListener (StreamKind kind);
} // namespace platform::native
