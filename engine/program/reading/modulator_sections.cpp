// Reads the sections of the modulators, which publish signals.
#include "engine/documents/keywords/constant_texts.h"
#include "engine/program/all_stages.h"
#include "engine/program/reading/section_readers.h"

namespace vorlan
{
namespace
{
// The index of the last FUN that runs without FUNSEXTENSION.
constexpr int kLastFunWithoutExtension = 12;

LfoSettings lfoSettings (const Section& lfo)
{
    const auto source = lfo.text (keyword::source);
    return { .minRate = lfo.number (keyword::minRate),
             .maxRate = lfo.number (keyword::maxRate),
             .rateQuantize = lfo.number (keyword::rateQuantize),
             .rateSource = source == texts::nullKeyword ? CoreString() : source,
             .shape = lfo.text (keyword::shape),
             .phaseFactor = lfo.number (keyword::phaseFactor),
             .phaseSource = lfo.text (keyword::phaseSource) };
}

// Returns the index of the last FUN that runs.
int readFuns (const Section& program, const ProgramHeader& header, ProgramComponents& parts)
{
    int last = -1;
    for (int index = 0; index < std::ssize (parts.funs); ++index)
    {
        const auto fun = program.child (keyword::fun, index);
        const FunSettings settings { .a = fun.text (keyword::a),
                                     .b = fun.text (keyword::b),
                                     .function = fun.text (keyword::fun),
                                     .disableBounds = fun.flag (keyword::disableBounds) };
        parts.funs[std::size_t (index)]->configure (settings);
        if (! settings.a.isEmpty())
            last = index;
    }
    return std::max (std::min (last, kLastFunWithoutExtension + header.funsExtension), -1);
}

EvfSettings evfSettings (const Section& evf, int rate)
{
    const auto sourceOrOff = [&] (std::string_view key)
    {
        const auto source = evf.text (key);
        return source.isEmpty() ? CoreString (texts::off) : source;
    };

    EvfSettings settings;
    settings.detectorType = evf.shortInteger (keyword::exp);
    settings.minAttack = evf.savedTime (keyword::minAttack, rate);
    settings.maxAttack = evf.savedTime (keyword::maxAttack, rate);
    settings.minRelease = evf.savedTime (keyword::minRelease, rate);
    settings.maxRelease = evf.savedTime (keyword::maxRelease, rate);
    settings.attackSource = evf.text (keyword::attackSource);
    settings.releaseSource = evf.text (keyword::releaseSource);
    settings.attackCoefSource = sourceOrOff (keyword::dAttackSource);
    settings.releaseCoefSource = sourceOrOff (keyword::dReleaseSource);

    settings.source = evf.text (keyword::source);
    settings.outputBalance = evf.number (keyword::outputBalance);
    settings.stereoBalance = evf.number (keyword::stereoBalance, settings.stereoBalance);
    settings.inputAdjust = evf.number (keyword::inputAdjust);
    settings.conditionalInputAdjust = evf.number (keyword::conditionalInputAdjust);
    settings.sideChain = evf.flag (keyword::sideChain);
    settings.routingDirect = evf.flag (keyword::routingDirect);
    settings.routingDirectReversed = evf.flag (keyword::routingDirectReversed);

    settings.filterSource = sourceOrOff (keyword::filterSource);
    settings.filterFrequency = evf.number (keyword::filterFrequency);
    settings.filterOrder = evf.integer (keyword::filterOrder);
    settings.filterType = evf.integer (keyword::filterType);

    settings.order = std::max (evf.integer (keyword::order), 1);
    settings.smooth = evf.number (keyword::smooth);
    settings.overshoot = evf.number (keyword::overshoot);
    settings.minChargeAttack = evf.savedTime (keyword::minChargeAttack, rate);
    settings.minChargeRelease = evf.savedTime (keyword::minChargeRelease, rate);

    settings.adjust = evf.number (keyword::adjust);
    settings.busSource = evf.text (keyword::busBalanceSource);
    settings.attackOutputSource = evf.text (keyword::oAttackSource);
    settings.releaseOutputSource = evf.text (keyword::oReleaseSource);
    settings.enableEatErt = evf.flag (keyword::enableEatErt);
    settings.enableEatErtKs = evf.flag (keyword::enableEatErtKs);
    return settings;
}

EnvSettings envSettings (const Section& env, int rate)
{
    const auto control = env.child (keyword::control), level = env.child (keyword::level);
    const auto time = env.child (keyword::time), curve = env.child (keyword::curve);

    EnvSettings settings { .activationSource = control.text (keyword::activSource),
                           .deactivationSource = control.text (keyword::deactivSource),
                           .levelFactor = level.child (keyword::common).number (keyword::modFactor, 1),
                           .levelSource =
                               level.child (keyword::common).text (keyword::modSource, kFullSource),
                           .timeFactor = time.child (keyword::common).number (keyword::modFactor, 1),
                           .timeSource =
                               time.child (keyword::common).text (keyword::modSource, kFullSource) };
    for (std::size_t stage = 0; stage < kEnvStageKeys.size(); ++stage)
    {
        settings.levels[stage] = level.number (kEnvLevelKeys[stage]);
        settings.stageLengths[stage] = time.savedTime (kEnvStageKeys[stage], rate);
        settings.curves[stage] = curve.shortInteger (kEnvStageKeys[stage]);
    }
    return settings;
}

DnmSettings dnmSettings (const Section& dnm)
{
    const auto compresses = dnm.has (keyword::ratioComSource) || ! dnm.has (keyword::ratioExpSource);
    const auto curveOrder = dnm.shortInteger (keyword::ratioCurve, -1);
    return { .thresholdSource = dnm.text (keyword::thresholdSource),
             .inputSource = dnm.text (keyword::inputSource),
             .ratioSource = dnm.text (compresses ? keyword::ratioComSource : keyword::ratioExpSource),
             .compression = compresses,
             .curveEnabled = curveOrder >= 0,
             .curveOrder = curveOrder,
             .rangeLimit = dnm.number (keyword::rangeLimit),
             .gainPad = dnm.number (keyword::gainPadFactor) };
}

PrmSettings prmSettings (const Section& prm, bool teskII)
{
    const auto minimum = prm.number (keyword::minValue), maximum = prm.number (keyword::maxValue);
    return { .a = prm.text (keyword::a),
             .b = prm.text (keyword::b),
             .function = prm.text (keyword::fun),
             .display = { .label = prm.text (keyword::label),
                          .preLabel = prm.text (keyword::preLabel),
                          .unit = prm.text (keyword::unit),
                          .preUnit = prm.text (keyword::preUnit),
                          .postUnit = prm.text (keyword::postUnit),
                          .minValue = minimum,
                          .maxValue = maximum,
                          .barMin = prm.number (keyword::barMinValue, minimum),
                          .barMax = prm.number (keyword::barMaxValue, maximum) },
             .visible = prm.number (keyword::visible, 1) != 0,
             .teskII = teskII };
}

void readPrms (const Section& display, ProgramComponents& parts)
{
    // Where a program has both PRMn and TESKIIPRMn, the latter counts.
    for (const auto kind : { keyword::prm, keyword::teskIIPrm })
        readNumbered (display, kind, parts.prms,
                      [=] (const Section& section, PrmModulator& prm)
                      { prm.configure (prmSettings (section, kind == keyword::teskIIPrm)); });
}

void readRawFun (const Section& section, const RawElements& rawElements, int rate, RawFunModulator& rawFun)
{
    rawFun.configure ({ .a = section.text (keyword::a),
                        .b = section.text (keyword::b),
                        .inputNames = { section.text (keyword::c), section.text (keyword::d) },
                        .kind = section.text (keyword::fun),
                        .unbounded = section.flag (keyword::disableBounds) },
                      rate);

    for (int input = 0; input < 2; ++input)
        for (const auto& raw : rawElements)
            if (raw.node.isSet() && raw.name == rawFun.settings().inputNames[std::size_t (input)])
                rawFun.link (input, raw.node);
}

void readCon (const Section& section, ConModulator& con)
{
    if (const auto entry = section.integer (keyword::sync, -1); entry >= 0)
        con.configure ({ .busIndex = entry,
                         .a = section.text (keyword::a, texts::none),
                         .target = section.text (keyword::target) });
}

void readAux (const Section& aux, ProgramComponents& parts)
{
    parts.inUse.hasAuxSection = bool (aux);
    for (int index = 0; const auto& control : parts.auxControls)
        control->assign (aux.text (numberedKey (keyword::aux, index++)));
}
} // namespace

void readModulators (const Section& program, const ReadingContext& context, const RawElements& rawElements,
                     ProgramComponents& parts)
{
    const auto rate = context.rate;
    const auto readLfo = [] (auto& section, auto& lfo) { lfo.configure (lfoSettings (section)); };
    const auto readEvf = [=] (auto& section, auto& evf)
    { evf.configure (evfSettings (section, rate), rate); };
    const auto readEnv = [=] (auto& section, auto& env) { env.configure (envSettings (section, rate)); };
    const auto readDnm = [] (auto& section, auto& dnm) { dnm.configure (dnmSettings (section)); };
    const auto readLinked = [&] (auto& section, auto& rawFun)
    { readRawFun (section, rawElements, rate, rawFun); };

    auto& used = parts.inUse;
    used.lastLfo = readNumbered (program, keyword::lfo, parts.lfos, readLfo);
    used.lastFun = readFuns (program, context.header, parts);
    used.lastEvf = readNumbered (program, keyword::evf, parts.evfs, readEvf);
    used.lastEnv = readNumbered (program, keyword::env, parts.envs, readEnv);
    used.lastDnm = readNumbered (program, keyword::dnm, parts.dnms, readDnm);
    used.lastRawFun = readNumbered (program, keyword::rawFun, parts.rawFuns, readLinked);
    used.lastCon = readNumbered (program, keyword::con, parts.cons, readCon);
    readPrms (program.child (keyword::display), parts);
    readAux (program.child (keyword::aux), parts);

    // The settings of disabled followers are read all the same, or a save would wipe their sections.
    if (context.settings.disableEvf)
        used.lastEvf = -1;
}
} // namespace vorlan
