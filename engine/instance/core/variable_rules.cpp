// How a core answers each variable from its slots: the tables of all typed calls.
#include "engine/instance/core/variable_rules.h"

#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
// A typed call with its arguments, which a rule can put to any slot. `member` is the function of
// EngineVariables that it calls there.
template <typename VariableId, auto member, typename... Value>
struct Call;

// The form without a value serves the getters and the commands. What it returns is what the member
// returns, so it is void for a command.
template <typename VariableId, auto member>
struct Call<VariableId, member>
{
    auto operator() (EngineVariables& processor) const { return (processor.*member) (id, address); }

    // Calls are built from braces as core, id, address and value, so the order of these fields
    // matters. A rule reaches the slots, the rack and the stored texts through `core`.
    const VariableRules& core;
    VariableId id;
    VariableAddress address;
};

// The form for setters. It returns nothing, by which `asUsual` knows that it may go to several
// slots.
template <typename VariableId, auto member, typename Value>
struct Call<VariableId, member, Value>
{
    void operator() (EngineVariables& processor) const { (processor.*member) (id, value, address); }

    const VariableRules& core;
    VariableId id;
    VariableAddress address;
    // For texts this is a reference to the caller's string, so a call must not be kept beyond the
    // typed call that made it.
    Value value;
};

using GetBool = Call<BoolId, &EngineVariables::getbb>;
using GetDouble = Call<DoubleId, &EngineVariables::getbd>;
using GetLong = Call<LongId, &EngineVariables::getbl>;
using GetInt = Call<IntId, &EngineVariables::getbi>;
using GetShort = Call<ShortId, &EngineVariables::getbh>;
using GetText = Call<TextId, &EngineVariables::getbs>;
using SetBool = Call<BoolId, &EngineVariables::setbb, bool>;
using SetDouble = Call<DoubleId, &EngineVariables::setbd, double>;
using SetLong = Call<LongId, &EngineVariables::setbl, std::int32_t>;
using SetInt = Call<IntId, &EngineVariables::setbi, std::int32_t>;
using SetShort = Call<ShortId, &EngineVariables::setbh, std::int16_t>;
using SetText = Call<TextId, &EngineVariables::setbs, const CoreString&>;
using Command = Call<CommandId, &EngineVariables::setbv>;

// What a call gives for one slot, and so also what its rule has to return.
template <typename AnyCall>
using ResultOf = std::invoke_result_t<AnyCall, EngineVariables&>;

// The calls to which a row of the tables applies.
enum Scope
{
    // Even when the address names an instance.
    always,
    // Only when the instance is negative, which means the core as a whole.
    coreLevel,
    // As before, but only if the address also has a pair. Rules that dereference the pair without
    // a test depend on this scope.
    coreLevelWithPair
};

template <typename AnyCall>
struct Row
{
    decltype (AnyCall::id) id;
    Scope scope;
    // A plain function pointer, so a lambda in a table can't capture; all that a rule needs has to
    // come with the call.
    ResultOf<AnyCall> (*rule) (const AnyCall&);
};

// The rules that serve several families.

constexpr auto firstSlot = [] (const auto& call) { return call (call.core.slots.processorAt (0)); };
// The slot that was added last, not one that a user has picked.
constexpr auto currentSlot = [] (const auto& call) { return call (call.core.slots.current()); };
constexpr auto everySlot = [] (const auto& call) { call.core.slots.forEach (call); };

// What happens to a variable without a matching row. With three slots, a setter for instance -1
// reaches all three, while a getter for -1 asks slot 0, since `processorAt` clamps the index.
// Instance 7 reaches slot 2 either way.
template <typename AnyCall>
ResultOf<AnyCall> asUsual (const AnyCall& call)
{
    if constexpr (std::is_void_v<ResultOf<AnyCall>>)
        if (call.address.instance < 0)
            return everySlot (call);
    return call (call.core.slots.processorAt (call.address.instance));
}

