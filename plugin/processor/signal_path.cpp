// One block's road: input gain, preamp, crossovers, bands, their sum, output gain and monitoring.
#include "plugin/processor/signal_path.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace orvanthelium
{
namespace
{
template <typename Sample>
void fadeFromSilence (const Fade& fade, StereoBlock<Sample> block)
{
    if (fade.isOff())
    {
        clear (block);
    }
    else if (! fade.isOn())
    {
        for (std::size_t i = 0; i < block.size(); ++i)
        {
            const auto weight = Sample (fade.weightAt (i));
            block.left[i] *= weight;
            block.right[i] *= weight;
        }
    }
}

// Both channels fade over to one and the same part of the signal.
template <typename Sample, typename PartOf>
void fadeToPart (const Fade& fade, StereoBlock<Sample> block, PartOf partOf)
{
    if (fade.isOff())
        return;

    for (std::size_t i = 0; i < block.size(); ++i)
    {
        const auto weight = Sample (fade.weightAt (i));
        const auto part = weight * partOf (block.left[i], block.right[i]);
        block.left[i] = (1 - weight) * block.left[i] + part;
        block.right[i] = (1 - weight) * block.right[i] + part;
    }
}
} // namespace

SignalPath::SignalPath (ParameterState& state, std::span<BandProcessor, kMaximumBands> bands,
                        MeterValues& meterValues, vorlan::VorlanAPIstatic& bridge)
    : parameters (state), bandProcessors (bands), meters (meterValues), preamp (bridge)
{
}

void SignalPath::prepare (double newSampleRate, int maximumBlockSize)
{
    for (auto& band : bandProcessors)
        band.prepare (newSampleRate, maximumBlockSize);
    splitter.prepare (newSampleRate, maximumBlockSize);
    preamp.prepare (newSampleRate, maximumBlockSize);
    meters.prepare (newSampleRate, maximumBlockSize);

    forBoth (gains,
             [&] (auto& pair)
             {
                 pair.input.prepare (newSampleRate);
                 pair.output.prepare (newSampleRate);
             });
    forBoth (unheardCopies, [&] (auto& copy) { copy.prepare (maximumBlockSize); });
    for (auto& fade : bandFades)
        fade.prepare (switchFadeLength (newSampleRate));
    midSoloFade.prepare (switchFadeLength (newSampleRate));
    sideSoloFade.prepare (switchFadeLength (newSampleRate));

    sampleRate = newSampleRate;
    sliceLength = std::size_t (maximumBlockSize);
    resetRequested = false;
    awaitsFirstHeardBlock = true;
}

void SignalPath::settle()
{
    takeSettings (true);
    preamp.finishFades (settings.preamp);
}

void SignalPath::beginBlock (int numSamples, bool offline)
{
    meters.beginBlock (numSamples);
    preamp.beginBlock (offline);
}

void SignalPath::takeSettings (bool heard)
{
    using enum ParameterIndex;

    settings.heard = heard;
    settings.metered = heard && meters.isWatched();
    settings.powerOn = parameters.isOn (powerOn);
    settings.truePhase = parameters.isOn (truePhase);
    settings.preamp = parameters.preampSettings();
    settings.split = parameters.splitSettings();
    settings.monitoring = { parameters.isOn (midSolo), parameters.isOn (sideSolo) };
    takeSolosAndMutes();

    for (std::size_t band = 0; band < kMaximumBands; ++band)
        bandFades[band].moveTo (settings.audible[band]);
    midSoloFade.moveTo (settings.monitoring.midSolo);
    sideSoloFade.moveTo (settings.monitoring.sideSolo);

    for (std::size_t band = 0; band < bandProcessors.size(); ++band)
    {
        auto bandSettings = parameters.bandSettings (band);
        bandSettings.metered = settings.metered;
        bandProcessors[band].updateParameters (bandSettings);
    }

    forBoth (gains,
             [this] (auto& pair)
             {
                 pair.input.setDecibels (settings.powerOn ? parameters.valueOf (gainIn) : 0);
                 pair.output.setDecibels (settings.powerOn ? parameters.valueOf (gainOut) : 0);
             });
}

// Solos win over mutes. Only those of bands in use count. A single band ignores its solo, but not its mute.
void SignalPath::takeSolosAndMutes()
{
    const auto bandCount = std::size_t (settings.split.bandCount);
    std::array<bool, kMaximumBands> soloed {}, unmuted {};
    for (std::size_t band = 0; band < kMaximumBands; ++band)
    {
        soloed[band] = bandCount > 1 && band < bandCount && parameters.isOn (family::solo[band]);
        unmuted[band] = ! parameters.isOn (family::mute[band]);
    }
    settings.soloed = std::ranges::count (soloed, true) > 0;
    settings.audible = settings.soloed ? soloed : unmuted;
}

int SignalPath::delayOfBands() const
{
    return settings.truePhase ? 0 : bandLatency (sampleRate);
}

int SignalPath::latency() const
{
    return preamp.latency (settings.preamp) + delayOfBands()
           + splitLatency (settings.split.bandCount, settings.split.linearPhase);
}

// Echoes may last for 83 ms: 5 of look-ahead, 40 of spread, 8 more when automation has left its modes 1 and 3
// both on, 27 of depth, and 3 in the preamp's filters. Linear-phase filters ring for as long after their
// latency as before it. Linkwitz-Riley crossovers fade out without an end, and don't count.
double SignalPath::tailSeconds() const
{
    const auto split = parameters.splitSettings();
    const auto ringing = 2 * splitLatency (split.bandCount, split.linearPhase);
    return 0.083 + (isPrepared() ? ringing / sampleRate : 0);
}

void SignalPath::startIfDue()
{
    if (resetRequested.exchange (false))
    {
        preamp.clear();
        splitter.clear();
        for (auto& band : bandProcessors)
            band.clear();
        awaitsFirstHeardBlock = true;
    }

    if (! awaitsFirstHeardBlock)
        return;

    awaitsFirstHeardBlock = ! settings.heard;
    finishFades();
}

void SignalPath::finishFades()
{
    preamp.finishPowerFade (settings.preamp);
    splitter.finishFades();
    for (auto& band : bandProcessors)
        band.finishFades();
    for (auto& fade : bandFades)
        fade.finish();
    midSoloFade.finish();
    sideSoloFade.finish();
    forBoth (gains,
             [] (auto& pair)
             {
                 pair.input.finishRamp();
                 pair.output.finishRamp();
             });
}

template <typename Sample>
void SignalPath::process (StereoBlock<Sample> block, int numOutputChannels)
{
    if (block.size() > 0)
        startIfDue();

    for (std::size_t start = 0; start < block.size(); start += sliceLength)
    {
        const auto length = std::min (sliceLength, block.size() - start);
        StereoBlock<Sample> slice { block.left.subspan (start, length), block.right.subspan (start, length) };
        if (! settings.heard)
            slice = std::get<StereoBuffer<Sample>> (unheardCopies).copyOf (slice);
        processSlice (slice, numOutputChannels);
    }
}

template <typename Sample>
void SignalPath::processUnheard (StereoBlock<Sample> block, bool offline)
{
    preamp.beginBlock (offline);
    takeSettings (false);
    process (block, 2);
}

template <typename Sample>
void SignalPath::processSlice (StereoBlock<Sample> block, int numOutputChannels)
{
    auto& [inputGain, outputGain] = std::get<Gains<Sample>> (gains);

    inputGain.process (block);
    preamp.process (block, settings.preamp);
    processBands (block);

    // The levels rest during a solo and with the power off, since they are there to match the whole sound.
    if (settings.metered && settings.powerOn && ! settings.soloed)
        meters.measureLevels (block);

    outputGain.process (block);
    if (settings.metered)
        meters.measureOutputCorrelation (block, numOutputChannels);
    applyMonitoring (block);
    if (settings.metered)
        meters.pushAnalyserFeeds (block, settings.monitoring);
}

template <typename Sample>
void SignalPath::processBands (StereoBlock<Sample> block)
{
    const auto bandCount = std::size_t (settings.split.bandCount);

    // A band that has stood still would bring back what it last heard.
    for (auto band = std::exchange (runningBands, bandCount); band < bandCount; ++band)
    {
        bandProcessors[band].clear();
        bandFades[band].finish();
    }

    const auto allBands = splitter.splitIntoBands (block, settings.split);
    const auto bands = std::span (allBands).first (bandCount);
    if (settings.metered)
        meters.keepSplit (bands, delayOfBands());

    for (std::size_t band = 0; band < bandCount; ++band)
        bandProcessors[band].process (bands[band]);

    for (std::size_t band = 0; band < bandCount; ++band)
        fadeFromSilence (bandFades[band], bands[band]);
    for (auto& fade : bandFades)
        fade.advance (block.size());

    if (bandCount == 1) // that band is the block itself
        return;

    clear (block);
    for (const auto& band : bands)
        combine (block, band, std::plus());
}

// The side solo works on the mid solo's result, so both together leave silence.
template <typename Sample>
void SignalPath::applyMonitoring (StereoBlock<Sample> block)
{
    fadeToPart (midSoloFade, block, midOf<Sample>);
    fadeToPart (sideSoloFade, block, sideOf<Sample>);
    midSoloFade.advance (block.size());
    sideSoloFade.advance (block.size());
}

template void SignalPath::process (StereoBlock<float>, int);
template void SignalPath::process (StereoBlock<double>, int);
template void SignalPath::processUnheard (StereoBlock<float>, bool);
template void SignalPath::processUnheard (StereoBlock<double>, bool);
} // namespace orvanthelium
