// Turns the current location and one choice into another location.
#include "engine/processor/state/combination_index.h"

#include <algorithm>
#include <limits>

namespace vorlan
{
void CombinationIndex::setItem (std::int32_t number, std::int32_t weight, std::int32_t level)
{
    if (number < 0 || number >= kMostItems || level >= kMostLevels)
        return;

    const CoreLock::Hold hold (lock);
    items.resize (std::max (items.size(), std::size_t (number) + 1));
    items[std::size_t (number)] = { weight, level };
    topLevel = std::max (topLevel, level);
}

bool CombinationIndex::isEnabled() const
{
    const CoreLock::Hold hold (lock);
    return ! items.empty();
}

void CombinationIndex::rebuild()
{
    const CoreLock::Hold hold (lock);
    ordinalOfSum.clear();
    levels.assign (std::size_t (topLevel) + 1, {});
    for (std::size_t number = 0; number < items.size(); ++number)
        if (items[number].level >= 0)
            levels[std::size_t (items[number].level)].push_back (std::int32_t (number));

    int combinations = 1;
    for (const auto& level : levels)
        if ((combinations *= int (level.size())) > kMostCombinations)
            return;

    for (int ordinal = 0; ordinal < combinations; ++ordinal)
        ordinalOfSum[weightOf (combinationNumbered (ordinal))] = ordinal;
}

std::int32_t CombinationIndex::combine (std::int32_t location, std::int32_t choice) const
{
    const CoreLock::Hold hold (lock);
    if (items.empty())
        return choice;

    auto combination = combinationAt (location);
    if (combination.empty() || choice < 0 || choice >= std::ssize (items))
        return location;

    if (const auto level = items[std::size_t (choice)].level; level >= 0 && level < std::ssize (combination))
        combination[std::size_t (level)] = choice;
    return weightOf (combination);
}

bool CombinationIndex::combinationHas (std::int32_t location, std::int32_t item) const
{
    const CoreLock::Hold hold (lock);
    return std::ranges::count (combinationAt (location), item) > 0;
}

std::vector<std::int32_t> CombinationIndex::combinationAt (std::int32_t location) const
{
    const auto found = ordinalOfSum.find (location);
    return found != ordinalOfSum.end() ? combinationNumbered (found->second) : std::vector<std::int32_t>();
}

// The ordinal is a mixed-radix number: each digit is a position within a level, and the top level is the last
// digit.
std::vector<std::int32_t> CombinationIndex::combinationNumbered (int ordinal) const
{
    std::vector<std::int32_t> combination (levels.size());
    for (auto level = levels.size(), rest = std::size_t (ordinal); level-- > 0; rest /= levels[level].size())
        combination[level] = levels[level][rest % levels[level].size()];
    return combination;
}

std::int32_t CombinationIndex::weightOf (const std::vector<std::int32_t>& combination) const
{
    using Limits = std::numeric_limits<std::int32_t>;
    std::int64_t sum = 0;
    for (const auto number : combination)
        sum += items[std::size_t (number)].weight;
    return std::int32_t (std::clamp<std::int64_t> (sum, Limits::min(), Limits::max()));
}
} // namespace vorlan
