// Ctrl+C while a program has a draft beside the file that it writes.
#include "tools/files/interrupt_delay.h"

#include <atomic>
#include <cstdlib>

namespace tools
{
namespace
{
// The third is the end of the terminal.
#ifdef _WIN32
constexpr std::array signals { SIGINT, SIGTERM, SIGBREAK };
#else
constexpr std::array signals { SIGINT, SIGTERM, SIGHUP };
#endif

std::atomic<int> waiting { 0 };

void letWait (int signal)
{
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
    for (std::size_t i = 0; i < signals.size(); ++i)
    {
        usualHandlers[i] = std::signal (signals[i], letWait);
        if (usualHandlers[i] == SIG_IGN) // a background job, or one under nohup
            std::signal (signals[i], SIG_IGN);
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
