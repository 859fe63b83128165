// CLIPPER and INPUTCLIPPER: a waveshaper around a saturation curve.
#include "engine/stages/clipping/clipper.h"

#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
namespace
{
constexpr double kHighestCeiling = 2;
constexpr double kRoundingShare = 1e-12; // more than a level loses on its way to dB and back

Transfer transferFor (const ClipperSettings& settings, const LevelCurve& levelCurve)
{
    Transfer transfer;
    transfer.curve.levelCurve = &levelCurve;

    // A gain without a normal reciprocal counts as none, since the output gain has to undo it.
    if (const auto gain = dbToGain (settings.inputAdjustDb); std::isnormal (gain) && std::isnormal (1 / gain))
    {
        transfer.inputGain = gain;
        transfer.outputGain = 1 / gain;
    }

    if (const auto ceiling = dbToGain (finiteOrZero (settings.ceilingDb));
        ceiling > 0 && ceiling < kHighestCeiling)
    {
        transfer.ceiling = ceiling;
        transfer.unfolding = settings.unfolding;
    }

    if (settings.asymmetry == Asymmetry::positivePasses)
        transfer.passesAbove = 0;
    if (settings.asymmetry == Asymmetry::negativePasses)
        transfer.passesBelow = 0;
    return transfer;
}
} // namespace

Clipper::Clipper (const SignalTableRef& signals)
    : thresholdControl (signals), rangeControl (signals), controlA (signals), controlB (signals),
      curve (&findSaturationCurve ({}))
{
}

void Clipper::configure (ClipperSettings newSettings, CoreRef<RawVectorNode> rawNode)
{
    clear();
    kept = std::move (newSettings);
    sampledSource = std::move (rawNode);

    thresholdControl.assign (kept.threshold);
    rangeControl.assign (kept.range);
    controlA.assign (kept.a);
    controlB.assign (kept.b);

    curve = &findSaturationCurve (kept.curve);
    transfer = transferFor (kept, levelCurve);
    lastLevels.forget();
    lastShapes.forget();
    refresh();

    selectMode (kept.mode);
    active = true;
}

void Clipper::clear()
{
    active = false;
    channels = {};
    kept = {};
    sampledSource.reset();
    levelCurve.clear();
}

void Clipper::applySampledSource()
{
    if (sampledSource.isSet() && levelCurve.build (*sampledSource))
        selectMode (TransferMode::direct);
}

void Clipper::selectMode (TransferMode mode)
{
    const auto index = std::size_t (mode);
    const auto shape = index < curve->byMode.size() ? curve->byMode[index] : nullptr;
    channels[0].shape = kept.channels == ClippedChannels::second ? nullptr : shape;
    channels[1].shape = kept.channels == ClippedChannels::first ? nullptr : shape;
}

void Clipper::refresh()
{
    update (thresholdControl.value(), rangeControl.value(), controlA.value(), controlB.value());
}

void Clipper::update (double threshold, double range, double a, double b)
{
    if (lastShapes.changed (a, b))
    {
        transfer.curve.a = bipolarToUnipolar (a);
        transfer.curve.b = bipolarToUnipolar (b);
        transfer.curve.c = curve->mapping (transfer.curve);
    }

    if (lastLevels.changed (threshold, range))
    {
        // The knee reaches from the threshold up to threshold / range. Levels have a floor, so the span is 1
        // when both sources are OFF. A range of 1 leaves only rounding errors, and gets a span of 1 as well.
        transfer.threshold = bipolarToUnipolar (threshold);
        const auto top = dbToGain (gainToDb (transfer.threshold) - gainToDb (bipolarToUnipolar (range)));
        const auto span = top - transfer.threshold;
        const auto hasSpan = std::isnormal (span) && std::abs (span) > kRoundingShare * top;
        transfer.span = hasSpan ? span : 1;
        transfer.inverseSpan = 1 / transfer.span;
    }
}
} // namespace vorlan
