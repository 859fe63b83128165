// A real engine on a folder: boots it, loads its programs and waits for both. For the console program, tests
// and benchmarks.
#pragma once

#include "engine/instance/bridge/start_record.h"
#include "engine/instance/effect/effect_object.h"

#include <condition_variable>
#include <mutex>

namespace vorlan
{
using StereoSamples = std::array<std::vector<double>, 2>; // equally long

// It stands where the plug-in's bridge would. Failures are a CoreAnsx of one line, and so is a wait that has
// gone on for 10 s. The waits need the controller's thread: don't hold its lock over them.
class RunningEngine
{
public:
    static constexpr int kPatienceMilliseconds = 10'000;

    // Opens a Slave, and waits until it has booted and its panel is at rest. A failed boot throws its status.
    explicit RunningEngine (std::string_view folder, std::string_view configurationName = "ORVANTHELIUM.XML",
                            CoreEfct::Surroundings surroundings = CoreEfct::usualSurroundings());

    CoreEfct& effect() { return *slave; }
    EngineCore& core() { return slave->parts()->core(); }
    CoreDsif& panel() { return slave->parts()->panel(); }
    CoreCtrl& controller() { return slave->parts()->controller; }

    CoreString programName() { return core().getbs (TextId::programName); }

    // Requests an item of the first add-on menu and waits for its load. False when the request was refused.
    bool load (std::string_view name);

    // Until no boot or load is under way, and all their reports are in.
    void waitUntilAtRest();

    // Loads the program again, with its edits, so that its files are converted to the new rate.
    void setSampleRate (std::int32_t rate);

    // Runs silence through the engine, which ends any fade.
    void settle();

    // Processes the samples in place, block by block. The output is late by the engine's latency.
    void play (StereoSamples& samples, int blockFrames = 1024);

    // Settles the engine first, and takes the latency off the result.
    StereoSamples process (StereoSamples samples);

    // What the engine has reported since the last call, in its order.
    std::vector<EngineOpcode> takeReports();

private:
    static bool onReport (void* context, std::int16_t opcode);
    static void onFailure (void* context);
    void waitForBoot();

    std::mutex lock;
    std::condition_variable reported;
    std::vector<EngineOpcode> reports;
    bool booted = false, failed = false;

    EngineStartRecord record { nullptr };
    std::unique_ptr<CoreEfct> slave;
};
} // namespace vorlan
