// A processor that only keeps its variables, notes what it is told, and scales the audio.
#pragma once

#include "engine/instance/core/engine_core.h"

#include <map>
#include <mutex>
#include <sstream>
#include <typeindex>
#include <variant>

namespace test
{
using namespace vorlan;
using Lines = std::vector<std::string>;

// What a group of processors was told, in order.
class Journal
{
public:
    // A line reads "slot", then "=value" and "@first,second" where the call had them.
    template <typename Id>
    Lines take (Id id)
    {
        const std::scoped_lock held (lock);
        // Taking empties the list, so a second take returns only what was noted since. The enum's
        // type is part of the key because ids of different enums can share a number.
        return std::exchange (lines[{ typeid (Id), int (id) }], {});
    }

    // Slot 0 with value 0.5 at the pair 5, -1 reads "0=0.5@5,-1". A command without value or pair
    // is just "0".
    template <typename Id, typename... Value>
    void note (int slot, Id id, VariableAddress address, const Value&... value)
    {
        std::ostringstream line;
        line << slot;
        ((line << '=' << value), ...);
        if (address.pair)
            line << '@' << address.pair->first << ',' << address.pair->second;

        const std::scoped_lock held (lock);
        // Once an id has 1000 lines, further ones are dropped until the list is taken, so a long
        // run cannot grow without bound.
        if (auto& list = lines[{ typeid (Id), int (id) }]; list.size() < kMostLines)
            list.push_back (line.str());
    }

private:
    static constexpr std::size_t kMostLines = 1000;

    std::mutex lock;
    std::map<std::pair<std::type_index, int>, Lines> lines;
};

// A variable reads as it was last put or set for that element, else as it was without a pair.
class FakeProcessor : public EngineVariables
{
public:
    // Alone, a fake gets its own journal. Fakes that share one have their lines mixed in call
    // order, told apart by the slot number in front.
    explicit FakeProcessor (int slotNumber = 0, std::shared_ptr<Journal> shared = std::make_shared<Journal>())
        : slot (slotNumber), journal (std::move (shared))
    {
        // Starting values go in through put, which leaves no lines in the journal.
        put (ShortId::row, -1).put (ShortId::routingCell, -1).put (LongId::guiRate, 200'000);
        put (TextId::channelFunction, "NULL").put (TextId::routingName, "NULL");
        put (BoolId::bootStepWasLast, true)
            .put (BoolId::bootStepResult, true)
            .put (BoolId::runBatchStep, true);
    }

    // Numbers of every kind are kept as double and text as a string of its own, so the id's type
    // decides which alternative of the variant a key holds.
    template <typename Id, typename Value>
    FakeProcessor& put (Id id, const Value& value, VariableAddress address = {})
    {
        const std::scoped_lock held (lock);
        if constexpr (std::is_same_v<Id, TextId>)
            values[keyOf (id, address)] = std::string (std::string_view (value));
        else
            values[keyOf (id, address)] = double (value);
        return *this;
    }

    bool getbb (BoolId id, VariableAddress at = {}) override
    {
        // Reads of these two ids are noted like commands, so a test can count them. Other reads
        // leave no line.
        if (id == BoolId::runBatchStep || id == BoolId::refreshLastChunk)
            journal->note (slot, id, at);
        return read<double> (id, at) != 0;
    }

    std::int32_t getbl (LongId id, VariableAddress at = {}) override
    {
        // The latency comes from the atomic, so putting or setting this id does not change what is
        // read here.
        return id == LongId::latency ? latency.load() : std::int32_t (read<double> (id, at));
    }

    double getbd (DoubleId id, VariableAddress at = {}) override { return read<double> (id, at); }
    std::int32_t getbi (IntId id, VariableAddress at = {}) override { return int (read<double> (id, at)); }
    std::int16_t getbh (ShortId id, VariableAddress at = {}) override
    {
        return short (read<double> (id, at));
    }
    CoreString getbs (TextId id, VariableAddress at = {}) override { return read<std::string> (id, at); }

    void setbl (LongId id, std::int32_t value, VariableAddress at = {}) override
    {
        // These three ids take no lock and leave no line; they change only the atomics. Reading
        // them back through getbl therefore does not show the value set. Frames add up: 64 and
        // then 32 give 96.
        if (id == LongId::rackLatency || id == LongId::rackOffset)
            (id == LongId::rackLatency ? rackLatency : rackOffset) = value;
        else if (id == LongId::advanceModulation)
            framesAdvanced += value;
        else
            write (id, value, at);
    }

    void setbb (BoolId id, bool value, VariableAddress at = {}) override { write (id, value, at); }
    void setbd (DoubleId id, double value, VariableAddress at = {}) override { write (id, value, at); }
    void setbi (IntId id, std::int32_t value, VariableAddress at = {}) override { write (id, value, at); }
    void setbh (ShortId id, std::int16_t value, VariableAddress at = {}) override { write (id, value, at); }
    void setbs (TextId id, const CoreString& text, VariableAddress at = {}) override
    {
        write (id, text.view(), at);
    }
    void setbv (CommandId id, VariableAddress at = {}) override { journal->note (slot, id, at); }

    void getab (BoolId id, PropertyArrays& list, std::int16_t = kCoreLevel) override
    {
        // An element that is not selected becomes false without being read.
        for (std::size_t i = 0; i < list.values.size(); ++i)
            list.values[i] = list.selection[i] != 0 && getbb (id, element (list.firstKeys[i]));
    }

    // The chunk is kept as this text.
    static constexpr auto kChunk = TextId::programDocument;
    CoreString getck (bool, bool = false) override { return getbs (kChunk); }
    // Going through setbs also notes the chunk in the journal, under the id of this text.
    void setck (std::string_view bytes, bool = false) override { setbs (kChunk, bytes); }

    void process (const AudioCall& call) override
    {
        // Copies the call with its pointers, not the samples, so the buffers must still exist when
        // a test looks through it.
        lastCall = call;
        call.doublePrecision ? scale<double> (call) : scale<float> (call);
    }

    const int slot;
    const std::shared_ptr<Journal> journal;

    double gain = 1, offset = 0;
    int firstInput = 0; // 2 listens to the side chain
    AudioCall lastCall;
    std::atomic<int> latency { 0 }, rackLatency { -1 }, rackOffset { -1 }, framesAdvanced { 0 };

private:
    using Key = std::tuple<std::type_index, int, int>;

    template <typename Id>
    static Key keyOf (Id id, VariableAddress at)
    {
        // Only the first half of the pair counts: 5, -1 and 5, 2 share one value. Without a pair
        // the key uses -1.
        return { typeid (Id), int (id), at.pair ? at.pair->first : -1 };
    }

    template <typename Value, typename Id>
    Value read (Id id, VariableAddress at)
    {
        const std::scoped_lock held (lock);
        // The element's own value comes first, then the one set without a pair. If neither exists
        // the result is zero or empty text.
        for (const auto& key : { keyOf (id, at), keyOf (id, {}) })
            if (const auto found = values.find (key); found != values.end())
                return std::get<Value> (found->second);
        return {};
    }

    template <typename Id, typename Value>
    void write (Id id, const Value& value, VariableAddress at)
    {
        // Noting and putting each take their own lock. This function must not hold the mutex
        // itself, as put locks it again and it is not recursive.
        journal->note (slot, id, at, value);
        put (id, value, at);
    }

    template <typename Sample>
    void scale (const AudioCall& call) const
    {
        for (int channel = 0; channel < 2; ++channel)
            for (int i = 0; i < call.frames; ++i)
            {
                auto& output = call.output<Sample> (channel)[i];
                // An input of 2 with gain 0.5 and offset 1 gives 2, which replaces the output or
                // is added to it. The input is read before the output is written, so both may be
                // the same buffer.
                const auto result = Sample (call.input<Sample> (firstInput + channel)[i] * gain + offset);
                output = call.replace ? result : output + result;
            }
    }

    std::mutex lock;
    std::map<Key, std::variant<double, std::string>> values;
};

// Makes fakes for a core, and keeps them in the order of their making.
struct FakeFactory
{
    using SetUp = std::function<void (FakeProcessor&)>;

