// A processor's commands.
#include "engine/processor/configuration/setup_writer.h"
#include "engine/processor/properties/places.h"
#include "engine/runtime/files/folders.h"
#include "engine/runtime/log/engine_log.h"

namespace vorlan::properties
{
namespace
{
void resetBuffers (CorePrcs& p)
{
    if (p.gate.isStandby())
        return;

    const AudioGate::Pause pause (p.gate);
    p.dispatch.resetBuffers();
}

void swapPrms (CorePrcs& p, At i)
{
    const auto first = p.program.prmRef (i.first), second = p.program.prmRef (i.second);
    p.program.setPrm (i.first, second);
    p.program.setPrm (i.second, first);
    p.hostControls.bindHostParameters();
}

void rebuildPresetTree (CorePrcs& p)
{
    auto* presets = p.libraries.presets.get();
    if (presets == nullptr)
        return;

    presets->buildCategoryTree (true, p.settings.presetsMenuType);
    presets->sortCategoryTree();
    if (engineLogWants (3))
        engineLog ({ "CorePrcs memory presets rebuilds:\n", presets->listingText() }, 7, 3);
}

constexpr Command table[] = {
    // The processor
    { CommandId::saveSetup, held,
      [] (CorePrcs& p) { saveSetup (p.configuration, p.midiMap, p.status.tempo); } },
    { CommandId::resetBuffers, afterBoot, [] (CorePrcs& p) { resetBuffers (p); } },
    { CommandId::updateExternalDelay, [] (CorePrcs& p) { p.compensation.updateExternalDelay(); } },
    { CommandId::applyChunkBuffer, [] (CorePrcs& p) { p.chunk.applyLastChunk(); } },
    { CommandId::clearMessages, [] (CorePrcs& p) { p.messageLines->clear(); } },
    { CommandId::resetStore, [] (CorePrcs& p) { p.batch.store.reset(); } },
    { CommandId::rebuildCombinations, [] (CorePrcs& p) { p.combinations.rebuild(); } },
    { CommandId::listFolder, held,
      [] (CorePrcs& p)
      { p.kept.listingNames = listDirectory (p.kept.listingFolder, p.kept.listingPattern); } },

    // The program. The block step doesn't use PRMs, so programLock is enough for them.
    { CommandId::applyEvf, edit | eachEvf, [] (CorePrcs& p, At i) { evf (p, i).reconfigure(); } },
    { CommandId::applyDnm, edit | eachDnm, [] (CorePrcs& p, At i) { dnm (p, i).applyEdits(); } },
    { CommandId::applyEnv, edit | eachEnv, [] (CorePrcs& p, At i) { env (p, i).applyEdits(); } },
    { CommandId::evaluatePrm, afterBoot | held | eachPrm, [] (CorePrcs& p, At i) { prm (p, i).evaluate(); } },
    { CommandId::evaluateAllPrms, afterBoot | held, [] (CorePrcs& p) { p.clock.evaluateUserParameters(); } },
    { CommandId::swapPrms, held | eachPrm | below (0, ProgramComponents::kPrmCount),
      [] (CorePrcs& p, At i) { swapPrms (p, i); } },
    { CommandId::refreshUserParameters, [] (CorePrcs& p) { p.clock.refreshUserParameters(); } },
    { CommandId::tickModulators, [] (CorePrcs& p) { p.clock.requestTick(); } },
    { CommandId::restartMixRate, [] (CorePrcs& p) { p.clock.restartMixCycles(); } },

    // Libraries
    { CommandId::saveListCount, ofLibrary<&ProgramLibrary::saveCategoryFilter> },
    { CommandId::restoreListCount, ofLibrary<&ProgramLibrary::restoreCategoryFilter> },
    { CommandId::rebuildProgramTree,
      [] (CorePrcs& p)
      {
          library (p).buildCategoryTree (false, 0);
          library (p).sortCategoryTree();
      } },
    { CommandId::rebuildPresetTree, [] (CorePrcs& p) { rebuildPresetTree (p); } },
};
} // namespace

std::span<const Command> tableOf (CommandId)
{
    return table;
}
} // namespace vorlan::properties
