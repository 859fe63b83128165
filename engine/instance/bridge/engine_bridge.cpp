// The plug-in's bridge to the engine.
#include "engine/instance/bridge/engine_bridge.h"

#include "bridges/processor_state.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/text/runtime_texts.h"
#include "platform/standard_output.h"

#include <cstdio>
#include <mutex>

namespace vorlan
{
namespace
{
constexpr int kEngineBlockSize = 1024;

// For the engine's own boot, when a stalled server has used up the longest wait before it.
constexpr std::chrono::milliseconds kLeastBootWait { 1000 };

std::atomic<int> enginesInProcess { 0 };

const char* nameOfOpcode (int opcode)
{
    static constexpr const char* names[] { "iCbeanprogramchange", "iCbeanbatchexecuted",  "iCbeanbooted",
                                           "iCbeanbuttonsimple",  "iCbeanbuttonedit",     "iCbeanopen",
                                           "iCbeanbootedprog",    "iCbeanprocessfinished" };
    return opcode >= 0 && opcode < std::ssize (names) ? names[opcode] : "(null)";
}
} // namespace

template <typename Value>
bool VorlanAPIstatic::setMark (std::atomic<Value>& mark, Value value)
{
    const std::scoped_lock held (marksLock);
    marksChanged.notify_all();
    return mark.exchange (value) != value;
}

bool VorlanAPIstatic::endBoot (Boot end)
{
    const std::scoped_lock held (marksLock);
    if (boot == Boot::failed || boot == end)
        return false;

    boot = end;
    marksChanged.notify_all();
    return true;
}

template <typename Condition>
bool VorlanAPIstatic::waitUnlessShuttingDown (Condition condition)
{
    std::unique_lock held (marksLock);
    marksChanged.wait (held, [&] { return condition() || shuttingDown; });
    return ! shuttingDown;
}

std::unique_ptr<VorlanAPIstatic> VorlanAPIstatic::create (int sampleRate, std::string_view engineFolder,
                                                          ChangeHandler onChange, EngineOptions options)
{
    bridges::setThreadCount (1);
    return std::make_unique<VorlanAPIstatic> (sampleRate, engineFolder, std::move (onChange),
                                              std::move (options));
}

VorlanAPIstatic::VorlanAPIstatic (int sampleRate, std::string_view engineFolder, ChangeHandler changeHandler,
                                  EngineOptions options)
    : onChange (std::move (changeHandler)), longestWait (options.longestWait),
      longestOfflineWait (options.longestOfflineWait), pauseAfterShutdown (options.pauseAfterShutdown),
      record (std::make_unique<EngineStartRecord> (std::move (options.factory)))
{
    record->engineFolder = CoreString (engineFolder);
    record->configurationName = CoreString (kConfigurationName);
    record->sampleRate = sampleRate;
    record->context = this;
    record->callback = engineCallback;
    record->failureCallback = failureCallback;
}

VorlanAPIstatic::~VorlanAPIstatic()
{
    shutdownEngine();
}

void VorlanAPIstatic::startEngine()
{
    if (record == nullptr || record->effect() != nullptr || hasBootEnded())
        return;

    const platform::Deadline end (int (longestWait.count()));
    record->blockSize = kEngineBlockSize;
    try
    {
        record->command (EngineStartRecord::kCreateEffect);
        requestThread = std::thread ([this, engine = record->effect()] { serveRequests (*engine); });
        ++enginesInProcess;
    }
    catch (const std::exception& failure) // no memory or no thread, which must not end the host
    {
        record->command (EngineStartRecord::kDestroyEffect);
        engineLogError ({ "the engine could not be started: ", failure.what() }, 1);
        failureCallback (this);
    }

    const auto leastWait = int (std::min (kLeastBootWait, longestWait).count());
    endOfBootWaits = platform::Deadline (std::max (end.millisecondsLeft(), leastWait));
}

bool VorlanAPIstatic::waitForBoot (bool offline)
{
    const std::chrono::milliseconds left (endOfBootWaits.millisecondsLeft());
    {
        std::unique_lock held (marksLock);
        marksChanged.wait_for (held, offline ? longestOfflineWait : left, [this] { return hasBootEnded(); });
    }

    if (offline && ! hasBootEnded())
        failureCallback (this); // a render without the preamp is better than silence
    return hasBootEnded();
}

bool VorlanAPIstatic::waitForPrograms (bool offline, const std::function<void()>& runAudio) const
{
    const platform::Deadline end (int ((offline ? longestOfflineWait : longestWait).count()));
    while (! requests.waitUntilServed (platform::Deadline (1)))
    {
        if (end.millisecondsLeft() == 0)
            return false;
        runAudio();
    }
    return true;
}

void VorlanAPIstatic::shutdownEngine()
{
    if (record == nullptr)
        return;

    requests.close();
    setMark (shuttingDown, true);
    if (auto* engine = record->effect())
        engine->abandonWaits();
    if (requestThread.joinable())
        requestThread.join();

    const bool hadEngine = record->command (EngineStartRecord::kDestroyEffect);
    record.reset();
    if (hadEngine && --enginesInProcess == 0)
        std::this_thread::sleep_for (pauseAfterShutdown);
}

int VorlanAPIstatic::getLatency() const
{
    auto* engine = effect();
    return engine != nullptr ? engine->getLatency() : 0;
}

EngineEffect* VorlanAPIstatic::effect() const
{
    return record != nullptr && boot != Boot::failed ? record->effect() : nullptr;
}

bool VorlanAPIstatic::engineCallback (void* context, std::int16_t opcode)
{
    char line[100];
    std::snprintf (line, sizeof line, ">>> opcode %p %i - message %s\n", context, opcode,
                   nameOfOpcode (opcode));
    platform::printWithoutWaiting (line);

    auto& bridge = *static_cast<VorlanAPIstatic*> (context);
    const auto report = EngineOpcode (opcode);
    if ((report == EngineOpcode::booted && bridge.endBoot (Boot::done))
        || (report == EngineOpcode::batchExecuted && bridge.setMark (bridge.endOfLoadExpected, false)))
        bridge.onChange();
    return true;
}

void VorlanAPIstatic::failureCallback (void* context)
{
    auto& bridge = *static_cast<VorlanAPIstatic*> (context);
    bridge.requests.close();
    bridge.endBoot (Boot::failed);
    bridge.onChange();
}

void VorlanAPIstatic::serveRequests (EngineEffect& engine)
{
    // An engine that is still booting refuses every program.
    waitUnlessShuttingDown ([this] { return hasBootEnded(); });

    while (const auto program = requests.take())
    {
        const auto name = kPreampProgramNames[std::size_t (*program)];
        setMark (endOfLoadExpected, true);
        const bool begun = engine.loadProgram (name);
        if (waitUnlessShuttingDown ([&] { return ! begun || ! endOfLoadExpected; }))
            checkProgram (engine, name);
    }
}

// Only the name of the program that plays tells whether a load has succeeded: the engine also refuses the
// program that is playing already, and reports the end of a failed load like that of any other.
void VorlanAPIstatic::checkProgram (EngineEffect& engine, std::string_view requested)
{
    const auto name = engine.programName();
    const std::string_view playing = name;
    if (playing.empty() || playing == texts::none || playing == requested)
        return;

    engineLogError ({ requested, " was asked for, but ", playing, " plays" }, 1);
    missedProgram = true;
    onChange();
}
} // namespace vorlan
