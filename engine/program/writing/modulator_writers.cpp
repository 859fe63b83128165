// Writes the sections of the modulators that can be edited.
#include "engine/program/writing/modulator_writers.h"

#include "engine/program/all_stages.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
template <typename Several, typename Writer>
void writeNumbered (SectionWriter& parent, std::string_view kind, const Several& several, Writer write)
{
    for (int index = 0; const auto& component : several)
        parent.section (numberedKey (kind, index++), [&] (SectionWriter& out) { write (out, *component); });
}

void writeLfo (SectionWriter& out, const LfoSettings& lfo)
{
    out.number (keyword::minRate, lfo.minRate);
    out.number (keyword::maxRate, lfo.maxRate);
    out.text (keyword::source, lfo.rateSource.isEmpty() ? texts::nullKeyword : lfo.rateSource.view());
    out.text (keyword::shape, lfo.shape);
    out.number (keyword::phaseFactor, lfo.phaseFactor);
    if (! lfo.phaseSource.isEmpty())
        out.text (keyword::phaseSource, lfo.phaseSource);
    out.number (keyword::rateQuantize, lfo.rateQuantize > 0 ? lfo.rateQuantize : 0);
}

void writeFun (SectionWriter& out, const FunModulator& fun)
{
    out.operand (keyword::a, fun.a);
    out.operand (keyword::b, fun.b);
    out.text (keyword::fun, fun.functionName());
    out.flag (keyword::disableBounds, fun.boundsDisabled());
}

void writeEvfInput (SectionWriter& out, const EvfSettings& evf)
{
    out.number (keyword::outputBalance, evf.outputBalance);
    if (evf.stereoBalance != 0.5)
        out.number (keyword::stereoBalance, evf.stereoBalance);
    if (evf.busOn())
        out.text (keyword::busBalanceSource, evf.busSource);
    if (evf.filterOn())
    {
        out.text (keyword::filterSource, evf.filterSource);
        out.number (keyword::filterFrequency, evf.filterFrequency);
        out.integer (keyword::filterOrder, evf.filterOrder);
        out.integer (keyword::filterType, evf.filterType);
    }
    if (evf.sourceOn())
        out.text (keyword::source, evf.source);
}

void writeEvfOptions (SectionWriter& out, const EvfSettings& evf)
{
    if (evf.coefSourcesOn())
    {
        out.text (keyword::dAttackSource, evf.attackCoefSource);
        out.text (keyword::dReleaseSource, evf.releaseCoefSource);
    }
    out.flag (keyword::enableEatErt, evf.enableEatErt);
    out.flag (keyword::enableEatErtKs, evf.enableEatErtKs);

    const std::pair<std::string_view, double> numbers[] = { { keyword::smooth, evf.smooth },
                                                            { keyword::adjust, evf.adjust },
                                                            { keyword::inputAdjust, evf.inputAdjust },
                                                            { keyword::conditionalInputAdjust,
                                                              evf.conditionalInputAdjust },
                                                            { keyword::overshoot, evf.overshoot } };
    for (const auto& [key, value] : numbers)
        if (value != 0)
            out.number (key, value);

    if (evf.order != 0)
        out.integer (keyword::order, evf.order);
    if (evf.sideChain)
        out.flag (keyword::sideChain, true);
    if (evf.outputSourcesOn())
    {
        out.text (keyword::oAttackSource, evf.attackOutputSource);
        out.text (keyword::oReleaseSource, evf.releaseOutputSource);
    }
}

void writeEvf (SectionWriter& out, const EvfModulator& follower)
{
    const auto& evf = follower.settings();
    out.integer (keyword::exp, evf.detectorType);
    writeEvfInput (out, evf);
    writeEvfOptions (out, evf);

    out.time (keyword::minAttack, evf.minAttack);
    out.time (keyword::maxAttack, evf.maxAttack);
    out.text (keyword::attackSource, evf.attackSource);
    for (const auto& [key, time] : { std::pair { keyword::minChargeAttack, evf.minChargeAttack },
                                     { keyword::minChargeRelease, evf.minChargeRelease } })
        if (time > 0 || time.storedMicroseconds > 0)
            out.time (key, time);
    if (evf.routingDirect)
        out.flag (keyword::routingDirect, true);
    if (evf.routingDirect && evf.routingDirectReversed)
        out.flag (keyword::routingDirectReversed, true);
    out.time (keyword::minRelease, evf.minRelease);
    out.time (keyword::maxRelease, evf.maxRelease);
    out.text (keyword::releaseSource, evf.releaseSource);
}

