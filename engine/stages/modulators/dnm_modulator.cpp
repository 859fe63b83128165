// The gain computer of a compressor or expander.
#include "engine/stages/modulators/dnm_modulator.h"

#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
namespace
{
constexpr std::int16_t kHighestCurveOrder = 8;

double levelDbOf (const Control& amplitude)
{
    return gainToDb (bipolarToUnipolar (amplitude.value()));
}
} // namespace

DnmModulator::DnmModulator (const SignalTableRef& signalTable, int number)
    : signals (signalTable),
      output (numberedSignal ("DNM", number)), controls { Control (signals), Control (signals),
                                                          Control (signals) }
{
}

void DnmModulator::configure (const DnmSettings& newSettings)
{
    current = newSettings;
    current.curveOrder = std::min (current.curveOrder, kHighestCurveOrder);
    current.rangeLimit = finiteOrZero (current.rangeLimit);
    current.gainPad = finiteOrZero (current.gainPad);
    edited = current;

    controls[int (Source::threshold)].assign (current.thresholdSource);
    controls[int (Source::input)].assign (current.inputSource);
    controls[int (Source::ratio)].assign (current.ratioSource);
    enabled = enabled || sourceControl (Source::input).isBound();
}

void DnmModulator::reset()
{
    enabled = false;
    configure ({});
}

void DnmModulator::tick()
{
    signals->publish (output, unitToBipolar (enabled ? flushSubnormal (gain()) : 0));
}

double DnmModulator::gain() const
{
    const auto overshootDb =
        levelDbOf (sourceControl (Source::input)) - levelDbOf (sourceControl (Source::threshold));
    if (! (overshootDb > 0))
        return 1;

    const auto limitedDb = std::min (overshootDb, current.rangeLimit);
    return dbToGain ((slopeAt (limitedDb) - 1) * limitedDb + current.gainPad);
}

double DnmModulator::slopeAt (double overshootDb) const
{
    auto ratio = sourceControl (Source::ratio).value();
    if (current.curveEnabled)
    {
        const auto headroom = current.rangeLimit > 0 ? 1 - overshootDb / current.rangeLimit : 1;
        ratio += (1 - ratio) * std::pow (headroom, std::max<int> (current.curveOrder, 1));
    }
    return current.compression ? ratio : 1 / ratio;
}
} // namespace vorlan