// Looks the id up and falls back to `asUsual` if there is no row or its scope doesn't fit. The
// search stops at the first match, so a second row for the same id would have no effect.
template <typename AnyCall, std::size_t rowCount>
ResultOf<AnyCall> byTable (const Row<AnyCall> (&rows)[rowCount], const AnyCall& call)
{
    const auto row = std::ranges::find (rows, call.id, &Row<AnyCall>::id);
    const auto counts = [&] (Scope scope)
    { return scope == always || (call.address.instance < 0 && (scope == coreLevel || call.address.pair)); };
    // The end is tested first, as `row->scope` can't be read there. Asking for `bypass` with
    // instance 1 finds a row, but one for the core level, and so goes to slot 1 alone.
    return row != std::end (rows) && counts (row->scope) ? row->rule (call) : asUsual (call);
}

// Every slot is asked, since some variables are cleared by reading.
template <typename AnyCall, typename Result, typename Combine>
Result fold (const AnyCall& call, Result result, Combine combine)
{
    // The slot's answer is an argument of `combine`, so it is fetched even when the result is
    // already settled. The slots are asked in ascending order, on which rules that prefer the
    // first or last answer depend.
    call.core.slots.forEach ([&] (EngineVariables& processor)
                             { result = combine (result, call (processor)); });
    return result;
}

// The floor is the result when no slot answers higher: answers of -5 and -3 with a floor of -1
// give -1.
template <std::int32_t floor, typename AnyCall>
std::int32_t highest (const AnyCall& call)
{
    return fold (call, floor, std::ranges::max);
}

// Without a pair the index is -1, which the stored texts treat as out of range: reading gives the
// empty text and writing does nothing.
int indexOf (const VariableAddress& address)
{
    return address.pair ? address.pair->first : -1;
}

// Truth values.

bool anyTrue (const GetBool& call)
{
    // The function object evaluates both operands, unlike the `||` operator, so a true answer
    // doesn't end the round.
    return fold (call, false, std::logical_or());
}

bool allTrue (const GetBool& call)
{
    // It starts from true, so a single false answer decides.
    return fold (call, true, std::logical_and());
}

// Slots that can't be bypassed would give a misleading state, so they are passed over. If slot 0
// has `noBypass` and slot 1 hasn't, slot 1 answers. When no slot can be bypassed, the answer is
// false.
bool firstThatCanBeBypassed (const GetBool& call)
{
    for (int index = 0; index < call.core.slots.count(); ++index)
        if (auto& processor = call.core.slots.processorAt (index); ! processor.getbb (BoolId::noBypass))
            return call (processor);
    return false;
}

bool routedItem (const GetBool& call)
{
    // The pair is dereferenced untested, so this belongs only in rows with `coreLevelWithPair`.
    return call.core.routing.itemFlag (call.id, *call.address.pair);
}

// Rows marked `always` ignore the instance in the address: `categoryIsLeaf` for instance 0 still
// asks the last slot. Reading `popupChanged` also resets it, so only one reader learns of a
// change.
constexpr Row<GetBool> kBoolGets[] {
    { BoolId::categoryIsLeaf, always, currentSlot },
    { BoolId::presetCategoryIsLeaf, always, firstSlot },
    { BoolId::pollFirstMeters, always, firstSlot },
    { BoolId::popupChanged, always, [] (auto& call) { return call.core.stored.takePopupChanged(); } },
    { BoolId::pollMeters, coreLevel, anyTrue },
    { BoolId::overloadShown, coreLevel, anyTrue },
    { BoolId::sideChainActive, coreLevel, anyTrue },
    { BoolId::takeRateConversionRequest, coreLevel, anyTrue },
    { BoolId::bootPending, coreLevel, anyTrue },
    { BoolId::marked, coreLevel, anyTrue },
    { BoolId::routingFound, coreLevel, anyTrue },
    { BoolId::applyListFile, coreLevel, anyTrue },
    { BoolId::reloadListFile, coreLevel, anyTrue },
    { BoolId::completeBoot, coreLevel, anyTrue },
    { BoolId::refreshLastChunk, coreLevel, anyTrue },
    { BoolId::carbonCopy, coreLevel, anyTrue },
    { BoolId::channelFunctionsChanged, coreLevel, anyTrue },
    { BoolId::loadFinished, coreLevel, allTrue },
    { BoolId::filesLoadedOrIdle, coreLevel, allTrue },
    { BoolId::runBatchStep, coreLevel,
      [] (auto& call) { return call.core.slots.runBatchStep (call.address); } },
    { BoolId::bypass, coreLevel, firstThatCanBeBypassed },
    { BoolId::combinationHasItem, coreLevelWithPair, routedItem },
    { BoolId::combinationsEnabled, coreLevelWithPair, routedItem },
};

