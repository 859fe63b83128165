// A core and a host for the panel's tests.
#pragma once

#include "engine/panel/panel.h"
#include "engine/runtime/memory/memory_pool.h"

#include <map>
#include <mutex>

namespace test
{
using namespace vorlan;
using Lines = std::vector<std::string>;

// Keeps every variable that is set, boots in twelve steps, and ends a batch at its third poll. Any thread may
// call it; the public members are for a test to set while no other thread does.
class FakeCore final : public PanelCore, public EngineVariables
{
public:
    static constexpr int kBootSteps = 12;

    FakeCore();

    int slots = 1;
    bool remote = false;
    int failingBootStep = -1;
    int pollsPerBatch = 3;
    std::string forcedAnswer;              // in place of the batch's own "ACTION"
    std::function<void()> beforeBatchStep; // on the batch thread, without the core's lock
    std::optional<BoolId> throwingBool;    // whose get and set both throw
    std::optional<CommandId> throwingCommand;

    // From that call on, counted from now, it is like a broken link: gets give defaults and sets throw.
    void breakAtCall (int call);
    bool hasBroken() const;

    // The sets and commands since the last time, as "setbh 498 = 3", "setbs 224 (2, -1) @1 = text".
    Lines takeWrites();

    // The store of each batch at its first poll, as "NAME=value" or "NAME[index]=value" in the posted order.
    std::vector<Lines> batches() const;
    int reorders() const { return reorderCount; }

    EngineVariables& variables() override { return *this; }
    int slotCount() const override { return slots; }
    void applyPendingReorder() override { ++reorderCount; }
    void setMeterTypeAll (std::int16_t) override {}
    bool isRemote() const override { return remote; }
    CoreString serverName() const override { return "studio"; }
    CoreRef<CorePool> sharedSlotObject() const override { return pool; }

    bool getbb (BoolId id, VariableAddress address = {}) override;
    void setbb (BoolId id, bool value, VariableAddress address = {}) override;
    double getbd (DoubleId id, VariableAddress address = {}) override;
    void setbd (DoubleId id, double value, VariableAddress address = {}) override;
    std::int32_t getbl (LongId id, VariableAddress address = {}) override;
    void setbl (LongId id, std::int32_t value, VariableAddress address = {}) override;
    std::int32_t getbi (IntId id, VariableAddress address = {}) override;
    void setbi (IntId id, std::int32_t value, VariableAddress address = {}) override;
    std::int16_t getbh (ShortId id, VariableAddress address = {}) override;
    void setbh (ShortId id, std::int16_t value, VariableAddress address = {}) override;
    CoreString getbs (TextId id, VariableAddress address = {}) override;
    void setbs (TextId id, const CoreString& value, VariableAddress address = {}) override;
    void setbv (CommandId id, VariableAddress address = {}) override;
    void setck (std::string_view bytes, bool delayed = false) override;

    void getab (BoolId, PropertyArrays&, std::int16_t) override {}
    CoreString getck (bool, bool) override { return ""; }
    void process (const AudioCall&) override {}

private:
    using Lock = std::lock_guard<std::recursive_mutex>;

    template <typename Id>
    std::string get (char family, Id id, VariableAddress address);
    template <typename Id>
    void set (char family, Id id, VariableAddress address, const std::string& value);

    bool isLinkUp();
    void noteWrite (const std::string& line);
    void stepBoot();
    bool stepBatch();
    bool applyList();

    const CoreRef<CorePool> pool = CoreRef<CorePool>::make();
    mutable std::recursive_mutex guard;
    std::map<std::string, std::string> values;
    Lines writes;
    std::optional<int> callsUntilBreak;
    std::atomic<int> reorderCount { 0 };

    int bootStep = 0, polls = 0;
    std::string storeKey, appliedList;
    std::map<std::string, std::string> store;
    Lines posted;
    std::vector<Lines> startedBatches;
};

// Notes what the panel tells it. Any thread may call it.
class FakeHost final : public PanelHost
{
public:
    struct Menu
    {
        MenuRecord record;
        Lines entries; // "parent text"
    };

    // The opcodes so far, as digits.
    std::string opcodes() const;
    int countOf (EngineOpcode opcode) const;
    void forgetOpcodes();

    Menu menu (int index) const;
    void movePointer (PointerState state);

    std::atomic<int> loadsPosted { 0 }, bootFailures { 0 }, imageChanges { 0 };
    std::atomic<bool> wantsKeyboard { false };

    void report (EngineOpcode opcode) override;
    PointerState pointerState() override;
    void setWantsKeyboard (bool wanted) override { wantsKeyboard = wanted; }
    void imagesChanged() override { ++imageChanges; }
    void publishMenu (int index, const MenuRecord& record, std::span<const MenuTableEntry> entries) override;
    void loadPosted() override { ++loadsPosted; }
    void bootFailed() override { ++bootFailures; }

private:
    mutable std::mutex guard;
    std::string reported;
    std::map<int, Menu> menus;
    PointerState pointer;
};

// "<NAME>content</NAME>"
std::string tag (std::string_view name, std::string_view content);

// An add-on document's item.
std::string addonItem (std::string_view name, std::string_view file, std::string_view furtherKeys = {});
} // namespace test
