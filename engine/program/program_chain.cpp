// A program's construction, its queries and its edits. The tick, the load and the save have files of their
// own.
#include "engine/program/program_chain.h"

#include "engine/program/all_stages.h"
#include "engine/program/times.h"
#include "engine/runtime/log/message_lines.h"

namespace vorlan
{
ProgramChain::ProgramChain (CoreRef<CorePool> poolToUse, CoreRef<CoreFsys> fileSystem,
                            CoreRef<SyncBusBank> bank, const ProgramSettings& programSettings)
    : settings (programSettings), pool (std::move (poolToUse)), files (std::move (fileSystem)),
      syncBank (std::move (bank)), parts (pool, syncBank, settings), trimGains (parts.signals),
      elements (std::max (settings.lastElement, 0))
{
    clear();
}

// Others may still hold components, but no job may outlast the program.
ProgramChain::~ProgramChain()
{
    parts.timeStretch->detach();
}

void ProgramChain::clear()
{
    parts.reset();
    elements.clear();
    rawElements = {};
    kernelTimer = KernelTimer();

    sampleRate = givenRate;
    elements.firstVectorRate = elements.secondVectorRate = sampleRate;
    header = {};
    nameChanged = false;
    bindHeaderSources();
}

void ProgramChain::bindHeaderSources()
{
    parts.feedbackControl->assign (header.feedbackSource);
    parts.gainDryControl->assign (header.gainDrySource);
    parts.lookaheadControl->assign (header.lookAheadSource);
    trimGains.configure (header);
}

void ProgramChain::addMessageLine (std::string_view line) const
{
    if (messageLines.isSet())
        messageLines->addLine (line);
}

void ProgramChain::setProgramRate (int rate)
{
    if (rate > 0)
        sampleRate = givenRate = rate;
}

void ProgramChain::setPrm (int index, CoreRef<PrmModulator> prm)
{
    if (index >= 0 && index < ProgramComponents::kPrmCount && prm.isSet())
        parts.prms[std::size_t (index)] = std::move (prm);
}

void ProgramChain::setFeedbackSource (const CoreString& source)
{
    parts.feedbackControl->assign (header.feedbackSource = source);
}

void ProgramChain::setGainDrySource (const CoreString& source)
{
    parts.gainDryControl->assign (header.gainDrySource = source);
}

void ProgramChain::setLookaheadSource (const CoreString& source)
{
    parts.lookaheadControl->assign (header.lookAheadSource = source);
}

int ProgramChain::lookaheadSamples() const
{
    return std::min (timeToSamples (header.lookAhead, sampleRate), settings.lookAheadSamples - latency());
}

const Element& ProgramChain::element (int index) const
{
    static const Element none;
    const auto* found = elements.find (index);
    return found != nullptr ? *found : none;
}

// Edits wait for the time-stretch job. No new one starts meanwhile, since only a tick hands a job over.
ImpulseElements& ProgramChain::elementsToEdit()
{
    parts.timeStretch->waitForJob();
    return elements;
}

void ProgramChain::selectElementVariant (int index, int variant)
{
    elementsToEdit().selectVariant (index, variant);
}

bool ProgramChain::reloadElement (int index, int variant, SampledTime length)
{
    return elementsToEdit().reload (index, variant, length);
}

bool ProgramChain::setElementFadeOut (int index, SampledTime time)
{
    return elementsToEdit().setSecondFadeOut (index, time);
}

void ProgramChain::setElementForceOt2 (int index, bool on)
{
    if (auto* found = elements.find (index))
    {
        found->forceOt2 = on;
        found->lengthsEdited = true;
    }
}

bool ProgramChain::canBeHybrid() const
{
    return ! parts.timeStretch->isActive() || parts.timeStretch->targetIndex() != 0;
}

void ProgramChain::resetForHybridSwitch()
{
    if (canBeHybrid())
        elementsToEdit().resetForHybridSwitch (header);
}
} // namespace vorlan