// Reaches all slots even if the address names one. The address is handed on as it came.
void allAtOnce (const SetBool& call)
{
    call.core.slots.broadcast (call.id, call.value, call.address);
}

// The rack has its flag before any processor hears of the change. The flag is set for a named
// instance too, while the processors are then reached as usual. The setter is a template argument,
// so that each row gets a plain function of its own.
template <void (ProcessorRack::*setFlag) (bool)>
void rackFlagFirst (const SetBool& call)
{
    (call.core.rack.*setFlag) (call.value);
    asUsual (call);
}

// Truth values without a row here go through `asUsual`, which calls the slots one after the other,
// not through the workers.
constexpr Row<SetBool> kBoolSets[] {
    { BoolId::bootStep, always, allAtOnce },
    { BoolId::bypass, always, allAtOnce },
    { BoolId::rackSilent, always, rackFlagFirst<&ProcessorRack::setSilent> },
    { BoolId::rackDelayOnly, always, rackFlagFirst<&ProcessorRack::setDelayOnly> },
};

// Real numbers.

double mainMetersOfFirstSlot (const GetDouble& call)
{
    constexpr int kMainMeters = 4;
    const int meter = indexOf (call.address);
    // Meters 0 to 3 come from slot 0 whatever the instance. Meter 4 and up, or an address without
    // a pair, go to the addressed slot.
    return meter >= 0 && meter < kMainMeters ? firstSlot (call) : asUsual (call);
}

double routedValue (const GetDouble& call)
{
    return call.core.routing.value (call.id, *call.address.pair);
}

// With a negative instance and a pair, the parameter ids are answered by the routing; with a named
// instance the same ids go straight to that slot.
constexpr Row<GetDouble> kDoubleGets[] {
    { DoubleId::meterLevel, always, mainMetersOfFirstSlot },
    { DoubleId::gainOut, coreLevel, currentSlot },
    { DoubleId::parameter, coreLevelWithPair, routedValue },
    { DoubleId::parameterBase, coreLevelWithPair, routedValue },
    { DoubleId::parameterPlain, coreLevelWithPair, routedValue },
    { DoubleId::parameterBasePlain, coreLevelWithPair, routedValue },
    { DoubleId::parameterBaseQuiet, coreLevelWithPair, routedValue },
    { DoubleId::parameterAuxiliary, coreLevelWithPair, routedValue },
    { DoubleId::routedMeterLevel, coreLevelWithPair,
      [] (auto& call) { return call.core.routing.meterLevel (*call.address.pair); } },
    { DoubleId::auxLevel, coreLevelWithPair,
      [] (auto& call) { return call.core.routing.highestAuxLevel (*call.address.pair); } },
};

void routeValue (const SetDouble& call)
{
    call.core.routing.setValue (call.id, call.value, *call.address.pair);
}

// The two ids that end in `Active` have rows only for writing; reading them goes the usual way.
constexpr Row<SetDouble> kDoubleSets[] {
    { DoubleId::parameter, coreLevelWithPair, routeValue },
    { DoubleId::parameterBase, coreLevelWithPair, routeValue },
    { DoubleId::parameterPlain, coreLevelWithPair, routeValue },
    { DoubleId::parameterBasePlain, coreLevelWithPair, routeValue },
    { DoubleId::parameterPlainActive, coreLevelWithPair, routeValue },
    { DoubleId::parameterBasePlainActive, coreLevelWithPair, routeValue },
    { DoubleId::parameterBaseQuiet, coreLevelWithPair, routeValue },
    { DoubleId::parameterAuxiliary, coreLevelWithPair, routeValue },
};

