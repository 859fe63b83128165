// The load of a program: its steps, and what is left after a failure.
#include "engine/documents/keywords/constant_texts.h"
#include "engine/program/elements/element_builders.h"
#include "engine/program/program_chain.h"
#include "engine/program/times.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/stages/vectors/time_stretch_stage.h"

namespace vorlan
{
namespace
{
constexpr int kLowestForcedRate = 1000, kHighestForcedRate = 1000000;
} // namespace

bool ProgramChain::load (const CoreNode& root, LoadOptions options)
{
    const auto program = Section (&root).child (keyword::program);
    if (! program)
        return false;

    try
    {
        orOutOfMemory ([&] { read (program, options); });
        return true;
    }
    catch (const WrongShape& error)
    {
        engineLogTagError (error.message());
    }
    catch (const OutOfMemory& error)
    {
        engineLogError ({ "Program not loaded: ", error.message() }, 1);
    }
    catch (...)
    {
        clear();
        throw;
    }

    clear();
    return false;
}

void ProgramChain::read (const Section& program, LoadOptions options)
{
    addMessageLine (texts::parsing);
    clear();
    readHeader (program, options);

    const ReadingContext context { settings, header, pool, files, syncBank, parts.signals, sampleRate };
    MemoryBudget budget;
    rawElements = buildRawElements (program, context, budget);
    readModulators (program, context, rawElements, parts);
    readStages (program, context, rawElements, parts);

    addMessageLine (texts::executing);
    auto& stretch = *parts.timeStretch;
    const ElementRoles roles { .stretched = stretch.isActive() && stretch.targetIndex() < lastElement()
                                                ? stretch.targetIndex()
                                                : -1,
                               .isHybrid = isHybrid() };
    elements.firstVectorRate = elements.secondVectorRate = sampleRate;
    if (! parts.inUse.gainPadProgram)
        buildImpulseElements (program, context, roles, budget, elements);

    // Gives the signals their values without advancing time, so that the first mix is the right one.
    tickModulators (false, 0, 0, 0, true, true);
    if (const auto& target = element (roles.stretched); target.active)
        stretch.attach (target.node);
    elements.start();
}

void ProgramChain::readHeader (const Section& program, LoadOptions options)
{
    header = readProgramHeader (program);
    if (options.applyForcedRate && header.forceRate >= kLowestForcedRate
        && header.forceRate <= kHighestForcedRate)
        sampleRate = header.forceRate;

    bindHeaderSources();
    kernelTimer = KernelTimer (timeToSamples (header.kernelProgramRate, sampleRate));
    readHostParameters (program, settings, options.keepParameters && ! header.forceMemory, parts);

    if (syncBank.isSet() && header.syncInitBegin >= 0)
        syncBank->resetEntries ({ header.syncInitBegin, header.syncInitEnd });
}
} // namespace vorlan
