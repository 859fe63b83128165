// Reads the sections of the stages: all that works on the audio or on the kernels.
#include "engine/documents/keywords/constant_texts.h"
#include "engine/program/all_stages.h"
#include "engine/program/reading/section_readers.h"
#include "engine/runtime/log/engine_log.h"

namespace vorlan
{
namespace
{
// False when there is no such section.
bool readClipper (const Section& program, std::string_view key, const RawElements& rawElements,
                  Clipper& clipper)
{
    const auto section = program.child (key);
    if (! section)
        return false;

    ClipperSettings settings { .threshold = section.text (keyword::threshold),
                               .range = section.text (keyword::range),
                               .a = section.text (keyword::a),
                               .b = section.text (keyword::b),
                               .curve = section.text (keyword::fun),
                               .inputAdjustDb = section.number (keyword::inputAdjust),
                               .unfolding = section.number (keyword::unfolding) > 0,
                               .asymmetry = Asymmetry (section.integer (keyword::asymType)),
                               .mode = TransferMode (section.integer (keyword::fullRange)),
                               .channels = ClippedChannels (section.integer (keyword::channelType)) };
    settings.ceilingDb = section.number (keyword::ceiling, settings.ceilingDb);

    CoreRef<RawVectorNode> sampledSource;
    for (int index = 0; const auto& raw : rawElements)
        if (section.flag (numberedKey (keyword::raw, index++)))
            sampledSource = raw.node;

    clipper.configure (settings, std::move (sampledSource));
    engineLog ({ key, ":", settings.a, ":", settings.curve, ":", settings.threshold, ":", settings.range, ":",
                 CoreString::constructFromDouble (settings.inputAdjustDb), ":",
                 CoreString::constructFromDouble (settings.ceilingDb) },
               2, 3);
    return true;
}

void readBlender (const Section& section, Blender& blender)
{
    blender.set ({ .a = section.text (keyword::a),
                   .b = section.text (keyword::b),
                   .tool = section.text (keyword::fun) });
}

void readBlenders (const Section& program, ProgramComponents& parts)
{
    auto& used = parts.inUse;
    used.lastInputBlender = readNumbered (program, keyword::inputBlender, parts.inputBlenders, readBlender);
    used.lastBlender = readNumbered (program, keyword::blender, parts.blenders, readBlender);

    if (const auto unnumbered = program.child (keyword::blender))
    {
        readBlender (unnumbered, *parts.blenders.front());
        used.lastBlender = std::max (used.lastBlender, 0);
    }
}

void readExternal (const Section& section, const ReadingContext& context, ExternalModulator& stage)
{
    const auto fill = [] (auto& values, std::string_view keyword, auto read)
    {
        for (int index = 0; auto& value : values)
            value = read (numberedKey (keyword, index++));
    };
    const auto number = [&] (std::string_view key) { return section.number (key); };
    const auto text = [&] (std::string_view key) { return section.text (key); };
    const auto source = [&] (std::string_view key) { return section.text (key, texts::off); };
    const auto path = [&] (std::string_view key)
    { return text (key).isEmpty() ? CoreString() : section.filePath (context.settings.vectorSubPath, key); };

    ExternalSettings settings { .algorithm = text (keyword::fun) };
    fill (settings.constants, keyword::constant, number);
    fill (settings.inputSources, keyword::inputSource, source);
    fill (settings.outputSources, keyword::outputSource, source);
    fill (settings.fileNames, keyword::fileName, path);
    fill (settings.documentNames, keyword::fileNameDocument, path);
    fill (settings.texts, keyword::constString, text);

    stage.load (std::move (settings), context.files, context.rate);
    engineLog ({ keyword::external, ":", stage.functionName() }, 2, 3);
}

void readDelayer (const Section& section, int rate, DelayerModulator& delayer)
{
    DelayerSettings settings { .maxDelayMicroseconds = section.integer (keyword::delay),
                               .minDelayMicroseconds = std::max (section.integer (keyword::minDelay), 0),
                               .source = section.text (keyword::delaySource, kFullSource),
                               .muteLeft = section.flag (keyword::muteLeft),
                               .muteRight = section.flag (keyword::muteRight) };
    settings.fadeMicroseconds = section.integer (keyword::fadeIn, settings.fadeMicroseconds);

    for (int index = 0; auto& term : settings.terms)
        if (const auto fun = section.child (keyword::fun, index++))
            term = { .a = fun.text (keyword::a),
                     .b = fun.text (keyword::b),
                     .function = fun.text (keyword::fun) };

    delayer.configure (settings, rate);
    engineLog (
        { keyword::delayer, ":", CoreString::constructFromInt (delayer.maxDelay()), ":", settings.source }, 2,
        2);
}

TimeStretchSettings timeStretchSettings (const Section& section)
{
    return { .a = section.text (keyword::a),
             .target = section.integer (keyword::target, 1),
             .low = section.number (keyword::bMin, 1),
             .mid = section.number (keyword::bMid, 1),
             .high = section.number (keyword::bMax, 1) };
}

GainPadSettings gainPadSettings (const Section& section)
{
    GainPadSettings settings { .mute = section.flag (keyword::mute),
                               .muteLeft = section.flag (keyword::muteLeft),
                               .muteRight = section.flag (keyword::muteRight) };
    for (const auto& item : section.children (keyword::control))
        settings.items.push_back (
            { item.gain (keyword::gainPadFactor), item.text (keyword::gainPadSource, kFullSource) });
    return settings;
}
} // namespace

void readStages (const Section& program, const ReadingContext& context, const RawElements& rawElements,
                 ProgramComponents& parts)
{
    auto& used = parts.inUse;
    used.clipperOn = readClipper (program, keyword::clipper, rawElements, *parts.clipper);
    used.inputClipperOn = readClipper (program, keyword::inputClipper, rawElements, *parts.inputClipper);
    readBlenders (program, parts);
    used.lastExternal =
        readNumbered (program, keyword::external, parts.externals,
                      [&] (auto& section, auto& stage) { readExternal (section, context, stage); });

    if (const auto section = program.child (keyword::delayer))
        readDelayer (section, context.rate, *parts.delayer);
    used.delayerOn = parts.delayer->isActive();

    if (const auto section = program.child (keyword::tms, 0))
        parts.timeStretch->configure (timeStretchSettings (section));

    if (const auto section = program.child (keyword::a, 0))
    {
        parts.gainPad->configure (gainPadSettings (section));
        used.gainPadProgram = true;
    }
}
} // namespace vorlan
