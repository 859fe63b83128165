// What one frequency band goes through: spread, gain, width, depth and the phase limiter.
#include "plugin/processor/dsp/bands/band_processor.h"

#include "plugin/processor/dsp/meters.h"

namespace orvanthelium
{
namespace
{
constexpr float widestSpreadMilliseconds = 40;

// In samples. In another precision some of these products would be truncated to another whole number.
struct SpreadDelays
{
    SpreadDelays (float spreadMilliseconds, double sampleRate)
        : full (int (sampleRate / 1000 * spreadMilliseconds)),
          longer (int (spreadMilliseconds * 7.619f / widestSpreadMilliseconds * sampleRate / 1000)),
          shorter (int (spreadMilliseconds * 1.95f / widestSpreadMilliseconds * sampleRate / 1000))
    {
    }

    int full, longer, shorter;
};

int depthDelay (double sampleRate)
{
    return int (sampleRate / 1000 * 27);
}

// Spread and depth add to the side alone, so the band's mono sum stays as it is.
template <typename Sample, typename SideAt>
void addToSide (StereoBlock<Sample> band, float amount, SideAt sideAt)
{
    if (amount == 0)
        return;

    for (std::size_t i = 0; i < band.size(); ++i)
    {
        const auto side = amount * sideAt (i);
        band.left[i] += side;
        band.right[i] -= side;
    }
}

template <typename Sample>
void applyMidSideWidth (StereoBlock<Sample> band, float width, bool stretch)
{
    if (stretch && width > 1)
        width = (width - 1) * 3 + 1;

    for (std::size_t i = 0; i < band.size(); ++i)
    {
        const auto mid = midOf (band.left[i], band.right[i]);
        const auto side = width * sideOf (band.left[i], band.right[i]);
        band.left[i] = mid + side;
        band.right[i] = mid - side;
    }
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
                 for (auto& channel : path.scratch)
                     channel.resize (std::size_t (maximumBlockSize));
                 path.unheard.prepare (maximumBlockSize);
             });

    const SpreadDelays widest (widestSpreadMilliseconds, sampleRate);
    spreadDelayA.prepare (widest.full);
    spreadDelayB.prepare (widest.full);
    spreadDelayC.prepare (widest.longer);
    spreadDelayD.prepare (widest.shorter);
    midDelay.prepare (bandLatency (sampleRate));
    sideDelay.prepare (bandLatency (sampleRate));
    depthDelayL.prepare (depthDelay (sampleRate));
    depthDelayR.prepare (depthDelay (sampleRate));
    dryDelayL.prepare (bandLatency (sampleRate));
    dryDelayR.prepare (bandLatency (sampleRate));
}

void BandProcessor::clear()
{
    limiter.clear();
    for (auto* delay : { &spreadDelayA, &spreadDelayB, &spreadDelayC, &spreadDelayD, &midDelay, &sideDelay,
                         &depthDelayL, &depthDelayR, &dryDelayL, &dryDelayR })
        delay->clear();
}

void BandProcessor::updateParameters (const BandSettings& newSettings)
{
    settings = newSettings;

    // Mode C wins over mode S. With neither, the limiter has its default strength.
    limiter.setStrength (settings.modeS || settings.modeC
                             ? strengthFor (settings.correlationTarget, ! settings.modeC)
                             : LimiterStrength {});

    forBoth (paths, [this] (auto& path) { path.gain.setDecibels (settings.gainDb); });
}

void BandProcessor::finishGainRamp()
{
    forBoth (paths, [] (auto& path) { path.gain.finishRamp(); });
}

template <typename Sample>
void BandProcessor::process (StereoBlock<Sample> band)
{
    auto& path = std::get<Path<Sample>> (paths);
    const auto wet = isDry() ? path.unheard.copyOf (band) : band;
    applyDryDelays (band);

    applySpread (wet);
    if (settings.gainOn)
        path.gain.process (wet);
    applyMidSideWidth (wet, settings.widthPercent / 100, settings.multiply);
    applyDepth (wet);
    applyLimiterStage (wet);

    if (settings.metered && settings.powerOn)
        correlation = measureCorrelation (band);
}

template <typename Sample>
std::array<std::span<Sample>, 4> BandProcessor::scratchFor (StereoBlock<Sample> band)
{
    std::array<std::span<Sample>, 4> channels;
    for (std::size_t i = 0; i < channels.size(); ++i)
        channels[i] = std::span (std::get<Path<Sample>> (paths).scratch[i]).first (band.size());
    return channels;
}

