// What one frequency band goes through: spread, gain, width, depth and the phase limiter.
#include "plugin/processor/dsp/bands/band_processor.h"

namespace orvanthelium
{
namespace
{
int depthDelay (double sampleRate)
{
    return int (sampleRate / 1000 * 27);
}

float widthFactor (float widthPercent, bool multiply)
{
    const auto width = widthPercent / 100;
    return multiply && width > 1 ? (width - 1) * 3 + 1 : width;
}

// The side is metered as one channel of a pair whose other is silent: it reads 6 dB below its RMS.
template <typename Sample>
float sideLevelDb (std::span<Sample> side)
{
    return juce::Decibels::gainToDecibels (meanChannelRms (side, {}));
}
} // namespace

void BandProcessor::prepare (double newSampleRate, int maximumBlockSize)
{
    sampleRate = newSampleRate;
    limiter.prepare (sampleRate, maximumBlockSize);

    forBoth (paths,
             [&] (auto& path)
             {
                 path.gain.prepare (sampleRate);
                 path.scratch.prepare (maximumBlockSize);
                 path.wet.prepare (maximumBlockSize);
                 path.unlimitedSide.resize (std::size_t (maximumBlockSize));
             });

    for (auto* fade : { &effect, &limiting })
        fade->prepare (switchFadeLength (sampleRate));
    spread.prepare (sampleRate, maximumBlockSize);
    width.prepare (sampleRate);
    depth.prepare (sampleRate);
    midDelay.prepare (bandLatency (sampleRate));
    sideDelay.prepare (bandLatency (sampleRate));
    depthDelayL.prepare (depthDelay (sampleRate));
    depthDelayR.prepare (depthDelay (sampleRate));
    dryDelayL.prepare (bandLatency (sampleRate));
    dryDelayR.prepare (bandLatency (sampleRate));
    correlationMeter.prepare (sampleRate);
}

void BandProcessor::clear()
{
    limiter.clear();
    spread.clear();
    for (auto* delay : { &midDelay, &sideDelay, &depthDelayL, &depthDelayR, &dryDelayL, &dryDelayR })
        delay->clear();
    correlationMeter.restart();
    finishFades();
}

void BandProcessor::updateParameters (const BandSettings& newSettings)
{
    if (newSettings.metered && ! settings.metered)
        correlationMeter.restart();
    settings = newSettings;

    // Mode C wins over mode S. With neither, the limiter has its default strength.
    limiter.setStrength (settings.modeS || settings.modeC
                             ? strengthFor (settings.correlationTarget, ! settings.modeC)
                             : LimiterStrength {});

    effect.moveTo (! isDry());
    limiting.moveTo (settings.limit);
    spread.update ({ settings.spreadMilliseconds, settings.dryWetSpreadPercent, settings.mode1,
                     settings.mode2, settings.mode3 });
    forBoth (paths, [this] (auto& path) { path.gain.setDecibels (settings.gainOn ? settings.gainDb : 0); });
    width.moveTo (widthFactor (settings.widthPercent, settings.multiply));
    depth.moveTo (settings.depthPercent / 100 * 0.5f);
}

void BandProcessor::finishFades()
{
    effect.finish();
    limiting.finish();
    spread.finishFades();
    forBoth (paths, [] (auto& path) { path.gain.finishRamp(); });
    width.finishRamp();
    depth.finishRamp();
}

template <typename Sample>
void BandProcessor::process (StereoBlock<Sample> band)
{
    auto& path = std::get<Path<Sample>> (paths);
    const auto wet = effect.isOn() ? band : path.wet.copyOf (band);
    applyDryDelays (band);

    spread.process (wet);
    path.gain.process (wet);
    applyWidth (wet);
    applyDepth (wet);
    applyLimiterStage (wet);

    if (! effect.isOn() && ! effect.isOff())
    {
        effect.mix (band.left, wet.left, band.left);
        effect.mix (band.right, wet.right, band.right);
    }
    effect.advance (band.size());

    if (settings.metered)
        correlationMeter.measure (band);
}

// The dry signal waits as long as the mid does.
template <typename Sample>
void BandProcessor::applyDryDelays (StereoBlock<Sample> band)
{
    if (effect.isOn() || settings.truePhase)
    {
        dryDelayL.feed (band.left);
        dryDelayR.feed (band.right);
    }
    else
    {
        dryDelayL.process (band.left, bandLatency (sampleRate));
        dryDelayR.process (band.right, bandLatency (sampleRate));
    }
}

template <typename Sample>
void BandProcessor::applyWidth (StereoBlock<Sample> band)
{
    width.forEach<Sample> (band.size(),
                           [&] (std::size_t i, Sample factor)
                           {
                               const auto mid = midOf (band.left[i], band.right[i]);
                               const auto side = factor * sideOf (band.left[i], band.right[i]);
                               band.left[i] = mid + side;
                               band.right[i] = mid - side;
                           });
    width.advance (band.size());
}

template <typename Sample>
void BandProcessor::applyDepth (StereoBlock<Sample> band)
{
    if (depth.staysAt (0))
    {
        depthDelayL.feed (band.left);
        depthDelayR.feed (band.right);
        return;
    }

    const auto late = std::get<Path<Sample>> (paths).scratch.first (band.size());
    depthDelayL.process (band.left, late.left, depthDelay (sampleRate));
    depthDelayR.process (band.right, late.right, depthDelay (sampleRate));

    addToSide (band, depth,
               [&] (std::size_t i)
               {
                   const auto cross = sideOf (band.left[i], late.right[i]);
                   return sideOf (late.left[i] + cross, band.right[i] - cross);
               });
    depth.advance (band.size());
}

template <typename Sample>
void BandProcessor::applyLimiterStage (StereoBlock<Sample> band)
{
    const auto [mid, side] = std::get<Path<Sample>> (paths).scratch.first (band.size());
    splitIntoMidAndSide (band, mid, side);
    sideDelay.process (side, bandLatency (sampleRate));
    if (settings.truePhase)
        midDelay.feed (mid);
    else
        midDelay.process (mid, bandLatency (sampleRate));

    const bool metered = settings.metered && ! isDry();
    const auto levelInDb = metered ? sideLevelDb (side) : sideLevelInDb.load();
    limitSide (band, side);
    if (settings.metered)
    {
        // A band that is left as it is shows no reduction.
        const bool reduces = metered && settings.limit && settings.correlationTarget > 0;
        const auto levelOutDb = reduces ? sideLevelDb (side) : levelInDb;
        sideLevelInDb = levelInDb;
        sideLevelOutDb = levelOutDb;
    }

    joinMidAndSide (mid, side, band);
}

template <typename Sample>
void BandProcessor::limitSide (StereoBlock<Sample> band, std::span<Sample> side)
{
    if (limiting.isOff())
        return limiter.rest();
    if (limiting.isOn())
        return limiter.process (band, side);

    const auto unlimited = std::span (std::get<Path<Sample>> (paths).unlimitedSide).first (side.size());
    std::ranges::copy (side, unlimited.begin());
    limiter.process (band, side);
    limiting.mix (unlimited, side, side);
    limiting.advance (side.size());
}

template void BandProcessor::process (StereoBlock<float>);
template void BandProcessor::process (StereoBlock<double>);
} // namespace orvanthelium
