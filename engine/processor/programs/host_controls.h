// What a host moves in the playing program: its parameters, directly or through MIDI controllers.
#pragma once

#include "engine/processor/audio/audio_gate.h"
#include "engine/processor/processor_status.h"
#include "engine/stages/modulators/midi_controller_map.h"

namespace vorlan
{
class ProgramChain;

// Any thread may call it, also the audio thread and during a load, unless a call says otherwise.
class HostControls
{
public:
    HostControls (ProcessorStatus&, ProgramChain&, MidiControllerMap&);

    // From 0 to 1. Nothing happens while booting, or when there is no such parameter.
    void setHostParameter (int parameter, double value, bool firstSlot);

    // The message's four bytes are source, status, controller and value, lowest first.
    void receiveMidi (std::int32_t delaySamples, std::int32_t message);

    // For the block step: applies the messages that fall due within that many samples, or with -1 all.
    void advanceMidi (std::int32_t samples);

    // Gives the first eight parameters the PRMs that bear their numbers. Under programLock.
    void bindHostParameters();

private:
    void applyHostParameters (const MidiControllerMap::Outputs&);

    ProcessorStatus& status;
    ProgramChain& program;
    MidiControllerMap& midiMap;
};
} // namespace vorlan
