// The ways in which a processor learns of a new sample rate.
#include "engine/processor/audio/timing/sample_rate_control.h"

#include "engine/convolution/audio_files/rate_conversion.h"
#include "engine/processor/programs/adopted_program.h"
#include "engine/program/program_chain.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
// DYNAMICRATECONVERSIONTYPE: who loads a program again for a new rate.
constexpr int kReloadAtOnce = 1, kFirstReloadOnRequest = 2, kLastReloadOnRequest = 4;
} // namespace

SampleRateControl::SampleRateControl (const ProcessorSettings& processorSettings,
                                      ProcessorStatus& processorStatus, AudioGate& audioGate,
                                      ProgramChain& chain, const AdoptedProgram& adoptedProgram,
                                      ProgramRate& tickRate)
    : settings (processorSettings), status (processorStatus), gate (audioGate), program (chain),
      adopted (adoptedProgram), programRate (tickRate)
{
}

bool SampleRateControl::updateSampleRate (std::int32_t rate)
{
    programRate.logNotedInterval();
    if (! isUsableSampleRate (rate))
        return false;

    status.requestedRate = rate;
    if (status.booting || gate.isStandby())
        return false;

    if (rate != status.sampleRate)
    {
        const AudioGate::DryPause pause (gate);
        takeRate (rate);
        program.setProgramRate (rate);
        engineLog ({ "updgu *rate:", intToText (rate) }, 0, 3);
        program.tickModulators (false, 0, 0, settings.bpmDefault, false, false);
    }
    status.refreshPending = true;
    return settings.dynamicRateConversionType == kReloadAtOnce && hasVariantFor (rate);
}

void SampleRateControl::applyRequestedRate()
{
    const std::int32_t rate = status.requestedRate;
    if (rate == status.sampleRate)
        return;

    const AudioGate::DryPause pause (gate);
    programRate.selectProgramRate (programRate.programRateRequest, rate);
    status.sampleRate = rate;
    program.setProgramRate (rate);
    engineLog ({ "boots *rate:", intToText (rate) }, 0, 3);
}

bool SampleRateControl::forceRate (std::int32_t rate)
{
    if (! isUsableSampleRate (rate))
        return false;

    status.requestedRate = rate;
    if (rate == status.sampleRate)
        return false;

    const AudioGate::DryPause pause (gate);
    takeRate (rate);
    program.setProgramRate (rate);
    return true;
}

bool SampleRateControl::forceProgramsRate()
{
    const auto rate = [this]
    {
        const AudioGate::ProgramHold hold (gate);
        return program.programRate();
    }();
    return forceRate (rate);
}

void SampleRateControl::setHostRate (std::int32_t rate)
{
    forceRate (rate);

    if (reloadsOnRequest() && hasVariantFor (rate))
        status.rateConversionRequest = true;
}

bool SampleRateControl::takeConversionRequest()
{
    return reloadsOnRequest() && status.rateConversionRequest.exchange (false);
}

bool SampleRateControl::convertsDynamically() const
{
    const std::int32_t type = settings.dynamicRateConversionType;
    return settings.dynamicRateConversion && type >= 0 && type <= kLastReloadOnRequest;
}

bool SampleRateControl::reloadsOnRequest() const
{
    const std::int32_t type = settings.dynamicRateConversionType;
    return type >= kFirstReloadOnRequest && type <= kLastReloadOnRequest;
}

void SampleRateControl::setRateWord (std::int32_t rate)
{
    if (! isUsableSampleRate (rate) || rate == status.sampleRate)
        return;

    const AudioGate::DryPause pause (gate);
    engineLog ({ "beanrate *rate: ", intToText (status.sampleRate) }, 0, 3);
    takeRate (rate);
}

void SampleRateControl::checkRateConversion()
{
    status.rateConversionRequest = ! adopted.rateConversionDisabled && hasVariantFor (status.sampleRate);
}

bool SampleRateControl::hasVariantFor (std::int32_t rate) const
{
    return settings.dynamicRateConversion && status.currentLocation != 0 && rate != adopted.programSampleRate
           && rate != status.loadRate && RateConversionTable::holds (intToText (rate));
}

// A selection that finds no memory throws, and the old rate then stays in force everywhere.
void SampleRateControl::takeRate (std::int32_t rate)
{
    if (gate.programAdopted)
        programRate.selectProgramRate (programRate.programRateRequest, rate);
    status.sampleRate = rate;
    checkRateConversion();
}
} // namespace vorlan
