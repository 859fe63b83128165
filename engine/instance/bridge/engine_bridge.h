// The plug-in's only road into the engine: start, programs, latency, audio and shutdown.
#pragma once

#include "engine/instance/bridge/program_requests.h"
#include "engine/instance/bridge/start_record.h"

#include <chrono>
#include <condition_variable>
#include <thread>

namespace vorlan
{
inline constexpr const char* kConfigurationName = "ORVANTHELIUM.XML";

struct EngineOptions
{
    EngineFactory factory = createEngine;

    // For the boot, counted from its start, and for the programs that were requested.
    std::chrono::milliseconds longestWait { 10'000 };

    // In its place for an offline render, which must be right on an overloaded machine too.
    std::chrono::milliseconds longestOfflineWait { 60'000 };

    // Lets what the last engine leaves behind in the system wind down before the host unloads the module.
    std::chrono::milliseconds pauseAfterShutdown { 500 };
};

// Starting and shutting down belong to one thread at a time, and overlap no call of the audio thread.
class VorlanAPIstatic
{
public:
    // Called on any thread, after a boot or a load, also a failed one.
    using ChangeHandler = std::function<void()>;

    // The folder is UTF-8, with its trailing separator. There is no engine until `startEngine`.
    static std::unique_ptr<VorlanAPIstatic> create (int sampleRate, std::string_view engineFolder,
                                                    ChangeHandler onChange, EngineOptions options = {});

    VorlanAPIstatic (int sampleRate, std::string_view engineFolder, ChangeHandler onChange,
                     EngineOptions options);
    ~VorlanAPIstatic();

    // Only the first call does anything. The engine boots in the background; one that cannot be made is a
    // failed boot.
    void startEngine();

    bool isBooted() const { return boot == Boot::done; }
    bool hasBootEnded() const { return boot != Boot::pending; }

    // The boot has failed, or a program that was requested has not come to play.
    bool isDamaged() const { return boot == Boot::failed || missedProgram; }

    // Both return false when the longest wait has passed. For the boot that begins with `startEngine`, but
    // leaves at least a second once the engine is made; an offline wait begins with the call. An engine that
    // has sounded fades out before it loads, for which it needs audio: `runAudio` is called again and again
    // during the wait.
    //
    // When an offline wait for the boot has passed, the boot counts as failed, and so as ended.
    bool waitForBoot (bool offline = false);
    bool waitForPrograms (
        bool offline = false, const std::function<void()>& runAudio = [] {}) const;
    bool hasServedRequests() const { return requests.waitUntilServed (platform::Deadline (0)); }

    // Ends the engine for good, whatever its state. Afterwards the change handler is not called again.
    void shutdownEngine();

    // For any thread, and without a wait: programs load later, one after the other. False for the program
    // that was last asked for.
    bool loadProgram (PreampProgram program) { return requests.push (program); }

    // For the audio thread. After a failed boot the latency is 0 and the effect null.
    int getLatency() const;
    EngineEffect* effect() const;

private:
    enum class Boot
    {
        pending,
        done,
        failed
    };

    static bool engineCallback (void* context, std::int16_t opcode);
    static void failureCallback (void* context);

    void serveRequests (EngineEffect& engine);
    void checkProgram (EngineEffect& engine, std::string_view requested);

    // False when the boot has that end already, or has failed: an engine that comes too late stays unused.
    bool endBoot (Boot);

    // False when the mark had that value already.
    template <typename Value>
    bool setMark (std::atomic<Value>& mark, Value value);
    template <typename Condition>
    bool waitUnlessShuttingDown (Condition condition);

    const ChangeHandler onChange;
    const std::chrono::milliseconds longestWait, longestOfflineWait, pauseAfterShutdown;
    ProgramRequests requests;
    std::atomic<bool> missedProgram { false };

    // Written under `marksLock`, so that no waiter misses a change.
    std::atomic<Boot> boot { Boot::pending };
    std::atomic<bool> endOfLoadExpected { false }, shuttingDown { false };
    std::mutex marksLock;
    std::condition_variable marksChanged;

    std::unique_ptr<EngineStartRecord> record;
    platform::Deadline endOfBootWaits { 0 };
    std::thread requestThread;
};
} // namespace vorlan
