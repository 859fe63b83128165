// Saves two containers in turn over a third file, and is killed in the middle of that.
// Arguments: first container, second container, target, and the moment in thousandths of the time of one
// save.
#include "engine/storage/file_system.h"

#include <chrono>
#include <csignal>
#include <thread>

#ifdef _WIN32
#include <windows.h>
#endif

namespace
{
// Nothing is flushed, unwound or finished.
void killThisProcess()
{
#ifdef _WIN32
    TerminateProcess (GetCurrentProcess(), 9);
#else
    std::raise (SIGKILL);
#endif
}
} // namespace

int main (int argc, char** argv)
{
    using namespace vorlan;
    using Clock = std::chrono::steady_clock;

    const auto pool = CoreRef<CorePool>::make();
    CoreFsys versions[] = { CoreFsys (pool), CoreFsys (pool) };
    if (argc != 5 || ! versions[0].loadFile (argv[1]) || ! versions[1].loadFile (argv[2]))
        return 1;

    const auto start = Clock::now();
    if (! versions[0].save (argv[3]))
        return 1;

    const auto delay = (Clock::now() - start) * std::atoi (argv[4]) / 1000;
    const std::jthread killer (
        [delay]
        {
            std::this_thread::sleep_for (delay);
            killThisProcess();
        });

    for (int turn = 1; versions[turn].save (argv[3]);)
        turn = 1 - turn;
    std::_Exit (1);
}
