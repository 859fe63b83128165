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

    // The modes that the handle is in, noted to save system calls: whether it blocks, and its SO_RCVTIMEO.
    bool blocks = false;
    int receiveMilliseconds = kWaitForever;
};

// Without MSG_NOSIGNAL, sending to a peer that has gone would kill the host with SIGPIPE.
inline constexpr int kSendFlags = MSG_DONTWAIT | MSG_NOSIGNAL;

// Without SO_REUSEADDR, a server that is started again could not bind its port for a minute.
inline constexpr bool kListenersReuseAddresses = true;
} // namespace platform::native
