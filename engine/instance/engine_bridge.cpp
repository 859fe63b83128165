// The plug-in's bridge to the engine.
#include "engine/instance/engine_bridge.h"

#include "bridges/processor_state.h"

#include <cstdio>

namespace vorlan
{
namespace
{
constexpr int kEngineBlockSize = 1024;

const char* nameOfOpcode (int opcode)
{
    static constexpr const char* names[] { "iCbeanprogramchange", "iCbeanbatchexecuted",  "iCbeanbooted",
                                           "iCbeanbuttonsimple",  "iCbeanbuttonedit",     "iCbeanopen",
                                           "iCbeanbootedprog",    "iCbeanprocessfinished" };
    return opcode >= 0 && opcode < std::ssize (names) ? names[opcode] : "(null)";
}
} // namespace

std::unique_ptr<VorlanAPIstatic> VorlanAPIstatic::create (int sampleRate, std::string_view engineFolder,
                                                          ChangeHandler onChange, EngineOptions options)
{
    bridges::astnt (1);
    return std::make_unique<VorlanAPIstatic> (sampleRate, engineFolder, std::move (onChange),
                                              std::move (options));
}

VorlanAPIstatic::VorlanAPIstatic (int sampleRate, std::string_view engineFolder, ChangeHandler changeHandler,
                                  EngineOptions options)
    : onChange (std::move (changeHandler)), pauseAfterShutdown (options.pauseAfterShutdown),
      record (std::make_unique<EngineStartRecord> (std::move (options.factory)))
{
    record->engineFolder = CoreString (engineFolder);
    record->configurationName = CoreString (kConfigurationName);
    record->sampleRate = sampleRate;
    record->context = this;
    record->callback = engineCallback;
}

VorlanAPIstatic::~VorlanAPIstatic()
{
    shutdownEngine();
}

void VorlanAPIstatic::startEngine()
{
    if (record == nullptr || effect() != nullptr)
        return;

    // Queued first: the engine may report before the command returns.
    pendingCallbacks.add (EngineOpcode::booted,
                          [this]
                          {
                              setMark (booted, true);
                              onChange();
                          });

    record->blockSize = kEngineBlockSize;
    record->command (EngineStartRecord::kCreateEffect);
    requestThread = std::thread ([this, engine = effect()] { serveRequests (*engine); });
}

bool VorlanAPIstatic::waitUntilBooted (std::chrono::milliseconds timeout)
{
    std::unique_lock held (marksLock);
    return marksChanged.wait_for (held, timeout, [this] { return isBooted(); });
}

void VorlanAPIstatic::shutdownEngine()
{
    if (record == nullptr)
        return;

    requests.close();
    setMark (shuttingDown, true);
    if (requestThread.joinable())
        requestThread.join();

    const bool hadEngine = record->command (EngineStartRecord::kDestroyEffect);
    record.reset();
    if (hadEngine)
        std::this_thread::sleep_for (pauseAfterShutdown);
}

int VorlanAPIstatic::getLatency() const
{
    auto* engine = effect();
    return engine != nullptr ? engine->getLatency() : 0;
}

bool VorlanAPIstatic::engineCallback (void* context, std::int16_t opcode)
{
    std::printf (">>> opcode %p %i - message %s\n", context, opcode, nameOfOpcode (opcode));
    static_cast<VorlanAPIstatic*> (context)->runPendingCallbacks (EngineOpcode (opcode));
    return true;
}

void VorlanAPIstatic::serveRequests (EngineEffect& engine)
{
    while (const auto program = requests.take())
    {
        expectEndOfLoad();
        if (! engine.loadProgram (kPreampProgramNames[std::size_t (*program)]))
            continue;

        std::unique_lock held (marksLock);
        marksChanged.wait (held, [this] { return ! endOfLoadExpected || shuttingDown; });
    }
}

void VorlanAPIstatic::expectEndOfLoad()
{
    // A refused request has left its continuation behind, and that one serves the next request too.
    if (endOfLoadExpected)
        return;

    setMark (endOfLoadExpected, true);
    pendingCallbacks.add (EngineOpcode::batchExecuted,
                          [this]
                          {
                              setMark (endOfLoadExpected, false);
                              onChange();
                          });
}

void VorlanAPIstatic::setMark (std::atomic<bool>& mark, bool value)
{
    const std::scoped_lock held (marksLock);
    mark = value;
    marksChanged.notify_all();
}
} // namespace vorlan