void writeEnvScale (SectionWriter& group, double factor, std::string_view source)
{
    auto common = group.open (keyword::common);
    common.number (keyword::modFactor, factor);
    common.text (keyword::modSource, source);
}

void writeEnv (SectionWriter& out, const EnvModulator& envelope)
{
    const auto& env = envelope.settings();
    auto control = out.open (keyword::control), level = out.open (keyword::level);
    auto time = out.open (keyword::time), curve = out.open (keyword::curve);

    control.text (keyword::activSource, env.activationSource);
    control.text (keyword::deactivSource, env.deactivationSource);
    for (std::size_t stage = 0; stage < kEnvStageKeys.size(); ++stage)
    {
        level.number (kEnvLevelKeys[stage], env.levels[stage]);
        time.time (kEnvStageKeys[stage], env.stageLengths[stage]);
        curve.integer (kEnvStageKeys[stage], env.curves[stage]);
    }
    writeEnvScale (level, env.levelFactor, env.levelSource);
    writeEnvScale (time, env.timeFactor, env.timeSource);
}

void writeDnm (SectionWriter& out, const DnmModulator& dynamics)
{
    const auto& dnm = dynamics.settings();
    out.text (dnm.compression ? keyword::ratioComSource : keyword::ratioExpSource, dnm.ratioSource);
    out.text (keyword::thresholdSource, dnm.thresholdSource);
    out.text (keyword::inputSource, dnm.inputSource);
    out.integer (keyword::ratioCurve, dnm.curveEnabled ? dnm.curveOrder : -1);
    out.number (keyword::rangeLimit, dnm.rangeLimit);
    out.number (keyword::gainPadFactor, dnm.gainPad);
}

void writePrm (SectionWriter& out, const PrmModulator& prm)
{
    const auto& display = prm.display;
    if (! prm.isOnDisplay())
        out.flag (keyword::visible, false);
    out.text (keyword::preLabel, display.preLabel);
    out.text (keyword::label, display.label);
    out.text (keyword::preUnit, display.preUnit);
    out.text (keyword::postUnit, display.postUnit);
    out.text (keyword::unit, display.unit);
    out.number (keyword::minValue, display.minValue);
    out.number (keyword::maxValue, display.maxValue);
    out.number (keyword::barMinValue, display.barMin);
    out.number (keyword::barMaxValue, display.barMax);
    out.operand (keyword::a, prm.a);
    out.operand (keyword::b, prm.b);
    out.text (keyword::fun, prm.functionName());
}
} // namespace

void saveLfos (SectionWriter& program, const ProgramComponents& parts)
{
    for (int index = 0; const auto& lfo : parts.lfos)
    {
        const auto key = numberedKey (keyword::lfo, index++);
        if (orNullKeyword (lfo->settings().shape) != texts::nullKeyword)
            program.section (key, [&] (SectionWriter& out) { writeLfo (out, lfo->settings()); });
    }
}

void saveFuns (SectionWriter& program, const ProgramComponents& parts)
{
    writeNumbered (program, keyword::fun, parts.funs, writeFun);
}

void saveEvfs (SectionWriter& program, const ProgramComponents& parts)
{
    writeNumbered (program, keyword::evf, parts.evfs, writeEvf);
}

void saveEnvs (SectionWriter& program, const ProgramComponents& parts)
{
    writeNumbered (program, keyword::env, parts.envs, writeEnv);
}

void saveDnms (SectionWriter& program, const ProgramComponents& parts)
{
    writeNumbered (program, keyword::dnm, parts.dnms, writeDnm);
}

void savePrms (SectionWriter& display, const ProgramComponents& parts)
{
    for (int index = 0; const auto& prm : parts.prms)
        display.section (numberedKey (prm->isTeskII() ? keyword::teskIIPrm : keyword::prm, index++),
                         [&] (SectionWriter& out) { writePrm (out, *prm); });
}
} // namespace vorlan
