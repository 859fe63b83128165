// EVF: follows the level of the audio.
#include "engine/stages/followers/evf_modulator.h"

#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
namespace
{
constexpr double kHighestRate = 1e9;

std::optional<Signal> signalIf (bool isOn, std::string_view name)
{
    return isOn ? std::optional (findSignal (name)) : std::nullopt;
}

// Nothing clamps a Control, and a time below one sample makes the envelope run away.
double atLeastOneSample (double time)
{
    return time > 1 ? time : 1;
}

double coefficientFrom (double signal)
{
    return std::clamp (bipolarToUnipolar (signal) + 0.5, 0.0, 1.0);
}
} // namespace

EvfModulator::Links::Links (const SignalTableRef& signalTable, int number)
    : signals (signalTable), attackControl (signalTable, 1, 1), releaseControl (signalTable, 1, 1),
      publisher (signalTable, number)
{
}

EvfModulator::TimeRange::TimeRange (int minimum, int maximum, double factor)
    : low (minimum > 0 ? minimum * factor : 1), high (std::max (maximum * factor, low))
{
}

EvfModulator::EvfModulator (CoreRef<CorePool> memoryPool)
    : pool (std::move (memoryPool)), type (&followerType (EvfSettings::kOffType))
{
}

EvfModulator::EvfModulator (CoreRef<CorePool> memoryPool, const SignalTableRef& signals, int number)
    : EvfModulator (std::move (memoryPool))
{
    links.emplace (signals, number);
}

void EvfModulator::configure (EvfSettings newSettings, double rate)
{
    kept = std::move (newSettings);
    sampleRate = std::clamp (finiteOrZero (rate), 1.0, kHighestRate);
    setUp();
    tick();
}

void EvfModulator::clear()
{
    kept = {};
    setUp();
}

void EvfModulator::setUp()
{
    active = false;
    level = lastInputLevel = 0;
    lastAttackTime.forget();
    lastReleaseTime.forget();

    type = &followerType (kept.detectorType);
    sideChain = kept.sideChain;
    routingDirect = kept.routingDirect;
    attack = { kept.minAttack, kept.maxAttack, type->timeFactor };
    release = { kept.minRelease, kept.maxRelease, type->timeFactor };

    const auto gain = dbToGain (-finiteOrZero (kept.adjust));
    adjustGain = std::isfinite (gain) ? gain : 1;

    if (links)
        link();

    envelope = { *type, kept, pool, release.high, adjustGain };
    detector = type->makeDetector != nullptr ? type->makeDetector (float (sampleRate)) : nullptr;
    input.configure (kept, pool, detector ? std::optional (detector->blockSpec()) : std::nullopt);
    active = kept.detectorType != EvfSettings::kOffType;
}

void EvfModulator::link()
{
    links->attackControl.assign (kept.attackSource, attack.low, attack.high);
    links->releaseControl.assign (kept.releaseSource, release.low, release.high);
    links->attackCoef = signalIf (EvfSettings::isOn (kept.attackCoefSource), kept.attackCoefSource);
    links->releaseCoef = signalIf (EvfSettings::isOn (kept.releaseCoefSource), kept.releaseCoefSource);
    links->filterScale = signalIf (kept.filterOn(), kept.filterSource);
    links->publisher.configure (kept, sampleRate);

    followedSignal = signalIf (kept.sourceOn(), kept.source);
    filter = SideChainFilter (kept.filterType == EvfSettings::kTiltFilter);
}

void EvfModulator::tick (bool fullOutput)
{
    if (active)
    {
        tuneFilter();
        processBlock();
        if (links)
            links->publisher.publishInputLevel (lastInputLevel);

        followTimes();
        const auto reading = finiteOrZero (readLevel (fullOutput) * type->outputGain);
        level = flushSubnormal ((links ? std::min (reading, 1.0) : reading) * adjustGain);
    }

    if (links)
        links->publisher.publish (level, envelope);
}

void EvfModulator::tuneFilter()
{
    if (! isFiltered())
        return;

    const auto scale = bipolarToUnipolar (links->signals->value (*links->filterScale));
    filter.setHighPass (scale * kept.filterFrequency / sampleRate, kept.filterOrder);
}

void EvfModulator::processBlock()
{
    if (detector)
    {
        if (const auto last = input.passFloatsTo (*detector))
            lastInputLevel = std::abs (*last);
        return;
    }

    const auto samples = input.takeDoubles();
    if (samples.empty())
        return;

    if (isFiltered() && ! filterBypass)
        filter.process (samples);
    envelope.process (samples);
    lastInputLevel = std::abs (samples.back());
}

void EvfModulator::followTimes()
{
    const auto attackTime = atLeastOneSample (links ? links->attackControl.value() : attack.low);
    const auto releaseTime = atLeastOneSample (links ? links->releaseControl.value() : release.low);

    // With both coefficients from signals, the times don't even set the windows.
    if (! links || ! links->attackCoef || ! links->releaseCoef)
    {
        if (lastAttackTime.changed (attackTime))
            envelope.setAttackTime (attackTime);
        if (lastReleaseTime.changed (releaseTime))
            envelope.setReleaseTime (releaseTime);
    }

    if (links && links->attackCoef)
        envelope.setAttackCoef (coefficientFrom (links->signals->value (*links->attackCoef)));
    if (links && links->releaseCoef)
        envelope.setReleaseCoef (coefficientFrom (links->signals->value (*links->releaseCoef)));
}

double EvfModulator::readLevel (bool fullOutput)
{
    const auto value = envelope.envelope();
    if (fullOutput || ! routingDirect)
    {
        if (detector)
            return detector->level();
        if (type->root)
            return value > 0 ? std::sqrt (value) : 0;
    }
    return links ? links->publisher.replacement (envelope.state().attacking).value_or (value) : value;
}
} // namespace vorlan