// Whole numbers.

std::int32_t knownLatency (const GetLong& call)
{
    // A cached value of 0 or less counts as not known, and the sum is worked out instead. The
    // plain `latency` variable skips the cache and asks for the sum each time.
    const auto cached = call.core.rack.cachedLatency();
    return cached > 0 ? cached : call.core.rack.latencySum();
}

constexpr Row<GetLong> kLongGets[] {
    { LongId::latency, coreLevel, [] (auto& call) { return call.core.rack.latencySum(); } },
    { LongId::tailLength, coreLevel, highest<0> },
    { LongId::rackTotalLatency, coreLevel, knownLatency },
};

// A later slot overrides an earlier one: answers of 0, 5, 3 and 0 give 3. The result is 0 only
// when all slots answer 0.
std::int16_t lastNonZero (const GetShort& call)
{
    return fold (call, std::int16_t (0), [] (auto last, auto answer) { return answer != 0 ? answer : last; });
}

constexpr Row<GetShort> kShortGets[] {
    { ShortId::requestSlot, always, lastNonZero },
    { ShortId::instanceCount, coreLevel, [] (auto& call) { return std::int16_t (call.core.slots.count()); } },
    { ShortId::programGroup, coreLevelWithPair,
      [] (auto& call) { return call.core.routing.programGroup (*call.address.pair); } },
};

std::int32_t sum (const GetInt& call)
{
    // The total is kept in 64 bits, so that adding the slots' values can't overflow on the way. It
    // is narrowed once, at the end.
    return std::int32_t (fold (call, std::int64_t (0), std::plus()));
}

// The stored text counts from 1, so that "0" can stand for none.
std::int32_t saveLocation (const GetInt& call)
{
    // A stored location wins over the processors, which aren't asked then: "8" gives 7. The
    // subtraction is done in 64 bits, so that the lowest number can't overflow.
    if (const auto stored = call.core.stored.meta (StoredTexts::kSaveLocation); stored != texts::none)
        return std::int32_t (std::int64_t (stored.toInt()) - 1);

    // A single -2 outweighs all other answers: 5, -2 and 7 give -2. A plain maximum would lose it.
    // Without one the highest answer counts, and at least -1.
    constexpr std::int32_t kBooting = -2;
    return fold (call, -1,
                 [] (auto result, auto answer)
                 { return result == kBooting || answer == kBooting ? kBooting : std::max (result, answer); });
}

constexpr Row<GetInt> kIntGets[] {
    { IntId::categoryChildCount, always, currentSlot },
    { IntId::dataFolderCount, always, currentSlot },
    { IntId::currentLocation, coreLevelWithPair,
      [] (auto& call) { return call.core.routing.itemLocation (*call.address.pair); } },
    { IntId::processingLoad, coreLevel, sum },
    { IntId::refreshLocation, coreLevel, highest<-1> },
    { IntId::saveLocation, coreLevel, saveLocation },
};

void setSampleRate (const SetInt& call)
{
    // The analysis gets the rate in any case; the processors get it only if the core forwards it,
    // and then all of them do, even when the address names one.
    call.core.analysis.setSampleRate (call.value);
    if (call.core.forwardsSampleRate)
        everySlot (call);
}

// Where the channel names no slot, each processor's own "MIDICHANNEL" decides.
void toSlotOfChannel (const SetInt& call)
{
    // The pair's second number is taken as a 16-bit slot index. With three slots, channel 1
    // reaches slot 1 only, while 3 or -1 reaches all of them.
    const int channel = std::int16_t (call.address.pair->second);
    call.core.slots.isValid (channel) ? call (call.core.slots.processorAt (channel)) : everySlot (call);
}

void setSaveLocation (const SetInt& call)
{
    // The counterpart of `saveLocation`: 7 is stored as "8", which reads back as 7. Adding in 64
    // bits keeps the highest number from overflowing. Negative values are for the processors and
    // aren't stored.
    if (call.value >= 0)
        call.core.stored.setMeta (StoredTexts::kSaveLocation, std::to_string (std::int64_t (call.value) + 1));
    else
        everySlot (call);
}

