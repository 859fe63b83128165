// An instance's own processors, the rack that strings them together, and their variables.
#include "engine/instance/core/local_engine.h"

#include "engine/instance/core/hosted_setup.h"
#include "engine/instance/core/state_document.h"

namespace vorlan
{
namespace
{
using Exclusive = CoreRwLock::WriteHold;

ProcessorArguments withSyncBus (ProcessorArguments arguments)
{
    arguments.syncBusBank = CoreRef<SyncBusBank>::make (arguments.pool);
    return arguments;
}

// For the audio thread. False, and nothing is done, during a rebuild.
template <typename Action>
bool tryWithPermit (CoreRwLock& lock, Action&& action)
{
    if (! lock.tryLockRead())
        return false;

    const std::unique_ptr<CoreRwLock, decltype ([] (CoreRwLock* held) { held->unlockRead(); })> permit (
        &lock);
    action();
    return true;
}

AudioAnalysis analysisFor (EngineVariables& first, const CoreRef<CorePool>& pool)
{
    return { first.getbs (TextId::dlPresetFolder), first.getbi (IntId::dlThreshold),
             first.getbi (IntId::dlWindow), pool };
}
} // namespace

LocalEngine::LocalEngine (ProcessorArguments given, ProcessorFactory factoryToUse)
    : arguments (withSyncBus (std::move (given))), factory (std::move (factoryToUse)), rack (arguments.pool),
      analysis (analysisFor (*addProcessor(), arguments.pool)), rules {
          slots, rack, routing, stored, analysis, slots.current().getbb (BoolId::dynamicRateConversion)
      }
{
    if (analysis.isEnabled())
        rack.setAnalysis (&analysis);

    auto& first = slots.current();
    if (first.getbb (BoolId::connectRemoteEngine) && arguments.configFileName != texts::none)
        connector.connect (first.getbs (TextId::remoteEngineAddress),
                           first.getbs (TextId::remoteEnginePort).toInt());
}

CoreRef<EngineVariables> LocalEngine::addProcessor()
{
    auto own = arguments;
    own.setupNumber = slots.count() + 1;
    auto slot = std::make_unique<ProcessorSlot> (factory (own), slots.count());
    auto processor = slot->processor.variables;

    const Exclusive held (sharedLock);
    slots.addSlot (std::move (slot));
    return processor;
}

void LocalEngine::setControlMap (CoreRef<ControlMapTables> tables)
{
    const Exclusive held (sharedLock);
    routing.setTables (std::move (tables));
}

void LocalEngine::process (const AudioCall& call)
{
    if (! tryWithPermit (sharedLock, [&] { rack.process (call); }))
        ProcessorRack::clearOutputs (call);
}

bool LocalEngine::getbb (BoolId id, VariableAddress address)
{
    if (id != BoolId::reorderSlots && id != BoolId::applyGridOrder)
        return get<bool> (id, address);

    const Exclusive held (sharedLock);
    id == BoolId::reorderSlots ? slots.reorder() : slots.applyGridOrder();
    return true;
}

std::int32_t LocalEngine::getbl (LongId id, VariableAddress address)
{
    if (id != LongId::latency)
        return get<std::int32_t> (id, address);

    auto latency = std::max (rack.cachedLatency(), 0);
    tryWithPermit (sharedLock, [&] { latency = rules.get (id, address); });
    return latency;
}

void LocalEngine::getab (BoolId id, PropertyArrays& list, std::int16_t instance)
{
    const Permit held (sharedLock);
    rules.get (id, list, instance);
}

void LocalEngine::setbv (CommandId id, VariableAddress address)
{
    if (id == CommandId::handOverNestedState)
        handOverNestedState();
    else if (id == CommandId::reloadSetup)
        reloadSetup();

    const Permit held (sharedLock);
    rules.run (id, address);
}

void LocalEngine::setMeterTypeAll (std::int16_t type)
{
    const Permit held (sharedLock);
    for (int index = 0; index < slots.count(); ++index)
        slots.slotAt (index).processor.applyMeterType (type);
}

CoreString LocalEngine::getck (bool lazy, bool skipPopups)
{
    const Permit held (sharedLock);
    return writeStateDocument (slots, stored, lazy, skipPopups);
}

void LocalEngine::setck (std::string_view bytes, bool delayed)
{
    if (bytes.size() <= StateDocument::kMostBytes)
        restoreState (StateDocument (bytes), delayed, true);
}

void LocalEngine::restoreState (const StateDocument& state, bool delayed, bool mayReload)
{
    if (const auto* setup = state.setup())
        stored.readFrom (*setup);

    if (state.holdsHostedSetup() && mayReload)
    {
        restoreChunks (state, &StateDocument::chunksForHost, delayed);
        reloadSetup();
    }
    restoreChunks (state, &StateDocument::chunks, delayed);
    applyPendingReorder (*this);
}

void LocalEngine::restoreChunks (const StateDocument& state,
                                 std::vector<CoreString> (StateDocument::*pick) (int) const, bool delayed)
{
    const Permit held (sharedLock);
    slots.restoreChunks ((state.*pick) (slots.count()), delayed);
    for (int index = slots.count() - 1; index >= 0; --index)
        slots.processorAt (index).setbv (CommandId::tickModulators);
}

void LocalEngine::reloadSetup()
{
    SlotProcessor host;
    {
        const Permit held (sharedLock);
        host = slots.slotAt (slots.count() - 1).processor;
    }

    const bool hostsSetup = host.variables->getbb (BoolId::pluginProgram);
    if (! hostsSetup && slots.count() <= 1)
        return;

    // The old slots play on while the new ones boot, and die after the audio has come back.
    auto changing = buildSlotsAround (host, hostsSetup, factory, arguments);
    {
        const Exclusive held (sharedLock);
        host.variables->setbb (BoolId::hostedSetupChanged, false);
        arguments.syncBusBank->resetEntries ({ 0, SyncBusBank::kEntryCount - 1 });
        changing = slots.replaceSlots (std::move (changing));
        slots.applyGridOrder();
    }
    changing.clear();

    if (const auto nested = hostsSetup ? nestedStateIn (host.variables->getck (false)) : std::nullopt)
        restoreState (StateDocument (*nested), false, false);
}

void LocalEngine::handOverNestedState()
{
    if (const auto nested = slots.count() > 1 ? nestOuterState (getck (false, false)) : std::nullopt)
    {
        const Permit held (sharedLock);
        slots.processorAt (nested->hostingSlot).setbs (TextId::locationDocument, nested->hostChunk);
    }
}

void applyPendingReorder (EngineVariables& engine)
{
    if (! engine.getbb (BoolId::routingFound))
        return;

    if (const auto name = engine.getbs (TextId::routingName); name != texts::nullKeyword)
    {
        engine.setbs (TextId::routingName, name);
        engine.getbb (BoolId::reorderSlots);
    }
    engine.setbb (BoolId::routingFound, false);
}
} // namespace vorlan
