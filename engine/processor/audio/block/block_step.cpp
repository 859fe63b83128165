// What a program does to one block.
#include "engine/processor/audio/block/block_step.h"

#include "engine/processor/audio/block/external_compensation.h"
#include "engine/processor/audio/level_meters.h"
#include "engine/processor/programs/host_controls.h"
#include "engine/processor/programs/unit_set.h"
#include "engine/program/program_chain.h"
#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/stages/blending/blender.h"
#include "engine/stages/clipping/clipper.h"
#include "engine/stages/clipping/external_modulator.h"
#include "engine/stages/delay/delayer.h"
#include "engine/stages/gainpad/gain_pad_holder.h"

namespace vorlan
{
namespace
{
constexpr int kNegativeToDry = 1; // a GAINDRYTYPE
constexpr int kAllMessages = -1;

std::span<double> sideOf (OutputPair samples, int side, int count)
{
    return { samples[std::size_t (side)], std::size_t (count) };
}

void scale (InputPair source, OutputPair destination, int count, std::array<double, 2> gains)
{
    for (std::size_t side = 0; side < 2; ++side)
        if (gains[side] != 1 || source[side] != destination[side])
            for (int i = 0; i < count; ++i)
                destination[side][i] = source[side][i] * gains[side];
}

void scale (OutputPair samples, int count, std::array<double, 2> gains)
{
    scale (asInput (samples), samples, count, gains);
}

void blend (std::span<const CoreRef<Blender>> blenders, int lastInUse, OutputPair samples, int count)
{
    for (const auto& blender : blenders.first (std::size_t (lastInUse + 1)))
        blender->process (sideOf (samples, 0, count), sideOf (samples, 1, count));
}

void clip (Clipper& clipper, OutputPair samples, int count)
{
    for (const int side : { 0, 1 })
        clipper.process (sideOf (samples, side, count), side);
}

// The first frame with a sample that is beyond the level or NaN; the count when there is none.
int firstBeyond (double level, OutputPair samples, int count)
{
    int frame = 0;
    while (frame < count && std::abs (samples[0][frame]) <= level && std::abs (samples[1][frame]) <= level)
        ++frame;
    return frame;
}
} // namespace

BlockStep::BlockStep (const CoreRef<CorePool>& pool, int dspBlockLength, const Parts& processorParts)
    : parts (processorParts), ceiling (dbToGain (parts.settings.protectionDb)),
      trimSync (parts.settings.gainPadInTrimSync), feedback (pool, dspBlockLength),
      chain (pool, dspBlockLength), wet (pool, dspBlockLength)
{
}

void BlockStep::prepare()
{
    // The feedback loop has this latency anyway. The DELAYER's time is shortened by it, so that the echoes
    // keep their distance, and the output is delayed by it in return.
    const auto loopLatency = parts.switches.programLatency + parts.units.subBlockLength;
    feedback.prepare (parts.units.subBlockLength, parts.switches.feedbackDelayOn ? loopLatency : 0);
    if (parts.switches.feedbackDelayOn)
        parts.program.components().delayer->setDelayOffset (-loopLatency);

    feedbackAmount = dryFactor = 0;
    wetShare = 1;
    overloaded = false;
}

void BlockStep::clear()
{
    feedback.clear();
    parts.program.components().delayer->clearLines();
    parts.compensation.clear();
    lastOutput = 0;
}

void BlockStep::processBlock (const Block& block)
{
    parts.cpuLoad.block.start();
    parts.clock.beginBlock (block.periods, lastOutput);

    limiting = false;
    trimRising = block.gains.syncedTrim > std::exchange (lastTrim, block.gains.syncedTrim);
    if (! trimSync)
        takeOutputGains (block.gains);

    for (int done = 0; done < block.length;)
        done += processStretch (block, block.position + done, block.length - done);

    parts.hostControls.advanceMidi (kAllMessages);
    parts.cpuLoad.block.stop();
    parts.cpuLoad.count (block.length, parts.status.sampleRate);
}

// The whole road of the samples through the program. Returns how many were processed.
int BlockStep::processStretch (const Block& block, int position, int samplesLeft)
{
    samplesLeft = std::min (samplesLeft, parts.rings.input.samplesBeforeEnd (position));
    Stretch stretch { position, std::min<int> (samplesLeft, parts.units.subBlockLength),
                      parts.rings.input.at (position), parts.rings.output.at (position) };
    const auto& switches = parts.switches;

    if (switches.feedbackOn && ! overloaded)
        feedback.inject (stretch.input, stretch.count, feedbackMix());

    runTicks (block);
    if (mayRunToNextTick())
        stretch.count = std::min (samplesLeft, parts.clock.samplesUntilTick());

    runInputStages (block, stretch);
    convolve (stretch);
    applyOutputGains (block, stretch);
    if (switches.dryGainBound)
        mixInDry (stretch);
    runOutputStages (stretch);
    watchForOverload (stretch);

    if (switches.feedbackOn)
        feedback.remember (asInput (stretch.output), stretch.count);
    if (switches.feedbackDelayOn && parts.program.components().delayer->isDelaying())
        feedback.delayOutput (stretch.output, stretch.count);
    parts.compensation.process (stretch.output, stretch.count);

    if (parts.program.anyFollower())
        feedFollowers (block, stretch);
    parts.meters.feed (asInput (stretch.input), asInput (stretch.output), stretch.count);

    if (trimSync && ! trimRising)
        takeOutputGains (block.gains);
    lastOutput = stretch.output[0][stretch.count - 1];
    parts.clock.advance (stretch.count);
    return stretch.count;
}

// A gain-pad program's sub-blocks are one sample long. Longer ones are faster, and give the same result
// unless there is feedback, a synchronised trim, or a follower that looks ahead.
bool BlockStep::mayRunToNextTick() const
{
    return parts.switches.gainPad && ! parts.switches.feedbackOn && ! trimSync
           && (lookAhead == 0 || ! parts.program.anyFollower());
}

void BlockStep::runTicks (const Block& block)
{
    parts.clock.runDueTicks (lastOutput, block.fadeActive);
    while (parts.clock.takeProcessTick())
    {
        parts.hostControls.advanceMidi (block.periods.process);
        readControls (block);
        parts.meters.tick();
        overloaded = false;
    }
}

void BlockStep::readControls (const Block& block)
{
    auto& program = parts.program;
    const auto& switches = parts.switches;
    const auto& components = program.components();

    if (switches.feedbackOn)
        feedbackAmount = components.feedbackControl->value() * program.header.feedbackFactor
                         * (switches.inputTrim ? program.inputTrimGain() : 1);

    if (switches.dryGainBound)
    {
        const auto dryShare = components.gainDryControl->value() * program.header.gainDryFactor;
        const auto followsTrim =
            ! trimSync && switches.outputTrim && parts.settings.gainDryTrimOutCompensation;
        dryFactor =
            dryShare * block.gains.gainOut * (followsTrim ? inverseOrOne (program.outputTrimGain()) : 1);
        wetShare.store (program.header.gainDryCompensation ? 1 - dryShare : 1, std::memory_order_relaxed);
    }

    const auto wanted =
        components.lookaheadControl->value() * switches.lookAheadRange + switches.lookAheadDisplacement;
    lookAhead = std::max (0, std::min (saturatedInteger (wanted), switches.lookAheadRoom));
}

FeedbackPath::Mix BlockStep::feedbackMix() const
{
    if (parts.settings.feedbackForcePingPong && feedbackAmount <= 0)
        return { -feedbackAmount, true };

    const auto& header = parts.program.header;
    return { header.feedbackPingPong || header.feedbackBipolar ? feedbackAmount : -feedbackAmount,
             header.feedbackPingPong };
}

void BlockStep::runInputStages (const Block& block, const Stretch& stretch)
{
    const auto& components = parts.program.components();
    scale (stretch.input, stretch.count, { block.gains.syncedTrim, block.gains.syncedTrim });
    blend (components.inputBlenders, components.inUse.lastInputBlender, stretch.input, stretch.count);
    if (components.inUse.inputClipperOn)
        clip (*components.inputClipper, stretch.input, stretch.count);
}

void BlockStep::convolve (const Stretch& stretch)
{
    if (parts.switches.gainPad)
    {
        const auto& pad = *parts.program.components().gainPad;
        scale (asInput (stretch.input), stretch.output, stretch.count, { pad.leftGain(), pad.rightGain() });
        return;
    }

    parts.cpuLoad.convolution.start();
    parts.units.convolve (asInput (stretch.input), stretch.output, stretch.count, chain.pair(),
                          parts.clock.smoothTables());
    parts.cpuLoad.convolution.stop();
}

void BlockStep::takeOutputGains (const Gains& gains)
{
    outputGains = gains.output;
    dryTrimCompensation = gains.dryTrimCompensation;
}

void BlockStep::applyOutputGains (const Block& block, const Stretch& stretch)
{
    if (trimSync && trimRising)
        takeOutputGains (block.gains);

    scale (stretch.output, stretch.count, outputGains);
    runBlenders (stretch, BlenderPosition::beforeMeters);

    parts.meters.feedWet (asInput (stretch.output), stretch.count);
    if (parts.program.anyFollower())
        scale (asInput (stretch.output), wet.pair(), stretch.count, { 1, 1 });

    const auto gain = block.gains.gainOut * block.gains.wet;
    scale (stretch.output, stretch.count, { gain, gain });
    runBlenders (stretch, BlenderPosition::afterOutputGain);
}

void BlockStep::mixInDry (const Stretch& stretch)
{
    const auto gain = dryFactor * dryTrimCompensation;
    const auto negativeToDry = parts.program.header.gainDryType == kNegativeToDry;

    parts.rings.input.forEachPiece (stretch.position - parts.switches.programLatency, stretch.count,
                                    [&] (OutputPair dry, int offset, int length)
                                    {
                                        for (std::size_t side = 0; side < 2; ++side)
                                            for (int i = 0; i < length; ++i)
                                            {
                                                auto& sample = stretch.output[side][offset + i];
                                                sample += dry[side][i] * gain;
                                                if (negativeToDry && sample < 0)
                                                    sample = dry[side][i];
                                            }
                                    });
}

void BlockStep::runOutputStages (const Stretch& stretch)
{
    const auto& components = parts.program.components();
    if (components.inUse.clipperOn)
        clip (*components.clipper, stretch.output, stretch.count);
    runBlenders (stretch, BlenderPosition::afterClipper);
    if (components.inUse.delayerOn)
        components.delayer->process (sideOf (stretch.output, 0, stretch.count),
                                     sideOf (stretch.output, 1, stretch.count));
    runExternals (stretch);
}

void BlockStep::runBlenders (const Stretch& stretch, BlenderPosition position)
{
    const auto& components = parts.program.components();
    if (position == parts.program.header.blenderPosition())
        blend (components.blenders, components.inUse.lastBlender, stretch.output, stretch.count);
}

void BlockStep::runExternals (const Stretch& stretch)
{
    const auto& components = parts.program.components();
    for (const auto& stage :
         std::span (components.externals).first (std::size_t (components.inUse.lastExternal + 1)))
        stage->process (stretch.output, stretch.count);
}

void BlockStep::watchForOverload (const Stretch& stretch)
{
    const auto isOver = firstBeyond (1, stretch.output, stretch.count) < stretch.count;
    if (isOver)
    {
        overloaded = true;
        parts.status.timedAt = nowInDays();
        parts.status.timedFlag = true;
    }
    if (! isOver && ! limiting)
        return;

    const auto first = limiting ? 0 : firstBeyond (std::max (ceiling, 1.0), stretch.output, stretch.count);
    limiting = first < stretch.count;
    for (auto* side : stretch.output)
        for (int i = first; i < stretch.count; ++i)
            side[i] = limited (side[i], ceiling);
}

void BlockStep::feedFollowers (const Block& block, const Stretch& stretch)
{
    // The input ring beyond this sub-block hasn't been trimmed yet. A look-ahead of up to a sub-block's
    // length takes those samples as they are.
    const auto trim = lookAhead > parts.units.subBlockLength ? block.gains.syncedTrim : 1;
    const auto heard = wet.pair();

    for (int i = 0; i < stretch.count; ++i)
    {
        const auto position = stretch.position + i + lookAhead;
        const auto input = parts.rings.input.at (position);
        parts.program.feedEnvelopeFollowers (*input[0] * trim, *input[1] * trim, heard[0][i], heard[1][i],
                                             block.sideChainPresent);
        if (block.sideChainPresent)
        {
            const auto side = parts.rings.sideChain.at (position);
            parts.program.feedSideChainFollowers (*side[0], *side[1], heard[0][i], heard[1][i]);
        }
    }
}
} // namespace vorlan
