// The plug-in's only road into the engine: start, programs, latency, audio and shutdown.
#pragma once

#include "engine/instance/pending_callbacks.h"
#include "engine/instance/program_requests.h"
#include "engine/instance/start_record.h"

#include <chrono>
#include <condition_variable>
#include <thread>

namespace vorlan
{
inline constexpr const char* kConfigurationName = "ORVANTHELIUM.XML";

struct EngineOptions
{
    EngineFactory factory = createEngine;

    // Lets what an engine leaves behind in the system wind down before the host unloads the module.
    std::chrono::milliseconds pauseAfterShutdown { 500 };
};

// Starting and shutting down belong to one thread at a time, and overlap no call of the audio thread.
class VorlanAPIstatic
{
public:
    // Called on a thread of the engine's or the bridge's, when the engine has booted or loaded a program.
    using ChangeHandler = std::function<void()>;

    // The folder is UTF-8, with its trailing separator. There is no engine until `startEngine`.
    static std::unique_ptr<VorlanAPIstatic> create (int sampleRate, std::string_view engineFolder,
                                                    ChangeHandler onChange, EngineOptions options = {});

    VorlanAPIstatic (int sampleRate, std::string_view engineFolder, ChangeHandler onChange,
                     EngineOptions options);
    ~VorlanAPIstatic();

    // Only the first call does anything. The engine boots in the background.
    void startEngine();

    bool isBooted() const { return booted; }
    bool waitUntilBooted (std::chrono::milliseconds timeout);

    // In any state, and for good. Once it returns the change handler is not called again.
    void shutdownEngine();

    // For the audio thread: none of these waits. Programs load later, one after the other.
    void loadProgram (PreampProgram program) { requests.push (program); }
    int getLatency() const;
    EngineEffect* effect() const { return record != nullptr ? record->effect() : nullptr; }

private:
    static bool engineCallback (void* context, std::int16_t opcode);
    void runPendingCallbacks (EngineOpcode opcode) { pendingCallbacks.run (opcode); }

    void serveRequests (EngineEffect& engine);
    void expectEndOfLoad();
    void setMark (std::atomic<bool>& mark, bool value);

    const ChangeHandler onChange;
    const std::chrono::milliseconds pauseAfterShutdown;
    PendingCallbackList pendingCallbacks;
    ProgramRequests requests;

    // Written under `marksLock`, so that no waiter misses a change.
    std::atomic<bool> booted { false }, endOfLoadExpected { false }, shuttingDown { false };
    std::mutex marksLock;
    std::condition_variable marksChanged;

    std::unique_ptr<EngineStartRecord> record;
    std::thread requestThread;
};
} // namespace vorlan
