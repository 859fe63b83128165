// The functions that turn a delay term's operands and the tempo into a time.
#pragma once

#include "engine/runtime/numbers/foreign_numbers.h"

#include <span>
#include <string_view>

namespace vorlan
{
// Rounds down, but a step that is missed by a twentieth or less counts: 0.96 gives 1.
constexpr std::int32_t wholeSteps (double steps)
{
    return saturatedInteger ((steps * 10 + 0.5) * 0.1);
}

struct DelayTimeEntry
{
    std::string_view key;

    // a is bipolar. b is mostly the time at a = 1, in microseconds. The tempo is in beats per minute.
    double (*microseconds) (double a, double b, double tempo);
};

struct DelayTimeTable
{
    static std::span<const DelayTimeEntry> entries();

    // "+a(1ms) range b" for a key that no function has.
    static const DelayTimeEntry& find (std::string_view key);
};
} // namespace vorlan
