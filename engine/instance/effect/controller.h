// The controller: the thread that does an instance's periodic work, which boots it and starts program loads.
#pragma once

#include "engine/instance/effect/audio_effect.h"
#include "engine/instance/effect/effect_parameters.h"
#include "engine/instance/effect/engine_context.h"
#include "engine/runtime/threads/worker_thread.h"

namespace vorlan
{
enum class ControllerMode
{
    standAlone,
    served, // by a server, to a client whose own controller deals with the host
    client,
    servedToRack,
    rackClient,
    slowPanel,
    stopped
};

// A tick comes every "GUIRATE". Each one reports changed parameters to the host, every third runs a cycle of
// the panel, and every twentieth brings rate, block size and channel flags up to date. Some modes do less of
// that: see kModeRules. While the panel is busy with the boot or a load, it also gets a cycle every 2 ms.
//
// Any thread may call it; the audio thread only asks for the channel counts.
class CoreCtrl final : private CoreTthh
{
public:
    // All arguments outlive the controller. Signal `wake` when the panel has become busy: the thread then
    // ends its sleep.
    CoreCtrl (AudioEffectX& effect, CorePpwr& port, const EngineContext& context,
              EffectParameters& parameters, SharedEvent& wake, ControllerMode mode);
    ~CoreCtrl() override;

    // To be called once everything that a tick touches has been built. False when the controller has been
    // stopped, or when the system gives no thread.
    bool start();

    // Waits for the tick under way. Close the panel first, or this may take as long as a boot.
    void close();

    ControllerMode mode() const { return currentMode; }
    void setMode (ControllerMode mode);

    void attach();
    void detach();
    int attachCount() const { return attached; }

    // Chooses an entry of the slot's menu by its text. CoreDsif::loadProgram is something else: it takes a
    // program's number. May wait for a load under way. True for an add-on slot when a load has begun.
    bool loadProgram (std::string_view name, int slot) { return context.panel().selectProgram (name, slot); }

    // Whoever holds this lock has the panel to itself: the controller's thread only tries the lock, and skips
    // its work when that fails.
    CoreLock& lock() { return controllerLock; }

    // For the holder of the lock.
    void tick();
    void updatePanel();

    std::int16_t channelCount() const { return fourChannels ? 4 : 2; }
    std::int16_t inputCount (int inputs) const
    {
        return std::int16_t (twoInputs ? std::min (inputs, 2) : inputs);
    }

private:
    static constexpr int kTicksPerPanelCycle = 3, kTicksPerRefresh = 20;

    void run() override;
    void work (bool tickIsDue);
    bool attempt (void (CoreCtrl::*step)());
    void prepareLoad();
    void updateSampleRate();
    void refresh();

    AudioEffectX& effect;
    CorePpwr& port;
    const EngineContext& context;
    EngineCore& core;
    EffectParameters& parameters;
    SharedEvent& wake;

    const int tickMilliseconds;
    const bool refreshesRouteLinks;
    std::atomic<ControllerMode> currentMode;
    std::atomic<int> attached { 0 };
    std::atomic<bool> fourChannels { false }, twoInputs { true }, isOpen { true };

    CoreLock controllerLock; // guards what follows
    int ticksUntilPanelCycle = kTicksPerPanelCycle, ticksUntilRefresh = kTicksPerRefresh;
    bool hasFailed = false;       // since the last tick that succeeded
    bool followsHostRate = false; // the core has been told the host's rate
};
} // namespace vorlan
