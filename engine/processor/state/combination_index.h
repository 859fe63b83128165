// Turns the current location and one choice into another location.
//
// A skin's buttons stand in groups, the levels, of which one each is down. Every button, an item, has a
// weight, and the weights of the buttons that are down add up to the location that plays.
#pragma once

#include "engine/runtime/threads/locks.h"

#include <cstdint>
#include <map>
#include <vector>

namespace vorlan
{
// Any thread but the audio thread may call it.
class CombinationIndex
{
public:
    static constexpr int kMostItems = 1024, kMostLevels = 1024, kMostCombinations = 65536;

    // Switches the index on. An item with a negative level is in no group; one beyond the limits is ignored.
    void setItem (std::int32_t number, std::int32_t weight, std::int32_t level);
    bool isEnabled() const;

    // Lists every way to take one item from each level; none when there would be too many.
    void rebuild();

    // The location that results when the chosen item replaces the one of its level. When no combination adds
    // up to the given location, it is returned unchanged. While the index is off, the choice itself is
    // returned.
    std::int32_t combine (std::int32_t location, std::int32_t choice) const;

    bool combinationHas (std::int32_t location, std::int32_t item) const;

private:
    struct Item
    {
        std::int32_t weight = -1, level = -1;
    };

    std::vector<std::int32_t> combinationAt (std::int32_t location) const;
    std::vector<std::int32_t> combinationNumbered (int ordinal) const;
    std::int32_t weightOf (const std::vector<std::int32_t>& combination) const;

    std::vector<Item> items;
    std::int32_t topLevel = 0;

    // As of the last rebuild: the items of each level, and for each sum the last combination that has it.
    std::vector<std::vector<std::int32_t>> levels;
    std::map<std::int32_t, int> ordinalOfSum;

    mutable CoreLock lock;
};
} // namespace vorlan
