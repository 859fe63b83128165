// Sockets as Linux has them.
#pragma once

#include "platform/clock.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace platform::native
{
struct Socket
{
    int handle;
    int interruption; // an eventfd

    // As they were last set on the handle.
    bool blocks = false;
    int receiveMilliseconds = kWaitForever;
};

// Without the second, a peer that has gone would kill the host with a signal.
inline constexpr int kSendFlags = MSG_DONTWAIT | MSG_NOSIGNAL;

// Or a server could not be started again for a minute.
inline constexpr bool kListenersReuseAddresses = true;
} // namespace platform::native
