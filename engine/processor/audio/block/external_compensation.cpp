// Prepares a program's EXTERNAL stages, and makes up for their latency.
#include "engine/processor/audio/block/external_compensation.h"

#include "engine/program/program_chain.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/stages/clipping/external_modulator.h"

namespace vorlan
{
ExternalCompensation::ExternalCompensation (const CoreRef<CorePool>& pool,
                                            const ProcessorSettings& processorSettings,
                                            const BlockSizes& blockSizes, AudioGate& audioGate,
                                            ProgramChain& chain,
                                            const std::atomic<std::int32_t>& processorRate)
    : settings (processorSettings), sizes (blockSizes), gate (audioGate), program (chain),
      sampleRate (processorRate), lines (pool)
{
    lines.setLength (sizes.externalAllowance);
}

void ExternalCompensation::updateExternalDelay()
{
    if (! needsPreparing())
        return;

    const AudioGate::DryPause pause (gate);
    prepareStages();
}

bool ExternalCompensation::needsPreparing() const
{
    const AudioGate::ProgramHold hold (gate);
    return gate.programAdopted && preparedRate != sampleRate
           && std::ranges::any_of (program.components().externals,
                                   [] (auto& stage) { return stage->isLoaded(); });
}

bool ExternalCompensation::prepareStages()
{
    preparedRate = sampleRate;

    bool allBuilt = true;
    for (const auto& stage : program.components().externals)
        try
        {
            if (stage->isLoaded() && ! stage->isPreparedFor (preparedRate))
                stage->prepare (preparedRate);
        }
        catch (const CoreAnsx& error)
        {
            engineLogError ({ "The stage ", stage->functionName(), " could not be built: ", error.message() },
                            1);
            allBuilt = false;
        }

    compensate();
    return allBuilt;
}

void ExternalCompensation::compensate()
{
    std::int32_t sum = 0;
    for (const auto& stage : program.components().externals)
        sum += stage->latency();

    if (const auto missing = std::max (sizes.externalAllowance - sum, 0); missing != lines.length())
        lines.setLength (missing);
    excess = std::max (sum - sizes.externalAllowance, 0);
}

std::int32_t ExternalCompensation::reportedLatency() const
{
    if (settings.trueDummy)
        return 0;
    return saturatedInteger (double (excess) + settings.extDelayCompensation + settings.addDelayCompensation
                             + sizes.delayCompensation);
}

void ExternalCompensation::process (OutputPair samples, int count)
{
    for (const int side : { 0, 1 })
        lines.process (side, { samples[std::size_t (side)], std::size_t (count) });
}
} // namespace vorlan