// The dry signal waits as long as the mid does.
template <typename Sample>
void BandProcessor::applyDryDelays (StereoBlock<Sample> band)
{
    if (isDry() && ! settings.truePhase)
    {
        dryDelayL.process (band.left, bandLatency (sampleRate));
        dryDelayR.process (band.right, bandLatency (sampleRate));
    }
    else
    {
        dryDelayL.feed (band.left);
        dryDelayR.feed (band.right);
    }
}

// The modes run in the order 1, 3, 2 and share the delay lines A and B. With several modes on, each appends
// its own block to these lines, so a mode also reads the others' samples. This is part of the sound.
template <typename Sample>
void BandProcessor::applySpread (StereoBlock<Sample> band)
{
    const SpreadDelays delays (settings.spreadMilliseconds, sampleRate);
    const auto amount = settings.spreadMilliseconds > 0 ? settings.dryWetSpreadPercent / 100 : 0;
    const auto [a, b, c, d] = scratchFor (band);

    // Keeps the delay lines fed that no active mode uses.
    if (! settings.mode3)
    {
        if (! settings.mode2)
            spreadDelayA.feed (band.left);
        if (! settings.mode2 && ! settings.mode1)
            spreadDelayB.feed (band.right);
        spreadDelayC.feed (band.right);
        spreadDelayD.feed (band.left);
    }

    if (settings.mode1)
    {
        spreadDelayB.process (band.right, b, delays.full);
        addToSide (band, amount, [&] (std::size_t i) { return sideOf (band.left[i], b[i]); });
    }

    if (settings.mode3)
    {
        spreadDelayA.process (band.left, a, delays.full);
        spreadDelayB.process (band.right, b, delays.full);
        spreadDelayC.process (band.right, c, delays.longer);
        spreadDelayD.process (band.left, d, delays.shorter);
        addToSide (band, amount, [&] (std::size_t i) { return sideOf (a[i] + d[i], c[i] - b[i]); });
    }

    if (settings.mode2)
    {
        const auto mid = c;
        for (std::size_t i = 0; i < band.size(); ++i)
            mid[i] = midOf (band.left[i], band.right[i]);

        spreadDelayA.process (mid, a, delays.full);
        spreadDelayB.process (mid, b, delays.full);
        addToSide (band, amount, [&] (std::size_t i) { return sideOf (a[i], -b[i]); });
    }
}

template <typename Sample>
void BandProcessor::applyDepth (StereoBlock<Sample> band)
{
    if (settings.depthPercent == 0)
    {
        depthDelayL.feed (band.left);
        depthDelayR.feed (band.right);
        return;
    }

    const auto scratch = scratchFor (band);
    const auto lateLeft = scratch[0], lateRight = scratch[1];

    depthDelayL.process (band.left, lateLeft, depthDelay (sampleRate));
    depthDelayR.process (band.right, lateRight, depthDelay (sampleRate));

    addToSide (band, settings.depthPercent / 100 * 0.5f,
               [&] (std::size_t i)
               {
                   const auto cross = sideOf (band.left[i], lateRight[i]);
                   return sideOf (lateLeft[i] + cross, band.right[i] - cross);
               });
}

template <typename Sample>
void BandProcessor::applyLimiterStage (StereoBlock<Sample> band)
{
    const auto scratch = scratchFor (band);
    const auto mid = scratch[0], side = scratch[1];

    splitIntoMidAndSide (band, mid, side);
    const bool metered = settings.metered && ! isDry();
    const auto levelInDb = metered ? sideLevelDb (side) : 0;

    if (settings.limit)
    {
        sideDelay.feed (side);
        limiter.process (band, side);
    }
    else
    {
        limiter.rest (side);
        sideDelay.process (side, bandLatency (sampleRate));
    }

    if (settings.truePhase)
        midDelay.feed (mid);
    else
        midDelay.process (mid, bandLatency (sampleRate));

    if (metered)
    {
        sideLevelInDb = levelInDb;
        sideLevelOutDb = settings.limit && settings.correlationTarget > 0 ? sideLevelDb (side) : levelInDb;
    }

    joinMidAndSide (mid, side, band);
}

template void BandProcessor::process (StereoBlock<float>);
template void BandProcessor::process (StereoBlock<double>);
} // namespace orvanthelium
