// The runtime inside a library that is loaded and unloaded, as a host does with the module.
#include "engine/runtime/engine_error.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/memory/engine_allocator.h"
#include "engine/runtime/numbers/random_numbers.h"
#include "engine/runtime/threads/worker_thread.h"
#include "platform/module_location.h"

namespace
{
using namespace vorlan;

// Both leave something in the calling thread's own storage.
int drawAndCatch()
{
    try
    {
        throwOutOfMemory();
    }
    catch (const CoreAnsx&)
    {
        return nextRandom();
    }
}

struct Worker : CoreTthh
{
    ~Worker() override { stopAndJoin(); }
    void run() override { drawAndCatch(); }
};

// Made before the log's own settings, so it dies after them.
const struct LastWords
{
    ~LastWords() { engineLog ("too late", 0, 0); }
} lastWords;
} // namespace

#ifdef _WIN32
#define EXPORTED __declspec(dllexport)
#else
#define EXPORTED [[gnu::visibility ("default")]]
#endif

// Logs the library's name, and returns the calling thread's next random number.
extern "C" EXPORTED int useRuntime (const char* logFolder)
{
    engineLogSetFolder (logFolder);
    engineLogSetLevel (0);
    engineLog (platform::moduleName(), 0, 0);

    Worker().start();
    return drawAndCatch();
}
