// Ctrl+C while a program has a draft beside the file that it writes.
#pragma once

#include <csignal>
#include <vector>

namespace tools
{
// While one lives, the first Ctrl+C and the like only wait. They end the program as usual when it is
// destroyed, so declare it in front of what has to be cleaned up. A second one ends the program at once.
class InterruptDelay
{
public:
    InterruptDelay();
    ~InterruptDelay();
    InterruptDelay (const InterruptDelay&) = delete;
    InterruptDelay& operator= (const InterruptDelay&) = delete;

    // Whether one waits, so that the work should stop.
    bool isPending() const;

private:
    using Handler = void (*) (int);
    std::vector<Handler> usualHandlers;
};
} // namespace tools
