// Takes a processor out of play and back in.
#include "engine/processor/audio/standby_switch.h"

#include "engine/processor/audio/block/block_dispatch.h"
#include "engine/program/program_chain.h"
#include "engine/runtime/log/engine_log.h"

namespace vorlan
{
StandbySwitch::StandbySwitch (AudioGate& audioGate, BlockDispatch& blockDispatch, ProgramChain& chain)
    : gate (audioGate), dispatch (blockDispatch), program (chain)
{
}

void StandbySwitch::switchStandby (bool enter)
{
    if (! enter && gate.softwareBypass)
        return;

    engineLog ({ "smpby starts: ", enter ? "true" : "false" }, 0, 2);
    if (enter)
        enterStandby();
    else
        leaveStandby();
    engineLog ("smpby ends", 0, 2);
}

void StandbySwitch::enterStandby()
{
    {
        const AudioGate::ProgramHold hold (gate);
        gate.setStandbyFlag (true);
        gate.setStandbyReported (true);
    }
    gate.waitUntilDry();
}

void StandbySwitch::leaveStandby()
{
    if (gate.isStandby())
    {
        const AudioGate::DryPause pause (gate);
        dispatch.resetBuffers();
        gate.setStandbyFlag (false);
    }
    gate.setStandbyReported (false);
}

void StandbySwitch::setSoftwareBypass (bool on)
{
    {
        const AudioGate::ProgramHold hold (gate);
        gate.softwareBypass = program.header.softwareBypass = on;
    }
    switchStandby (on);
}
} // namespace vorlan
