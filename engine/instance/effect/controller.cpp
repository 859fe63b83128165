// The controller: the thread that does an instance's periodic work, which boots it and starts program loads.
#include "engine/instance/effect/controller.h"

#include "engine/runtime/log/engine_log.h"
#include "platform/standard_output.h"

namespace vorlan
{
namespace
{
constexpr int kBusyMilliseconds = 2;

struct ModeRule
{
    bool servesHost; // automation and refresh
    int panelSlowness;
};

// In the order of ControllerMode.
constexpr ModeRule kModeRules[] { { true, 1 }, { false, 1 }, { true, 1 }, { false, 1 },
                                  { true, 2 }, { true, 2 },  { false, 1 } };

void logStep (std::string_view text)
{
    engineLog (text, 0, 7);
}
} // namespace

CoreCtrl::CoreCtrl (AudioEffectX& ownEffect, CorePpwr& ownPort, const EngineContext& ownContext,
                    EffectParameters& ownParameters, SharedEvent& wakeEvent, ControllerMode firstMode)
    : effect (ownEffect), port (ownPort), context (ownContext), core (*ownContext.core()),
      parameters (ownParameters), wake (wakeEvent),
      tickMilliseconds (std::max (1, core.getbl (LongId::guiRate) / 1000)),
      refreshesRouteLinks (core.getbb (BoolId::dynamicChannelFunctions)), currentMode (firstMode)
{
    logStep ("CoreCtrl constructor starts");
    setMode (firstMode);
    logStep ("CoreCtrl constructor ends");
}

CoreCtrl::~CoreCtrl()
{
    logStep ("CoreCtrl destructor starts");
    close();
    logStep ("CoreCtrl destructor ends");
}

bool CoreCtrl::start()
{
    if (isStopRequested())
        return false;

    // The engine is open. Up to here a host's thread waited for the server.
    core.allowLongWaits();
    CoreTthh::start();
    return isRunning();
}

void CoreCtrl::close()
{
    if (! isOpen.exchange (false))
        return;

    logStep ("CoreCtrl close starts");
    setMode (ControllerMode::stopped);
    stopAndJoin();
    logStep ("CoreCtrl destructor thread removed");
    logStep ("CoreCtrl close ends");
}

void CoreCtrl::setMode (ControllerMode newMode)
{
    currentMode = newMode;
    if (newMode == ControllerMode::stopped)
    {
        requestStop();
        wake.signal();
    }
}

void CoreCtrl::attach()
{
    ++attached;
}

void CoreCtrl::detach()
{
    int count = attached;
    while (count > 0 && ! attached.compare_exchange_weak (count, count - 1))
    {
    }
}

void CoreCtrl::run()
{
    for (platform::Deadline nextTick (0); ! isStopRequested(); wake.reset())
    {
        const bool tickIsDue = nextTick.millisecondsLeft() == 0;
        if (controllerLock.tryAcquire())
        {
            work (tickIsDue);
            controllerLock.release();
        }

        if (tickIsDue)
            nextTick = platform::Deadline (tickMilliseconds);
        const int untilTick = nextTick.millisecondsLeft();
        if (! isStopRequested())
            wake.wait (context.panel().isBusy() ? std::min (untilTick, kBusyMilliseconds) : untilTick);
    }
    logStep ("CoreCtrl thread died");
}

// Each step fails by itself: a load is still reported when the new rate can't be set.
void CoreCtrl::work (bool tickIsDue)
{
    if (context.panel().isBusy())
    {
        attempt (&CoreCtrl::prepareLoad);
        attempt (&CoreCtrl::updatePanel);
    }

    if (tickIsDue && attempt (&CoreCtrl::tick))
        hasFailed = false;
}

bool CoreCtrl::attempt (void (CoreCtrl::*step)())
{
    try
    {
        (this->*step)();
        return true;
    }
    catch (const std::exception& failure)
    {
        if (! std::exchange (hasFailed, true))
            engineLogError ({ "a tick of the controller failed: ", failure.what() }, 1);
        return false;
    }
}

// A program is loaded for the rate that its processor knows, and the next refresh may be seconds away. A
// first rate that comes from the configuration stays in force until the first refresh.
void CoreCtrl::prepareLoad()
{
    if (kModeRules[std::size_t (mode())].servesHost
        && (followsHostRate || ! core.getbb (BoolId::rateDiffersFromConfigured)))
        updateSampleRate();
}

void CoreCtrl::updateSampleRate()
{
    effect.updateRateAndBlockSize();
    core.setbi (IntId::updateSampleRate, effect.wholeSampleRate());
    followsHostRate = true;
}

void CoreCtrl::tick()
{
    const auto& rule = kModeRules[std::size_t (mode())];
    core.refreshLatency();

    if (--ticksUntilPanelCycle <= 0)
    {
        logStep ("CoreCtrl updte dsif");
        ticksUntilPanelCycle = kTicksPerPanelCycle * rule.panelSlowness;
        updatePanel();
    }

    if (const auto line = core.takeDebugLine())
        platform::printWithoutWaiting (line->text());

    logStep ("CoreCtrl updte setParameterAutomated");
    if (! rule.servesHost)
        return;

    parameters.updateHostAutomation (port);
    if (--ticksUntilRefresh <= 0)
    {
        logStep ("CoreCtrl updte iCbeanupdategui");
        ticksUntilRefresh = kTicksPerRefresh;
        refresh();
    }
}

void CoreCtrl::updatePanel()
{
    context.panel().update (context.isDataInContainer());
}

void CoreCtrl::refresh()
{
    updateSampleRate();

    // Not the effect's own answer, which is 0 while it closes.
    core.setbi (IntId::hostBlockLength, core.getbb (BoolId::autoHostBuffer)
                                            ? core.getbi (IntId::largestShortBlock)
                                            : effect.AudioEffect::getBlockSize());

    fourChannels = core.getbb (BoolId::sideChainActive);
    twoInputs = core.getbb (BoolId::sideChainUnwanted);
    if (refreshesRouteLinks && core.getbb (BoolId::channelFunctionsChanged))
        core.setbv (CommandId::refreshRouteLinks);
}
} // namespace vorlan
