// Listens to an instance's input, and suggests a program's parameter values for it.
#include "engine/instance/analysis/audio_analysis.h"

#include "engine/runtime/numbers/integers.h"
#include "engine/runtime/numbers/levels.h"

namespace vorlan
{
namespace
{
constexpr std::int32_t kHighestSampleRate = 1'000'000;
}

AudioAnalysis::AudioAnalysis (std::string_view containerPath, std::int32_t gateDb, std::int32_t observation,
                              CoreRef<CorePool> poolToUse)
    : pool (std::move (poolToUse)), gate (dbToGain (gateDb)), observationMicroseconds (observation),
      container (pool),
      setup (container.loadFile (containerPath) ? AnalysisSetup::readFrom (container) : std::nullopt)
{
}

void AudioAnalysis::setSampleRate (std::int32_t rate)
{
    if (! isEnabled() || rate > kHighestSampleRate)
        return;

    const auto frames = microsecondsToSamples (rate, setup->captureMicroseconds);
    if (frames <= 0)
        return;

    const CoreLock::Hold held (lock);
    if (listener == nullptr || listener->windowFrames() != frames)
    {
        const int windowsPerCycle = std::max (1, observationMicroseconds / setup->captureMicroseconds);
        listener = std::make_unique<LoudestWindow> (pool, frames, windowsPerCycle, gate);
    }
    sampleRate = rate;
}

void AudioAnalysis::selectProgram (std::string_view name)
{
    auto prepared = prepare (name);

    const CoreLock::Hold held (lock);
    const bool hasHeard = listener != nullptr && listener->snapshot() != nullptr;
    selection = hasHeard ? std::move (prepared) : Selection();
}

AudioAnalysis::Selection AudioAnalysis::prepare (std::string_view programName)
{
    const auto* program = isEnabled() ? setup->findProgram (programName) : nullptr;

    const auto item = program != nullptr ? container.openItem (program->modelItem) : kNoItem;
    const auto bytes = container.itemBytes (item);
    if (bytes.empty())
        return {};
    return { program, CoreRef<LinearModel>::make (bytes) };
}

CoreString AudioAnalysis::result()
{
    Selection selected;
    std::vector<double> left, right;
    std::int32_t rate = 0;
    {
        const CoreLock::Hold held (lock);
        const auto* snapshot = selection.program != nullptr ? listener->snapshot() : nullptr;
        if (snapshot == nullptr)
            return "";

        left.assign (snapshot->channel (0).begin(), snapshot->channel (0).end());
        right.assign (snapshot->channel (1).begin(), snapshot->channel (1).end());
        selected = selection;
        rate = sampleRate;
    }

    const auto features = computeFeatures (left, right, rate, setup->geometry);
    const auto outputs = selected.model->predict (features, setup->outputNames.size());
    return outputs ? setup->buildProgramDocument (*selected.program, *outputs) : "";
}
} // namespace vorlan
