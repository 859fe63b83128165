// Sockets as Windows has them.
#pragma once

#include <winsock2.h>
#include <ws2tcpip.h>

// It needs those above.
#include <afunix.h>

namespace platform::native
{
struct Socket
{
    SOCKET handle;
    HANDLE activity, interruption; // events
};

inline constexpr int kSendFlags = 0;

// Here that would let a second server take the port.
inline constexpr bool kListenersReuseAddresses = false;
} // namespace platform::native
