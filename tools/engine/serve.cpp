// The console program as an engine server.
#include "tools/engine/serve.h"

#include "engine/instance/server/engine_server.h"
#include "engine/runtime/engine_error.h"
#include "engine/runtime/files/folders.h"
#include "platform/files.h"

#include <csignal>
#include <iostream>
#include <thread>

namespace vorlan::console
{
namespace
{
// Polled, because a signal handler may set an atomic but wake no thread.
std::atomic<bool> quitWanted { false };
constexpr int kPollMilliseconds = 50;

// The end of standard input doesn't stop the server, since a service has no input.
void readUntilQuit()
{
    for (std::string line; ! quitWanted && std::getline (std::cin, line);)
        if (CoreString (line).trimmed() == "quit")
            quitWanted = true;
}

void watchForQuit()
{
    // A background job may not read from its terminal. This turns the stop into the end of the input.
#ifdef SIGTTIN
    std::signal (SIGTTIN, SIG_IGN);
#endif
    for (const int signal : { SIGINT, SIGTERM })
        std::signal (signal, [] (int) { quitWanted = true; });

    // A blocked read can't be interrupted, so it must hold no stream lock that the exit or the output needs.
    std::ios::sync_with_stdio (false);
    std::cin.tie (nullptr);
    std::thread (readUntilQuit).detach();
}

std::string nameOf (const ListenerStatus& listener)
{
    return (listener.transport == LinkTransport::tcp ? "tcp " : "pipe ") + std::to_string (listener.port);
}
} // namespace

void serve (const std::string& folder, const std::string& configurationName, std::ostream& out)
{
    // Without a configuration the engine takes its defaults, so a mistyped name would open some other port.
    const auto moduleFolder = platform::folderPartOf (folder) == folder ? folder : folder + '/';
    if (! fileExists (moduleFolder, configurationName))
        throw CoreAnsx ("there is no configuration " + moduleFolder + configurationName);

    const auto server = startEngineServer (moduleFolder, configurationName);
    for (const auto& listener : server->listeners())
        if (! listener.isListening)
            throw CoreAnsx ("cannot listen on " + nameOf (listener) + ": it is in use, or not allowed");

    watchForQuit();
    for (const auto& listener : server->listeners())
        out << "listening " << nameOf (listener) << std::endl;

    while (! quitWanted)
        platform::sleepMilliseconds (kPollMilliseconds);
}
} // namespace vorlan::console
