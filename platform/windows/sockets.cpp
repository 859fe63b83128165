// Waiting on sockets with WinSock's events.
#include "platform/network/native_sockets.h"
#include "platform/windows/wide_text.h"

#include <mutex>

namespace platform::native
{
namespace
{
std::optional<Socket> adopt (SOCKET handle) noexcept
{
    if (handle == INVALID_SOCKET)
        return std::nullopt;

    SetHandleInformation (reinterpret_cast<HANDLE> (handle), HANDLE_FLAG_INHERIT, 0);
    const Socket socket { handle, CreateEventW (nullptr, TRUE, FALSE, nullptr),
                          CreateEventW (nullptr, TRUE, FALSE, nullptr) };

    // WSAEventSelect also makes the socket non-blocking.
    if (socket.activity != nullptr && socket.interruption != nullptr
        && WSAEventSelect (handle, socket.activity, FD_READ | FD_WRITE | FD_ACCEPT | FD_CONNECT | FD_CLOSE)
               == 0)
        return socket;

    freeSocket (socket);
    WSASetLastError (WSAEMFILE);
    return std::nullopt;
}

std::mutex libraryCalls;
} // namespace

// WinSock counts the calls, and unloads with the last WSACleanup. Wine miscounts them when two threads call
// at once, and would then close every socket of the process.
SocketLibrary::SocketLibrary() noexcept
{
    const std::scoped_lock held (libraryCalls);
    WSADATA data;
    started = WSAStartup (MAKEWORD (2, 2), &data) == 0;
}

SocketLibrary::~SocketLibrary()
{
    const std::scoped_lock held (libraryCalls);
    if (started)
        WSACleanup();
}

std::optional<Socket> openSocket (int family, int type) noexcept
{
    return adopt (WSASocketW (family, type, 0, nullptr, 0, WSA_FLAG_OVERLAPPED | WSA_FLAG_NO_HANDLE_INHERIT));
}

std::optional<Socket> acceptSocket (Socket& listener) noexcept
{
    return adopt (accept (listener.handle, nullptr, nullptr));
}

void freeSocket (Socket socket) noexcept
{
    closesocket (socket.handle);
    for (const auto event : { socket.activity, socket.interruption })
        if (event != nullptr)
            CloseHandle (event);
}

void interrupt (Socket& socket) noexcept
{
    SetEvent (socket.interruption);
    shutdown (socket.handle, SD_SEND);
}

// Whatever happens on the socket ends a wait for input or room. No event is missed by that, since callers
// wait only after a call that would have blocked, and such a call arms its event again.
bool waitFor (Socket& socket, Awaited awaited, const Deadline& deadline) noexcept
{
    // Under Wine, a listener that was woken for a connection which it had already accepted hears of no other
    // until an accept succeeds. So a listener also tries to accept at intervals.
    constexpr DWORD kLookMilliseconds = 50;

    const HANDLE events[] = { socket.interruption, socket.activity };
    for (;;)
    {
        const auto left = DWORD (deadline.millisecondsLeft());
        const bool looks = awaited == Awaited::caller && left > 0;
        const auto woken = WaitForMultipleObjects (std::size (events), events, FALSE,
                                                   looks ? std::min (left, kLookMilliseconds) : left);
        if (looks && woken == WAIT_TIMEOUT)
            return true;

        WSANETWORKEVENTS happened {};
        if (woken != WAIT_OBJECT_0 + 1
            || WSAEnumNetworkEvents (socket.handle, socket.activity, &happened) != 0)
            return false;

        if (awaited != Awaited::connection)
            return true;
        if ((happened.lNetworkEvents & FD_CONNECT) != 0)
            return happened.iErrorCode[FD_CONNECT_BIT] == 0;
    }
}

std::ptrdiff_t receiveSome (Socket& socket, std::span<char> room, int) noexcept
{
    return recv (socket.handle, room.data(), int (room.size()), 0);
}

Failure lastFailure() noexcept
{
    return WSAGetLastError() == WSAEWOULDBLOCK ? Failure::notYet : Failure::other;
}

Failure lastConnectFailure() noexcept
{
    return WSAGetLastError() == WSAECONNREFUSED ? Failure::refused : lastFailure();
}

// Only named pipes need the answer, and on Windows they are no sockets.
bool isOwnUser (Socket&) noexcept
{
    return false;
}

void removeSocketFile (const std::string& path)
{
    constexpr DWORD kSocketTag = 0x80000023; // IO_REPARSE_TAG_AF_UNIX

    const auto widePath = toWidePath (path);
    WIN32_FIND_DATAW found {};
    const auto search = FindFirstFileW (widePath.c_str(), &found);
    if (search == INVALID_HANDLE_VALUE)
        return;

    FindClose (search);
    if ((found.dwFileAttributes & FILE_ATTRIBUTE_REPARSE_POINT) != 0 && found.dwReserved0 == kSocketTag)
        DeleteFileW (widePath.c_str());
}

// The machine's own name never stands for a loopback address here while there is a better one.
std::vector<NetworkInterface> networkInterfaces()
{
    return {};
}

std::ptrdiff_t receiveDatagram (Socket& socket, std::span<char> room, sockaddr_in& sender) noexcept
{
    for (;;)
    {
        int senderSize = sizeof sender;
        const int size = recvfrom (socket.handle, room.data(), int (room.size()), 0,
                                   reinterpret_cast<sockaddr*> (&sender), &senderSize);
        if (size < 0 && WSAGetLastError() == WSAEMSGSIZE)
            return std::ssize (room);

        // WSAECONNRESET only says that an earlier datagram found nobody.
        if (size >= 0 || WSAGetLastError() != WSAECONNRESET)
            return size;
    }
}
} // namespace platform::native
