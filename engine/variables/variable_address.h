// Which element of a variable a call means, and in which processor.
#pragma once

#include <cstdint>
#include <optional>

namespace vorlan
{
struct IndexPair
{
    std::int32_t first = -1, second = -1;

    bool operator== (const IndexPair&) const = default;
};

// The instance that stands for the core as a whole; so does any negative one.
inline constexpr std::int16_t kCoreLevel = -1;

struct VariableAddress
{
    std::optional<IndexPair> pair {}; // no pair is not the pair {-1, -1}
    std::int16_t instance = kCoreLevel;

    constexpr VariableAddress inInstance (std::int16_t other) const { return { pair, other }; }

    bool operator== (const VariableAddress&) const = default;
};

// getbd (DoubleId::envLevel, element (envelope, segment))
constexpr VariableAddress element (std::int32_t first, std::int32_t second = -1)
{
    return { IndexPair { first, second }, kCoreLevel };
}

// getbh (ShortId::row, inInstance (slot))
constexpr VariableAddress inInstance (std::int16_t instance)
{
    return { std::nullopt, instance };
}
} // namespace vorlan
