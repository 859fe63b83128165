// The heart of an engine instance: its processors, the rack that strings them together, and their variables.
#include "engine/instance/core/engine_core.h"

#include "engine/instance/core/hosted_setup.h"
#include "engine/instance/core/state_document.h"

namespace vorlan
{
namespace
{
using Permit = CoreRwLock::ReadHold;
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

EngineCore::EngineCore (ProcessorArguments given, ProcessorFactory factoryToUse)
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

CoreRef<EngineVariables> EngineCore::addProcessor()
{
    auto own = arguments;
    own.setupNumber = slots.count() + 1;
    auto slot = std::make_unique<ProcessorSlot> (factory (own), slots.count());
    auto processor = slot->processor.variables;

    const Exclusive held (sharedLock);
    slots.addSlot (std::move (slot));
    return processor;
}

void EngineCore::setControlMap (CoreRef<ControlMapTables> tables)
{
    const Exclusive held (sharedLock);
    routing.setTables (std::move (tables));
}

void EngineCore::process (const AudioCall& call)
{
    if (auto* server = remote.load())
        return server->process (call);

    if (! tryWithPermit (sharedLock, [&] { rack.process (call); }))
        ProcessorRack::clearOutputs (call);
}

template <typename Id>
auto EngineCore::get (Id id, VariableAddress address)
{
    const Permit held (sharedLock);
    return rules.get (id, address);
}

template <typename Id, typename Value>
void EngineCore::set (Id id, const Value& value, VariableAddress address)
{
    const Permit held (sharedLock);
    rules.set (id, value, address);
}

bool EngineCore::getbb (BoolId id, VariableAddress address)
{
    if (auto* server = remote.load())
        return server->getbb (id, address);

    if (id != BoolId::reorderSlots && id != BoolId::applyGridOrder)
        return get (id, address);

    const Exclusive held (sharedLock);
    id == BoolId::reorderSlots ? slots.reorder() : slots.applyGridOrder();
    return true;
}

std::int32_t EngineCore::getbl (LongId id, VariableAddress address)
{
    if (auto* server = remote.load())
        return server->getbl (id, address);

    return id == LongId::latency ? localLatency (address) : get (id, address);
}

std::int32_t EngineCore::localLatency (VariableAddress address)
{
    auto latency = std::max (rack.cachedLatency(), 0);
    tryWithPermit (sharedLock, [&] { latency = rules.get (LongId::latency, address); });
    return latency;
}

double EngineCore::getbd (DoubleId id, VariableAddress address)
{
    if (auto* server = remote.load())
        return server->getbd (id, address);

    return get (id, address);
}

std::int32_t EngineCore::getbi (IntId id, VariableAddress address)
{
    if (auto* server = remote.load())
        return server->getbi (id, address);

    return get (id, address);
}

std::int16_t EngineCore::getbh (ShortId id, VariableAddress address)
{
    if (auto* server = remote.load())
        return server->getbh (id, address);

    return get (id, address);
}

CoreString EngineCore::getbs (TextId id, VariableAddress address)
{
    if (auto* server = remote.load())
        return server->getbs (id, address);

    return get (id, address);
}

void EngineCore::getab (BoolId id, PropertyArrays& list, std::int16_t instance)
{
    if (auto* server = remote.load())
        return server->getab (id, list, instance);

    const Permit held (sharedLock);
    rules.get (id, list, instance);
}

void EngineCore::getai (IntId id, IndexedValueList<std::int32_t>& list, std::int16_t instance)
{
    if (auto* server = remote.load())
        return server->getai (id, list, instance);

    EngineVariables::getai (id, list, instance);
}

void EngineCore::getad (DoubleId id, IndexedValueList<double>& list, std::int16_t instance)
{
    if (auto* server = remote.load())
        return server->getad (id, list, instance);

    EngineVariables::getad (id, list, instance);
}

void EngineCore::getah (ShortId id, IndexedValueList<std::int16_t>& list, std::int16_t instance)
{
    if (auto* server = remote.load())
        return server->getah (id, list, instance);

    EngineVariables::getah (id, list, instance);
}

void EngineCore::setbb (BoolId id, bool value, VariableAddress address)
{
    if (auto* server = remote.load())
        return server->setbb (id, value, address);

    set (id, value, address);
}

void EngineCore::setbd (DoubleId id, double value, VariableAddress address)
{
    if (auto* server = remote.load())
        return server->setbd (id, value, address);

    set (id, value, address);
}

void EngineCore::setbl (LongId id, std::int32_t value, VariableAddress address)
{
    if (auto* server = remote.load())
        return server->setbl (id, value, address);

    set (id, value, address);
}

void EngineCore::setbi (IntId id, std::int32_t value, VariableAddress address)
{
    if (auto* server = remote.load())
        return server->setbi (id, value, address);

    set (id, value, address);
}

void EngineCore::setbh (ShortId id, std::int16_t value, VariableAddress address)
{
    if (auto* server = remote.load())
        return server->setbh (id, value, address);

    set (id, value, address);
}

void EngineCore::setbs (TextId id, const CoreString& value, VariableAddress address)
{
    if (auto* server = remote.load())
        return server->setbs (id, value, address);

    set (id, value, address);
}

void EngineCore::setbv (CommandId id, VariableAddress address)
{
    if (auto* server = remote.load())
        return server->setbv (id, address);

    if (id == CommandId::handOverNestedState)
        handOverNestedState();
    else if (id == CommandId::reloadSetup)
        reloadSetup();

    const Permit held (sharedLock);
    rules.run (id, address);
}

void EngineCore::setMeterTypeAll (std::int16_t type)
{
    const Permit held (sharedLock);
    for (int index = 0; index < slots.count(); ++index)
        slots.slotAt (index).processor.applyMeterType (type);
}

void EngineCore::applyPendingReorder()
{
    if (! getbb (BoolId::routingFound))
        return;

    if (const auto name = getbs (TextId::routingName); name != texts::nullKeyword)
    {
        setbs (TextId::routingName, name);
        getbb (BoolId::reorderSlots);
    }
    setbb (BoolId::routingFound, false);
}

CoreString EngineCore::getck (bool lazy, bool skipPopups)
{
    if (auto* server = remote.load())
        return server->getck (lazy, skipPopups);

    const Permit held (sharedLock);
    return writeStateDocument (slots, stored, lazy, skipPopups);
}

std::string_view EngineCore::stateChunk (bool lazy)
{
    auto state = getck (lazy);

    const CoreLock::Hold held (stateBufferLock);
    stateBuffer = std::move (state);
    return { stateBuffer.text(), stateBuffer.isEmpty() ? 0 : stateBuffer.view().size() + 1 };
}

void EngineCore::setck (std::string_view bytes, bool delayed)
{
    if (auto* server = remote.load())
        return server->setck (bytes, delayed);

    if (bytes.size() <= StateDocument::kMostBytes)
        restoreState (StateDocument (bytes), delayed, true);
}

void EngineCore::restoreState (const StateDocument& state, bool delayed, bool mayReload)
{
    if (const auto* setup = state.setup())
        stored.readFrom (*setup);

    if (state.holdsHostedSetup() && mayReload)
    {
        restoreChunks (state, &StateDocument::chunksForHost, delayed);
        reloadSetup();
    }
    restoreChunks (state, &StateDocument::chunks, delayed);
    applyPendingReorder();
}

void EngineCore::restoreChunks (const StateDocument& state,
                                std::vector<CoreString> (StateDocument::*pick) (int) const, bool delayed)
{
    const Permit held (sharedLock);
    slots.restoreChunks ((state.*pick) (slots.count()), delayed);
    for (int index = slots.count() - 1; index >= 0; --index)
        slots.processorAt (index).setbv (CommandId::tickModulators);
}

void EngineCore::reloadSetup()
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

void EngineCore::handOverNestedState()
{
    if (const auto nested = slots.count() > 1 ? nestOuterState (getck (false)) : std::nullopt)
    {
        const Permit held (sharedLock);
        slots.processorAt (nested->hostingSlot).setbs (TextId::locationDocument, nested->hostChunk);
    }
}
} // namespace vorlan
