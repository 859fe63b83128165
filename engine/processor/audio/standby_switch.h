// Takes a processor out of play and back in. In standby it passes the dry signal.
#pragma once

#include "engine/processor/audio/audio_gate.h"

namespace vorlan
{
class BlockDispatch;
class ProgramChain;

class StandbySwitch
{
public:
    StandbySwitch (AudioGate&, BlockDispatch&, ProgramChain&);

    // Entering returns when the output has faded to dry. Leaving returns at once, and does nothing while the
    // program has SOFTWAREBYPASS. All functions here take their own locks.
    void switchStandby (bool enter);

    // Sets the program's SOFTWAREBYPASS, and switches with it.
    void setSoftwareBypass (bool on);

private:
    void enterStandby();
    void leaveStandby();

    AudioGate& gate;
    BlockDispatch& dispatch;
    ProgramChain& program;
};
} // namespace vorlan
