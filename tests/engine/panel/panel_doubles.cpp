// A core and a host for the panel's tests.
#include "tests/engine/panel/panel_doubles.h"

#include "engine/runtime/engine_error.h"
#include "platform/number_text.h"

#include <algorithm>

namespace test
{
namespace
{
// Stands in for the core and the host, so that a test can steer the panel and see what it did. The
// core turns each typed set into text, logs it as a line and keeps it under a name built here from
// the family letter, the id and the address pair; the typed gets look up that name and parse the
// text. A few ids do more: setting the boot step advances a simulated boot, the store ids collect
// a batch's keys and values, and getting the batch step polls that batch. The host keeps reports,
// menus and the pointer under its own mutex and hands out copies.
template <typename Id>
std::string nameOf (char family, Id id, VariableAddress address)
{
    auto name = std::string ("setb") + family + " " + std::to_string (int (id));
    // The instance is no part of the name, so values set for different instances overwrite each
    // other.
    if (address.pair)
        name +=
            " (" + std::to_string (address.pair->first) + ", " + std::to_string (address.pair->second) + ")";
    return name;
}
} // namespace

FakeCore::FakeCore()
{
    setbb (BoolId::fullPageSet, true);
    setbb (BoolId::fastBootInForce, true);
    setbb (BoolId::bootPending, true);
    for (int slot = 0; slot < 8; ++slot)
        setbh (ShortId::parameterTag, -1, element (slot));
    // The sets above were logged like any others; a test's log must start empty.
    writes.clear();
}

void FakeCore::breakAtCall (int call)
{
    const Lock lock (guard);
    callsUntilBreak = call;
}

bool FakeCore::hasBroken() const
{
    const Lock lock (guard);
    // Zero means that the permitted calls are used up but none has failed yet; only a refused call
    // takes the count below zero.
    return callsUntilBreak && *callsUntilBreak < 0;
}

bool FakeCore::isLinkUp()
{
    // Counts one call and must run under the lock. After breakAtCall (2) the count goes 1, 0, -1:
    // two calls pass, the third and all later ones fail. Without a break set, nothing is counted.
    return ! callsUntilBreak || --*callsUntilBreak >= 0;
}

Lines FakeCore::takeWrites()
{
    const Lock lock (guard);
    return std::exchange (writes, {});
}

std::vector<Lines> FakeCore::batches() const
{
    const Lock lock (guard);
    return startedBatches;
}

void FakeCore::noteWrite (const std::string& line)
{
    // Throws before the line is logged, and set() stores its value only afterwards, so a refused
    // set leaves no trace in either place.
    if (! isLinkUp())
        throw CoreAnsx ("the link has broken");
    writes.push_back (line);
}

template <typename Id>
std::string FakeCore::get (char family, Id id, VariableAddress address)
{
    const Lock lock (guard);
    // A variable that was never set reads as empty text, just as one behind a broken link does.
    return isLinkUp() ? values[nameOf (family, id, address)] : "";
}

template <typename Id>
void FakeCore::set (char family, Id id, VariableAddress address, const std::string& value)
{
    const Lock lock (guard);
    const auto name = nameOf (family, id, address);
    auto line = name;
    if (address.instance >= 0)
        line += " @" + std::to_string (address.instance);

    // Commands carry no value, so their line ends after the address.
    noteWrite (family == 'v' ? line : line + " = " + value);
    values[name] = value;
}

void FakeCore::stepBoot()
{
    // Writes past the log and the link count, so a test sees only the panel's own set of the boot
    // step and a break counts it once.
    const auto keep = [this] (char family, auto id, const std::string& value)
    { values[nameOf (family, id, {})] = value; };

    // Publishes the state of the current step, then moves on, but never past the last. With twelve
    // steps, 0 to 9 leave the boot pending, step 10 clears that flag and step 11 is marked as the
    // last; further calls repeat step 11. The default failing step, -1, matches none.
    const auto step = bootStep;
    bootStep = std::min (step + 1, kBootSteps - 1);
    keep ('i', IntId::bootStep, std::to_string (step));
    keep ('s', TextId::bootStatus, "STEP " + std::to_string (step));
    keep ('b', BoolId::bootStepWasFirst, step == 0 ? "1" : "0");
    keep ('b', BoolId::bootStepWasLast, step == kBootSteps - 1 ? "1" : "0");
    keep ('b', BoolId::bootStepResult, step != failingBootStep ? "1" : "0");
    keep ('b', BoolId::bootPending, step < kBootSteps - 2 ? "1" : "0");
}

bool FakeCore::stepBatch()
{
    // The posted lines are copied at the first poll, so each batch is recorded once however often
    // it is polled.
    if (polls++ == 0)
        startedBatches.push_back (posted);

    values[nameOf ('s', TextId::batchMessage, {})] = "poll " + std::to_string (polls);
    // With three polls per batch, the first two give false and the third gives true. A NEXTSTEP of
    // END finishes the batch at the first poll. The count then returns to zero for the next batch.
    if (polls < pollsPerBatch && store["NEXTSTEP"] != "END")
        return false;

    polls = 0;
    return true;
}

// Like the engine, it refuses the list that it has.
bool FakeCore::applyList()
{
    const auto& list = values[nameOf ('s', TextId::listFileName, {})];
    // "0" is refused before the exchange and so leaves the applied list alone: "A" gives true,
    // then "A", "0" and "A" again all give false.
    return list != "0" && std::exchange (appliedList, list) != list;
}

bool FakeCore::getbb (BoolId id, VariableAddress address)
{
    // Runs before the lock is taken, so the callback may wait for another thread that itself uses
    // the core.
    if (id == BoolId::runBatchStep && beforeBatchStep)
        beforeBatchStep();
    if (id == throwingBool)
        throw CoreAnsx ("a get that throws");

    // get() locks again on the same thread, which is why the mutex is recursive.
    const Lock lock (guard);
    if (id == BoolId::runBatchStep)
        return isLinkUp() && stepBatch();
    if (id == BoolId::applyListFile)
        return isLinkUp() && applyList();
    return get ('b', id, address) == "1";
}

void FakeCore::setbb (BoolId id, bool value, VariableAddress address)
{
    if (id == throwingBool)
        throw CoreAnsx ("a set that throws");

    const Lock lock (guard);
    // The set comes first: if the link is broken it throws, and the boot does not advance.
    set ('b', id, address, value ? "1" : "0");
    if (id == BoolId::bootStep)
        stepBoot();
}

// A control slot is read under another id than it is moved.
double FakeCore::getbd (DoubleId id, VariableAddress address)
{
    return platform::parseDouble (
        get ('d', id == DoubleId::parameterPlain ? DoubleId::parameterPlainActive : id, address));
}

void FakeCore::setbd (DoubleId id, double value, VariableAddress address)
{
    // Seventeen significant digits bring a double back from its text unchanged.
    set ('d', id, address, platform::formatDouble ("%.17g", value));
}

std::int32_t FakeCore::getbl (LongId id, VariableAddress address)
{
    return platform::parseInt (get ('l', id, address));
}

void FakeCore::setbl (LongId id, std::int32_t value, VariableAddress address)
{
    set ('l', id, address, std::to_string (value));
}

std::int32_t FakeCore::getbi (IntId id, VariableAddress address)
{
    return platform::parseInt (get ('i', id, address));
}

void FakeCore::setbi (IntId id, std::int32_t value, VariableAddress address)
{
    set ('i', id, address, std::to_string (value));
}

std::int16_t FakeCore::getbh (ShortId id, VariableAddress address)
{
    // The instance count comes straight from the public member, so it works over a broken link,
    // uses up no call and ignores what was set under this id.
    return std::int16_t (id == ShortId::instanceCount ? slots : platform::parseInt (get ('h', id, address)));
}

void FakeCore::setbh (ShortId id, std::int16_t value, VariableAddress address)
{
    set ('h', id, address, std::to_string (value));
}

CoreString FakeCore::getbs (TextId id, VariableAddress address)
{
    const Lock lock (guard);
    // A store value is looked up by the key that was set last, not by the address.
    if (id != TextId::storeValue)
        return get ('s', id, address);
    if (! isLinkUp())
        return "";
    return storeKey == "ACTION" && ! forcedAnswer.empty() ? forcedAnswer : store[storeKey];
}

void FakeCore::setbs (TextId id, const CoreString& value, VariableAddress address)
{
    const Lock lock (guard);
    set ('s', id, address, value.text());

    if (id == TextId::storeKey)
        storeKey = value.text();

    if (id == TextId::storeValue)
    {
        // The key must have been set before. The store ignores the index and keeps only the latest
        // value per key, while the posted list keeps every one in order: key NAME, pair (2, -1)
        // and value "text" add "NAME[2]=text".
        store[storeKey] = value.text();
        auto& line = posted.emplace_back (storeKey);
        if (address.pair)
            line.append ("[").append (std::to_string (address.pair->first)).append ("]");
        line.append ("=").append (value.view());
    }
}

void FakeCore::setbv (CommandId id, VariableAddress address)
{
    if (id == throwingCommand)
        throw CoreAnsx ("a command that throws");

    const Lock lock (guard);
    set ('v', id, address, "");
    // Starts the next batch's record afresh; the batches already recorded and the current key
    // stay.
    if (id == CommandId::resetStore)
    {
        store.clear();
        posted.clear();
    }
}

void FakeCore::setck (std::string_view bytes, bool delayed)
{
    const Lock lock (guard);
    noteWrite (std::string (delayed ? "delayed chunk " : "chunk ").append (bytes));
}

std::string FakeHost::opcodes() const
{
    const std::lock_guard lock (guard);
    return reported;
}

int FakeHost::countOf (EngineOpcode opcode) const
{
    // Each report is one character, so counting characters counts reports. The lock is taken
    // inside opcodes(), on whose copy this works; taking it here too would deadlock, as this mutex
    // is not recursive.
    return int (std::ranges::count (opcodes(), char ('0' + int (opcode))));
}

void FakeHost::forgetOpcodes()
{
    const std::lock_guard lock (guard);
    reported.clear();
}

FakeHost::Menu FakeHost::menu (int index) const
{
    const std::lock_guard lock (guard);
    // Throws std::out_of_range if no menu was published under that index.
    return menus.at (index);
}

void FakeHost::movePointer (PointerState state)
{
    const std::lock_guard lock (guard);
    pointer = state;
}

void FakeHost::report (EngineOpcode opcode)
{
    const std::lock_guard lock (guard);
    reported += char ('0' + int (opcode));
}

PointerState FakeHost::pointerState()
{
    const std::lock_guard lock (guard);
    return pointer;
}

void FakeHost::publishMenu (int index, const MenuRecord& record, std::span<const MenuTableEntry> entries)
{
    Menu published { record, {} };
    for (const auto& entry : entries)
        published.entries.push_back (std::to_string (entry.parent).append (" ").append (entry.textView()));

    // The copy is built before the lock is taken, which keeps the lock short. A later menu with
    // the same index replaces this one.
    const std::lock_guard lock (guard);
    menus[index] = published;
}

std::string tag (std::string_view name, std::string_view content)
{
    return std::string ("<").append (name).append (">").append (content).append ("</").append (name) + ">";
}

std::string addonItem (std::string_view name, std::string_view file, std::string_view furtherKeys)
{
    // The further keys are inserted as they are, so the caller must pass complete elements.
    return tag ("ENTRY", tag ("FILENAME", name).append (tag ("ORIGINALFILENAME", file)).append (furtherKeys));
}
} // namespace test
