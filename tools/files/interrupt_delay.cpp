// Ctrl+C while a program has a draft beside the file that it writes.
#include "tools/files/interrupt_delay.h"

#include <array>
#include <atomic>
#include <cstdlib>

namespace tools
{
namespace
{
// The third is the end of the terminal. On Linux, output that nobody reads any more ends a program too.
#ifdef _WIN32
constexpr std::array signals { SIGINT, SIGTERM, SIGBREAK };
constexpr int unreadOutput = 0;
#else
constexpr std::array signals { SIGINT, SIGTERM, SIGHUP, SIGPIPE };
constexpr int unreadOutput = SIGPIPE;
#endif

std::atomic<int> waiting { 0 };

void letWait (int signal)
{
    if (signal != unreadOutput) // the next output brings that again
        std::signal (signal, SIG_DFL);
    waiting = signal;
}

void endProgram ([[maybe_unused]] int signal)
{
#ifdef _WIN32
    constexpr int endedByControlC = int (0xC000013A); // as Windows itself has it; std::raise would give 3
    std::_Exit (endedByControlC);
#else
    std::raise (signal);
#endif
}
} // namespace

InterruptDelay::InterruptDelay()
{
    for (const int signal : signals)
    {
        usualHandlers.push_back (std::signal (signal, letWait));
        if (usualHandlers.back() == SIG_IGN) // a background job, or one under nohup
            std::signal (signal, SIG_IGN);
    }
}

InterruptDelay::~InterruptDelay()
{
    for (std::size_t i = 0; i < signals.size(); ++i)
        std::signal (signals[i], usualHandlers[i]);
    if (const int signal = waiting.exchange (0); signal != 0)
        endProgram (signal);
}

bool InterruptDelay::isPending() const
{
    return waiting != 0;
}
} // namespace tools