    explicit FakeFactory (SetUp setUpEach = {}) : setUp (std::move (setUpEach)) {}

    ProcessorFactory factory()
    {
        // The function keeps a pointer to this object, which must therefore stay in place for as
        // long as a core may still make processors.
        return [this] (const ProcessorArguments& given)
        {
            // The number made so far becomes the slot, so the first fake is 0 and the index into
            // the list equals its slot.
            const auto fake = CoreRef<FakeProcessor>::make (int (made.size()), journal);
            // Runs after the constructor's starting values and before the core sees the fake, so
            // it can override any of them.
            if (setUp)
                setUp (*fake);
            made.push_back (fake);
            arguments.push_back (given);
            return SlotProcessor { fake,
                                   [fake] (std::int16_t type) { fake->setbh (ShortId::meterType, type); } };
        };
    }

    // An index with no fake throws instead of reading past the end.
    FakeProcessor& operator[] (int index) { return *made.at (index); }

    template <typename Id>
    Lines take (Id id)
    {
        return journal->take (id);
    }

    SetUp setUp;
    std::shared_ptr<Journal> journal = std::make_shared<Journal>();
    std::vector<CoreRef<FakeProcessor>> made;
    std::vector<ProcessorArguments> arguments;
};

struct FakeCore
{
    explicit FakeCore (int slots, FakeFactory::SetUp setUp = {})
        : fakes (std::move (setUp)), core ({ .pool = CoreRef<CorePool>::make() }, fakes.factory())
    {
        // The core may have slots from its construction, so this only adds what is lacking and
        // never removes any.
        while (core.slotCount() < slots)
            core.addProcessor();
    }

    // Declared before the core, because the core's constructor is given the factory and the fakes
    // must outlive it.
    FakeFactory fakes;
    EngineCore core;
};

// Four channels, each of one value, processed in place.
template <typename Sample = double>
struct Block
{
    explicit Block (std::array<Sample, 4> levels, int frames = 4)
    {
        for (int i = 0; i < 4; ++i)
        {
            channels[i].assign (frames, levels[i]);
            pointers[i] = channels[i].data();
        }
        // Inputs and outputs are the same four buffers, so a second pass works on the results of
        // the first.
        call = { .inputs = pointers.data(),
                 .outputs = pointers.data(),
                 .frames = frames,
                 .doublePrecision = std::is_same_v<Sample, double> };
    }

    // A copy's call would still point at the buffers of the original.
    Block (const Block&) = delete;

    template <typename Engine>
    std::array<Sample, 2> through (Engine& engine)
    {
        engine.process (call);
        // The last frame stands for the whole channel, so a block needs at least one frame. Only
        // the first two channels are returned.
        return { channels[0].back(), channels[1].back() };
    }

    std::array<std::vector<Sample>, 4> channels;
    std::array<void*, 4> pointers;
    AudioCall call;
};

using Pair = std::array<double, 2>;
} // namespace test
