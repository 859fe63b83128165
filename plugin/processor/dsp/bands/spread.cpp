// Widens a band by adding delayed sound to its side.
#include "plugin/processor/dsp/bands/spread.h"

namespace orvanthelium
{
namespace
{
constexpr float widestMilliseconds = 40;
constexpr std::size_t delayFadeLength = 512;
} // namespace

// In another precision some of these products would be truncated to another whole number.
Spread::Delays Spread::delaysFor (float milliseconds) const
{
    const auto early = [=, this] (float atWidestSpread)
    { return int (milliseconds * atWidestSpread / widestMilliseconds * sampleRate / 1000); };

    return { .full = int (sampleRate / 1000 * milliseconds),
             .earlyLeft = early (1.95f),
             .earlyRight = early (7.619f) };
}

void Spread::prepare (double newSampleRate, int maximumBlockSize)
{
    sampleRate = newSampleRate;
    for (auto* line : { &right1, &mid2, &left3, &right3 })
        line->prepare (delaysFor (widestMilliseconds).full + maximumBlockSize);
    for (auto* mode : { &mode1, &mode2, &mode3 })
        mode->prepare (switchFadeLength (sampleRate));
    delayFade.prepare (delayFadeLength);
    dryWet.prepare (sampleRate);
    forBoth (scratch,
             [&] (auto& channels)
             {
                 for (auto& channel : channels)
                     channel.resize (std::size_t (maximumBlockSize));
             });
    finishFades();
}

void Spread::clear()
{
    for (auto* line : { &right1, &mid2, &left3, &right3 })
        line->clear();
    finishFades();
}

void Spread::update (const SpreadSettings& newSettings)
{
    settings = newSettings;

    // A spread that is turned to 0 fades out with the delays that it had.
    const bool isOn = settings.milliseconds > 0;
    const auto wanted = isOn ? delaysFor (settings.milliseconds) : delays;
    if (wanted != delays && delayFade.isOn())
    {
        oldDelays = std::exchange (delays, wanted);
        if (! (mode1.isOff() && mode2.isOff() && mode3.isOff()))
            delayFade.restartFromOff();
    }

    mode1.moveTo (isOn && settings.mode1);
    mode2.moveTo (isOn && settings.mode2);
    mode3.moveTo (isOn && settings.mode3);
    dryWet.moveTo (settings.dryWetPercent / 100);
}

void Spread::finishFades()
{
    delayFade.finish();
    if (settings.milliseconds > 0)
        delays = delaysFor (settings.milliseconds);
    for (auto* mode : { &mode1, &mode2, &mode3 })
        mode->finish();
    dryWet.finishRamp();
}

// While the delays are new, the old ones fade out.
template <typename Sample>
void Spread::read (const SampleDelay& line, int Delays::*length, std::span<Sample> output)
{
    line.read (output, delays.*length);
    if (delayFade.isOn())
        return;

    const auto old = std::span (std::get<Scratch<Sample>> (scratch).back()).first (output.size());
    line.read (old, oldDelays.*length);
    delayFade.mix (old, output, output);
}

template <typename Sample, typename SideAt>
void Spread::add (const Fade& mode, StereoBlock<Sample> band, SideAt sideAt) const
{
    if (mode.isOn())
        addToSide (band, dryWet, sideAt);
    else
        addToSide (band, dryWet, [&] (std::size_t i) { return Sample (mode.weightAt (i)) * sideAt (i); });
}

template <typename Sample>
void Spread::process (StereoBlock<Sample> band)
{
    std::array<std::span<Sample>, 4> channels;
    for (std::size_t i = 0; i < channels.size(); ++i)
        channels[i] = std::span (std::get<Scratch<Sample>> (scratch)[i]).first (band.size());
    const auto [a, b, c, d] = channels;

    right1.feed (band.right);
    if (! mode1.isOff())
    {
        read (right1, &Delays::full, a);
        add (mode1, band, [&] (std::size_t i) { return sideOf (band.left[i], a[i]); });
    }

    left3.feed (band.left);
    right3.feed (band.right);
    if (! mode3.isOff())
    {
        read (left3, &Delays::full, a);
        read (right3, &Delays::full, b);
        read (right3, &Delays::earlyRight, c);
        read (left3, &Delays::earlyLeft, d);
        add (mode3, band, [&] (std::size_t i) { return sideOf (a[i] + d[i], c[i] - b[i]); });
    }

    for (std::size_t i = 0; i < band.size(); ++i)
        a[i] = midOf (band.left[i], band.right[i]);
    mid2.feed (a);
    if (! mode2.isOff())
    {
        read (mid2, &Delays::full, a);
        add (mode2, band, [&] (std::size_t i) { return a[i]; });
    }

    for (auto* fade : { &mode1, &mode2, &mode3, &delayFade })
        fade->advance (band.size());
    dryWet.advance (band.size());
}

template void Spread::process (StereoBlock<float>);
template void Spread::process (StereoBlock<double>);
} // namespace orvanthelium
