// What a program does on the audio thread: the tick, and the feeding of its followers.
#include "engine/program/all_stages.h"
#include "engine/program/program_chain.h"
#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
namespace
{
template <typename Component, std::size_t count>
std::span<const CoreRef<Component>> upTo (int lastIndex, const std::array<CoreRef<Component>, count>& several)
{
    return { several.data(), std::size_t (lastIndex + 1) };
}
} // namespace

// Programs rely on this order: a step sees what the steps before it have published in this tick, and what
// those behind it published in the last one.
void ProgramChain::tickModulators (bool mixVectors, double elapsedSamples, double lastOutput, double tempo,
                                   bool forceNodes, bool keepDirty, bool waitForStretch)
{
    tickSources (elapsedSamples, lastOutput, tempo);
    tickStages (tempo, waitForStretch);

    if (parts.inUse.gainPadProgram)
        return tickGainPad();

    elements.tick (mixVectors, forceNodes);
    if (! mixVectors || forceNodes)
        return;

    const auto crossfades = header.smooth >= 0 && elements.hasTwoBufferSets();
    if (! kernelTimer.advance (saturatedInteger (elapsedSamples), crossfades) && ! keepDirty)
        elements.clearMarks();
}

void ProgramChain::updateStretch (double tempo)
{
    if (parts.timeStretch->isAttached())
        tickModulators (false, 0, 0, tempo, false, false, true);
}

void ProgramChain::tickSources (double elapsedSamples, double lastOutput, double tempo)
{
    const auto& used = parts.inUse;
    parts.signals->publish (Signal::lastOutput, unitToBipolar (std::abs (lastOutput)));

    for (const auto& evf : upTo (used.lastEvf, parts.evfs))
        evf->tick();
    for (const auto& lfo : upTo (used.lastLfo, parts.lfos))
        lfo->tick (flushSubnormal (elapsedSamples / sampleRate), tempo);
    for (const auto& fun : upTo (used.lastFun, parts.funs))
        fun->update();
    for (const auto& dnm : upTo (used.lastDnm, parts.dnms))
        dnm->tick();
    for (const auto& env : upTo (used.lastEnv, parts.envs))
        env->tick (elapsedSamples);
    for (const auto& raw : rawElements)
        if (raw.node.isSet())
            raw.node->rawTick (sampleRate);
    for (const auto& rawFun : upTo (used.lastRawFun, parts.rawFuns))
        rawFun->tick();
}

void ProgramChain::tickStages (double tempo, bool waitForStretch)
{
    const auto& used = parts.inUse;
    waitForStretch ? parts.timeStretch->follow() : parts.timeStretch->handOver();

    for (const auto& con : upTo (used.lastCon, parts.cons))
        con->tick();
    for (const auto& blender : upTo (used.lastBlender, parts.blenders))
        blender->update();
    for (const auto& blender : upTo (used.lastInputBlender, parts.inputBlenders))
        blender->update();
    if (used.delayerOn)
        parts.delayer->tick (sampleRate, tempo);
    for (const auto& external : upTo (used.lastExternal, parts.externals))
        external->tick();
}

// In a program with elements the clippers keep what their sources gave before the load's first tick.
void ProgramChain::tickGainPad()
{
    parts.gainPad->update();
    if (parts.inUse.clipperOn)
        parts.clipper->refresh();
    if (parts.inUse.inputClipperOn)
        parts.inputClipper->refresh();
}

void ProgramChain::feedEnvelopeFollowers (double inputLeft, double inputRight, double outputLeft,
                                          double outputRight, bool sideChainPass)
{
    for (const auto& evf : upTo (parts.inUse.lastEvf, parts.evfs))
        if (evf->isActive() && ! (sideChainPass && evf->takesSideChain()))
            evf->feed (inputLeft, inputRight, outputLeft, outputRight);
}

void ProgramChain::feedSideChainFollowers (double sideLeft, double sideRight, double outputLeft,
                                           double outputRight)
{
    for (const auto& evf : upTo (parts.inUse.lastEvf, parts.evfs))
        if (evf->takesSideChain())
            evf->feed (sideLeft, sideRight, outputLeft, outputRight, ! header.enableSideChainFilter);
}

bool ProgramChain::anyFollower() const
{
    return std::ranges::any_of (upTo (parts.inUse.lastEvf, parts.evfs),
                                [] (const auto& evf) { return evf->isActive(); });
}

bool ProgramChain::anySideChainFollower() const
{
    return ! settings.disableSideChain
           && std::ranges::any_of (upTo (parts.inUse.lastEvf, parts.evfs),
                                   [] (const auto& evf) { return evf->takesSideChain(); });
}
} // namespace vorlan
