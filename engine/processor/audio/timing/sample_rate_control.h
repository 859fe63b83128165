// The ways in which a processor learns of a new sample rate.
#pragma once

#include "engine/processor/audio/audio_gate.h"
#include "engine/processor/audio/timing/program_rate.h"
#include "engine/processor/processor_status.h"

namespace vorlan
{
class ProgramChain;
struct AdoptedProgram;

// The calls that set a rate take their locks themselves, and only when the rate does change. They
// ignore a rate outside 1 to 1,000,000 Hz.
class SampleRateControl
{
public:
    SampleRateControl (const ProcessorSettings&, ProcessorStatus&, AudioGate&, ProgramChain&,
                       const AdoptedProgram&, ProgramRate&);

    // For a caller that reports the host's rate again and again. While booting or in standby it is only kept
    // as requested. True when the caller is to load the program's variant for it now
    // (DYNAMICRATECONVERSIONTYPE 1).
    bool updateSampleRate (std::int32_t rate);

    // For the boot: takes over the rate that was requested meanwhile.
    void applyRequestedRate();

    // In any state. True when the rate has changed.
    bool forceRate (std::int32_t rate);
    bool forceProgramsRate();

    // Does forceRate. With DYNAMICRATECONVERSIONTYPE 2 to 4 it also requests the program's variant for the
    // rate, even if the rate hasn't changed.
    void setHostRate (std::int32_t rate);

    // Changes only the processor's rate. Programs are still loaded at the rate that was set before.
    void setRateWord (std::int32_t rate);

    // Sets rateConversionRequest: whether the program should be loaded again for the present rate. No lock.
    void checkRateConversion();

    // True once for such a request, when DYNAMICRATECONVERSIONTYPE leaves the reload to the caller.
    bool takeConversionRequest();

    // DYNAMICRATECONVERSION, with a type that exists.
    bool convertsDynamically() const;

private:
    bool reloadsOnRequest() const;
    bool hasVariantFor (std::int32_t rate) const;
    void takeRate (std::int32_t rate);

    const ProcessorSettings& settings;
    ProcessorStatus& status;
    AudioGate& gate;
    ProgramChain& program;
    const AdoptedProgram& adopted;
    ProgramRate& programRate;
};
} // namespace vorlan
