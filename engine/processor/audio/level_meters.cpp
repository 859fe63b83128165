// A processor's six level meters.
#include "engine/processor/audio/level_meters.h"

#include "engine/program/program_chain.h"
#include "engine/runtime/numbers/integers.h"
#include "engine/stages/followers/evf_modulator.h"
#include "engine/stages/modulators/host_parameter.h"

namespace vorlan
{
namespace
{
// In the order of the meters.
constexpr Signal kSignals[] = { Signal::inLeft,   Signal::inRight, Signal::outLeft,
                                Signal::outRight, Signal::inMid,   Signal::outMid };

struct Ballistics
{
    int detectorType;
    std::int32_t attackMicroseconds = 300'000, releaseMicroseconds = 300'000;
    int order = 1;
    double overshoot = 0;
};

// Any other type has the defaults.
constexpr Ballistics kBallistics[] = { { 2, 60'000, 30'000 },
                                       { 8, 2'000'000, 0 },
                                       { 33, 300'000, 300'000, 2, 0.1 } };
constexpr int kMidDetectorType = 4;

EvfSettings meterSettings (int detectorType, std::int32_t sampleRate)
{
    const auto* row = std::ranges::find (kBallistics, detectorType, &Ballistics::detectorType);
    const auto ballistics = row != std::end (kBallistics) ? *row : Ballistics { detectorType };

    EvfSettings settings;
    settings.detectorType = detectorType;
    settings.minAttack = settings.maxAttack =
        microsecondsToSamples (sampleRate, ballistics.attackMicroseconds);
    settings.minRelease = settings.maxRelease =
        microsecondsToSamples (sampleRate, ballistics.releaseMicroseconds);
    settings.outputBalance = -1;
    settings.order = ballistics.order;
    settings.overshoot = ballistics.overshoot;
    return settings;
}

void feedSide (EvfModulator& meter, const double* samples, int count)
{
    for (int i = 0; i < count; ++i)
        meter.pushSample (samples[i]);
}

void feedMid (EvfModulator& meter, InputPair samples, int count)
{
    for (int i = 0; i < count; ++i)
        meter.pushSample (0.5 * samples[0][i] + 0.5 * samples[1][i]);
}
} // namespace

LevelMeters::LevelMeters (const CoreRef<CorePool>& pool, ProcessorSettings& processorSettings,
                          ProcessorStatus& processorStatus, AudioGate& audioGate, ProgramChain& chain)
    : settings (processorSettings), status (processorStatus), gate (audioGate), program (chain)
{
    for (auto& meter : meters)
        meter = std::make_unique<EvfModulator> (pool);
    for (auto& level : meterLevels)
        level = kSilenceDb;
}

LevelMeters::~LevelMeters() = default;

void LevelMeters::applyMeterType (std::int16_t type, bool force)
{
    if (! force && type == settings.meterType)
        return;

    const AudioGate::Pause pause (gate);
    settings.meterType = type;
    feedsAll = type >= 0;

    const std::int32_t sampleRate = status.sampleRate;
    for (std::size_t i = 0; i < meters.size(); ++i)
        meters[i]->configure (meterSettings (i < kShown ? type : kMidDetectorType, sampleRate), sampleRate);
}

bool LevelMeters::pollMeters()
{
    const auto hasPlayed = status.processedSincePoll.exchange (false);
    if (status.booting)
        return hasPlayed;

    constexpr double microsecondsPerDay = 86'400e6;
    if (status.timedFlag && nowInDays() - status.timedAt > settings.refreshOverflow / microsecondsPerDay)
        status.timedFlag = false;
    timedFlagShown = status.timedFlag.load();

    for (std::size_t i = 0; i < parameterDirections.size(); ++i)
        parameterDirections[i] = std::int16_t (program.components().hostParameters[i]->reportDirection());

    if (hasPlayed)
        for (std::size_t i = 0; i < meterLevels.size(); ++i)
            meterLevels[i] = gainToDb (published[i]);
    return hasPlayed;
}

void LevelMeters::feedWet (InputPair samples, int count)
{
    feedMid (*meters[wetMid], samples, count);
}

void LevelMeters::feed (InputPair input, InputPair output, int count)
{
    if (! feedsAll)
        return;

    feedSide (*meters[inputLeft], input[0], count);
    feedSide (*meters[inputRight], input[1], count);
    feedSide (*meters[outputLeft], output[0], count);
    feedSide (*meters[outputRight], output[1], count);
    feedMid (*meters[inputMid], input, count);
}

void LevelMeters::tick()
{
    for (std::size_t i = 0; i < meters.size(); ++i)
    {
        meters[i]->tick();
        program.signals().publish (kSignals[i], unitToBipolar (meters[i]->output()));
        if (i < published.size())
            published[i].store (meters[i]->output(), std::memory_order_relaxed);
    }
}
} // namespace vorlan