// Both tree selections write to the slot that the matching getters read: the last one for
// `selectCategoryChild`, slot 0 for `selectPresetCategoryChild`.
constexpr Row<SetInt> kIntSets[] {
    { IntId::hostSampleRate, always, setSampleRate },
    { IntId::selectCategoryChild, always, currentSlot },
    { IntId::selectPresetCategoryChild, always, firstSlot },
    { IntId::midiEvent, coreLevelWithPair, toSlotOfChannel },
    { IntId::combinationEntry, coreLevel,
      [] (auto& call) { call.core.routing.addCombinationEntry (call.value, call.address); } },
    { IntId::saveLocation, coreLevel, setSaveLocation },
};

// Texts.

CoreString emptyIfUnset (const CoreString& text)
{
    // Turns the "0" of an unset text into the empty text for `meta` and `popupMenu`. `storedMeta`
    // leaves it out and so shows the "0" itself.
    return text == texts::none ? "" : text;
}

// The stored text wins over slot 0, even if it is empty; only "0" lets the processor answer.
template <int index>
CoreString metaOrFirstSlot (const GetText& call)
{
    const auto stored = call.core.stored.meta (index);
    return stored != texts::none ? stored : firstSlot (call);
}

// The first slot with a name wins: if slot 0 answers with the null keyword, slot 1 with "A" and
// slot 2 with "B", the result is "A". If none has a name, the null keyword itself is returned.
CoreString firstNotNull (const GetText& call)
{
    return fold (call, CoreString (texts::nullKeyword),
                 [] (const CoreString& first, const CoreString& answer)
                 { return first != texts::nullKeyword ? first : answer; });
}

CoreString routedText (const GetText& call)
{
    return call.core.routing.text (call.id, *call.address.pair);
}

constexpr Row<GetText> kTextGets[] {
    { TextId::locationFileName, always, currentSlot },
    { TextId::locationDescription, always, currentSlot },
    { TextId::categoryName, always, currentSlot },
    { TextId::categoryDisplayName, always, currentSlot },
    { TextId::locationVendorName, always, currentSlot },
    { TextId::dataFolder, always, currentSlot },
    { TextId::presetName, always, firstSlot },
    { TextId::presetDocument, always, firstSlot },
    { TextId::presetCategoryTree, always, firstSlot },
    { TextId::presetCategoryName, always, firstSlot },
    { TextId::presetCategoryDisplayName, always, firstSlot },
    { TextId::saveName, always, metaOrFirstSlot<StoredTexts::kSaveName> },
    { TextId::group, always, metaOrFirstSlot<StoredTexts::kGroup> },
    { TextId::analysisProgram, always, [] (auto& call) { return call.core.analysis.result(); } },
    { TextId::meta, always,
      [] (auto& call) { return emptyIfUnset (call.core.stored.meta (indexOf (call.address))); } },
    { TextId::storedMeta, always,
      [] (auto& call) { return call.core.stored.meta (indexOf (call.address)); } },
    { TextId::routingName, always, firstNotNull },
    { TextId::popupMenu, always,
      [] (auto& call) { return emptyIfUnset (call.core.stored.popupMenu (indexOf (call.address))); } },
    { TextId::parameterLabel, coreLevelWithPair, routedText },
    { TextId::parameterDisplay, coreLevelWithPair, routedText },
    { TextId::parameterUnit, coreLevelWithPair, routedText },
};

// The text stays in the core and reaches no processor. Writing "0" makes the text unset again,
// after which `metaOrFirstSlot` reads from slot 0.
template <int index>
void toMeta (const SetText& call)
{
    call.core.stored.setMeta (index, call.value);
}

void routeAction (const SetText& call)
{
    call.core.routing.storeAction (call.id, call.value, *call.address.pair);
}

