// One row of a property table: an id, the rules for calling it, and how it is read and written.
//
//     { BoolId::ghost, setting<&Settings::ghost> },
//     { BoolId::scanBoot, afterBoot, setting<&Settings::scanBoot>, writable },
//     { DoubleId::prmBarFill, held | eachPrm, [] (CorePrcs& p, At i) { return prm (p, i).barPosition(); } },
//
// A getter takes the processor and, if it needs one, the index pair; a setter has the value between the two.
// A getter that gives a reference makes a setter too: that is `writable`. The rules are checked before a
// getter or setter runs.
#pragma once

#include "engine/processor/state/guarded.h"
#include "engine/variables/variable_address.h"

#include <algorithm>
#include <concepts>

namespace vorlan
{
struct CorePrcs;
}

namespace vorlan::properties
{
using At = IndexPair;

// audio/audio_gate.h says what each is for.
enum class Lock
{
    none,
    program,
    pause
};

struct Rules
{
    Lock toRead = Lock::none, toWrite = Lock::none;
    bool readsAfterBoot = false, writesAfterBoot = false;

    // An index must lie from 0 to below its count, unless that is 0.
    bool needsPair = false;
    int firstCount = 0, secondCount = 0;

    constexpr bool accepts (const std::optional<IndexPair>& pair) const
    {
        const auto within = [] (int index, int count) { return count == 0 || (index >= 0 && index < count); };
        return ! needsPair
               || (pair && within (pair->first, firstCount) && within (pair->second, secondCount));
    }

    constexpr Rules operator| (const Rules& other) const
    {
        return { std::max (toRead, other.toRead),
                 std::max (toWrite, other.toWrite),
                 readsAfterBoot || other.readsAfterBoot,
                 writesAfterBoot || other.writesAfterBoot,
                 needsPair || other.needsPair,
                 std::max (firstCount, other.firstCount),
                 std::max (secondCount, other.secondCount) };
    }
};

// Without one of these a row touches only what is safe between threads, or what takes its own locks.
inline constexpr Rules readHeld { .toRead = Lock::program };
inline constexpr Rules held { .toRead = Lock::program, .toWrite = Lock::program };
inline constexpr Rules edit { .toRead = Lock::program, .toWrite = Lock::pause };

// While the processor boots, these read as zero and ignore what is set.
inline constexpr Rules afterBoot { .readsAfterBoot = true, .writesAfterBoot = true };
inline constexpr Rules getAfterBoot { .readsAfterBoot = true };
inline constexpr Rules setAfterBoot { .writesAfterBoot = true };

// For rows whose getter or setter checks the indexes itself.
inline constexpr Rules indexed { .needsPair = true };

constexpr Rules below (int firstCount, int secondCount = 0)
{
    return { .needsPair = true, .firstCount = firstCount, .secondCount = secondCount };
}

// In the place of a setter, or of a getter.
inline constexpr struct ReadOnly
{
} readOnly;
inline constexpr struct Writable
{
} writable;
inline constexpr struct WriteOnly
{
} writeOnly;

// The value of a command.
struct NoValue
{
};

template <typename Id, typename Value>
struct Property
{
    // Both are lambdas without captures.
    template <typename Get, typename Set = ReadOnly>
    constexpr Property (Id propertyId, Rules propertyRules, Get, Set = {})
        : id (propertyId), rules (propertyRules)
    {
        if constexpr (std::same_as<Value, NoValue>)
            set = [] (CorePrcs& processor, const NoValue&, At at) { call<Get> (processor, at); };
        else if constexpr (! std::same_as<Get, WriteOnly>)
            get = [] (CorePrcs& processor, At at) { return read (call<Get> (processor, at)); };

        if constexpr (std::same_as<Set, Writable>)
            set = [] (CorePrcs& processor, const Value& value, At at)
            { write (call<Get> (processor, at), value); };
        else if constexpr (! std::same_as<Set, ReadOnly>)
            set = [] (CorePrcs& processor, const Value& value, At at) { call<Set> (processor, at, value); };
    }

    template <typename Get, typename Set = ReadOnly>
    requires (! std::same_as<Get, Rules>) constexpr Property (Id propertyId, Get getter, Set setter = {})
        : Property (propertyId, Rules(), getter, setter)
    {
    }

    Id id;
    Rules rules;
    Value (*get) (CorePrcs&, At) = nullptr;
    void (*set) (CorePrcs&, const Value&, At) = nullptr;

private:
    template <typename Function, typename... Given>
    static decltype (auto) call (CorePrcs& processor, At at, const Given&... value)
    {
        if constexpr (std::invocable<Function, CorePrcs&, const Given&..., At>)
            return Function() (processor, value..., at);
        else
            return Function() (processor, value...);
    }

    static Value read (const auto& place) { return Value (place); }
    static Value read (const Guarded<Value>& place) { return place.get(); }
    static void write (auto& place, const Value& value) { place = value; }
    static void write (Guarded<Value>& place, const Value& value) { place.set (value); }
};
} // namespace vorlan::properties
