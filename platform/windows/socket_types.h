// Sockets as Windows has them.
#pragma once

#include <winsock2.h>
#include <ws2tcpip.h>

// afunix.h needs the headers above.
#include <afunix.h>

namespace platform::native
{
struct Socket
{
    SOCKET handle;
    HANDLE activity, interruption; // events
};

inline constexpr int kSendFlags = 0;

// On Windows, SO_REUSEADDR would let a second server take the port.
inline constexpr bool kListenersReuseAddresses = false;
} // namespace platform::native