// The `always` rows for the stored texts must match those in `kTextGets`; otherwise a text written
// for a named instance would be read from somewhere else.
constexpr Row<SetText> kTextSets[] {
    { TextId::addDataFolder, always, currentSlot },
    { TextId::removeDataFolder, always, currentSlot },
    { TextId::saveName, always, toMeta<StoredTexts::kSaveName> },
    { TextId::group, always, toMeta<StoredTexts::kGroup> },
    { TextId::analysisProgram, always, [] (auto& call) { call.core.analysis.selectProgram (call.value); } },
    { TextId::meta, always,
      [] (auto& call) { call.core.stored.setMeta (indexOf (call.address), call.value); } },
    { TextId::popupMenu, always,
      [] (auto& call) { call.core.stored.setPopupMenu (indexOf (call.address), call.value); } },
    { TextId::storeKey, coreLevelWithPair, routeAction },
    { TextId::storeValue, coreLevelWithPair, routeAction },
};

// Commands.

void bypassAllFirst (const Command& call)
{
    // All slots are bypassed before the command itself runs, even if that goes to a single
    // instance, because `broadcast` returns only when each slot has been served.
    call.core.slots.broadcast (BoolId::bypass, true, {});
    asUsual (call);
}

constexpr Row<Command> kCommands[] {
    { CommandId::bypassAll, always, bypassAllFirst },
    { CommandId::rebuildProgramTree, always, currentSlot },
    { CommandId::rebuildPresetTree, always, firstSlot },
    { CommandId::refreshRouteLinks, always, [] (auto& call) { call.core.slots.refreshRouteLinks(); } },
};
} // namespace

bool VariableRules::get (BoolId id, VariableAddress address) const
{
    // The braces take no part in template deduction: the table alone fixes the type of call that
    // they build. The same holds for the other typed calls below.
    return byTable (kBoolGets, { *this, id, address });
}

double VariableRules::get (DoubleId id, VariableAddress address) const
{
    return byTable (kDoubleGets, { *this, id, address });
}

std::int32_t VariableRules::get (LongId id, VariableAddress address) const
{
    return byTable (kLongGets, { *this, id, address });
}

std::int32_t VariableRules::get (IntId id, VariableAddress address) const
{
    return byTable (kIntGets, { *this, id, address });
}

std::int16_t VariableRules::get (ShortId id, VariableAddress address) const
{
    return byTable (kShortGets, { *this, id, address });
}

CoreString VariableRules::get (TextId id, VariableAddress address) const
{
    return byTable (kTextGets, { *this, id, address });
}

void VariableRules::get (BoolId id, PropertyArrays& list, std::int16_t instance) const
{
    // The combination flags are asked for one by one, so each entry follows the same rule as a
    // single call. An entry that isn't selected is false without being asked. `selection` must be
    // at least as long as `values`.
    if (id == BoolId::combinationHasItem || id == BoolId::combinationsEnabled)
        for (std::size_t i = 0; i < list.values.size(); ++i)
            list.values[i] = list.selection[i] != 0 && get (id, element (int (i)).inInstance (instance));
    else if (id == BoolId::parameterChanged && instance < 0)
        routing.findChanged (list);
    else
        slots.processorAt (instance).getab (id, list);
}

void VariableRules::set (BoolId id, bool value, VariableAddress address) const
{
    byTable (kBoolSets, { *this, id, address, value });
}

void VariableRules::set (DoubleId id, double value, VariableAddress address) const
{
    byTable (kDoubleSets, { *this, id, address, value });
}

void VariableRules::set (LongId id, std::int32_t value, VariableAddress address) const
{
    // There is no table for writing this type, so a negative instance reaches every slot and any
    // other the nearest one.
    asUsual (SetLong { *this, id, address, value });
}

void VariableRules::set (IntId id, std::int32_t value, VariableAddress address) const
{
    byTable (kIntSets, { *this, id, address, value });
}

void VariableRules::set (ShortId id, std::int16_t value, VariableAddress address) const
{
    // As for `LongId`: no variable of this type has a rule of its own for writing.
    asUsual (SetShort { *this, id, address, value });
}

void VariableRules::set (TextId id, const CoreString& value, VariableAddress address) const
{
    byTable (kTextSets, { *this, id, address, value });
}

void VariableRules::run (CommandId id, VariableAddress address) const
{
    byTable (kCommands, { *this, id, address });
}
} // namespace vorlan
