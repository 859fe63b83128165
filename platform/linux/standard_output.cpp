// The standard output on Linux.
#include "platform/standard_output.h"

#include <climits>
#include <poll.h>
#include <unistd.h>

namespace platform
{
// A pipe that is ready has room for PIPE_BUF bytes. O_NONBLOCK would be the host's too, and a pipe whose
// reader has gone is ready as well, but a write to it would kill the host.
void printWithoutWaiting (std::string_view text) noexcept
{
    pollfd output { STDOUT_FILENO, POLLOUT, 0 };
    if (text.size() <= PIPE_BUF && poll (&output, 1, 0) == 1 && output.revents == POLLOUT)
    {
        [[maybe_unused]] const auto written = write (STDOUT_FILENO, text.data(), text.size());
    }
}
} // namespace platform
