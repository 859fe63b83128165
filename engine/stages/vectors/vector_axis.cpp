// A node's vector axis.
#include "engine/stages/vectors/vector_axis.h"

#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
namespace
{
// As a share of the axis. A host's parameter is a float, and a save keeps six digits of it, so a position may
// lie this far from the input that it means.
constexpr double kSamePosition = 1e-6;

// The weights of the lower and the upper input, from their distances to the position, which may be off by the
// tolerance.
std::pair<double, double> weightsFor (SwitchMode mode, double toLower, double toUpper, double tolerance)
{
    switch (mode)
    {
        case SwitchMode::linear:
        {
            const auto scale = 1 / (toLower + toUpper);
            return { finiteOrZero (toUpper * scale), finiteOrZero (toLower * scale) };
        }
        case SwitchMode::nearest:
        {
            const bool isLower = toLower + tolerance < toUpper - tolerance; // midway it is the upper
            return { isLower ? 1 : 0, isLower ? 0 : 1 };
        }
        case SwitchMode::lower:
            return { 1, 0 };
        case SwitchMode::upper:
            return { 0, 1 };
    }
    return { 0, 0 };
}
} // namespace

VectorAxis::VectorAxis (const SignalTableRef& signalTable, const VectorNodeSettings& settings)
    : signals (signalTable), vectorControl (signalTable), switchMode (settings.switchMode),
      busMinimum (settings.busMinimum)
{
    for (int index = 0; const auto& input : settings.inputs)
        positions.push_back ({ .key = input.position, .value = input.busWeight, .index = index++ });

    // Of inputs at the same position, the first stays.
    std::ranges::stable_sort (positions, {}, &SearchTreeEntry::key);
    positions.erase (std::ranges::unique (positions, {}, &SearchTreeEntry::key).begin(), positions.end());
    tree = linkSearchTree (positions);

    if (settings.source && settings.inputs.size() > 1)
        vectorControl.assign (*settings.source, *settings.minimum, *settings.maximum);

    if (settings.busSource && settings.busMaximum != settings.busMinimum)
    {
        busSignal = findSignal (*settings.busSource);
        busScale = 2 / (settings.busMaximum - settings.busMinimum);
    }
}

void VectorAxis::update()
{
    if (const auto position = vectorControl.value(); lastPosition.changed (position))
        choose (position);
    signals->publish (busSignal, busValue);
}

void VectorAxis::choose (double position)
{
    const SearchTreeEntry *lower = nullptr, *upper = nullptr;
    for (const auto* entry = tree; entry != nullptr;)
    {
        const bool isAbove = entry->key > position;
        (isAbove ? upper : lower) = entry;
        entry = isAbove ? entry->left : entry->right;
    }

    const auto tolerance = kSamePosition * (positions.back().key - positions.front().key);
    const auto liesOn = [&] (const SearchTreeEntry* entry)
    { return entry != nullptr && std::abs (entry->key - position) <= tolerance; };
    if (liesOn (lower))
        upper = nullptr;
    else if (liesOn (upper))
        lower = std::exchange (upper, nullptr);

    auto weights = lower != nullptr ? std::pair (1.0, 0.0) : std::pair (0.0, 1.0);
    if (lower != nullptr && upper != nullptr)
        weights = weightsFor (switchMode, position - lower->key, upper->key - position, tolerance);

    chosen = { lower != nullptr ? lower->index : -1, upper != nullptr ? upper->index : -1,
               flushSubnormal (weights.first), flushSubnormal (weights.second) };

    const auto busShare = [] (const SearchTreeEntry* entry, double weight)
    { return entry != nullptr ? weight * entry->value : 0.0; };
    const auto busWeight = busShare (upper, chosen.upperWeight) + busShare (lower, chosen.lowerWeight);
    busValue = (busWeight - busMinimum) * busScale - 1;
}
} // namespace vorlan
