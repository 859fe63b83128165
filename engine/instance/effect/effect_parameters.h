// The engine's parameters as its host sees them: in the skin's order, and under its names.
#pragma once

#include "engine/instance/effect/property_port.h"
#include "engine/panel/skin/control_maps.h"
#include "engine/panel/variable_handle.h"

namespace vorlan
{
// Indexes are the host's, and values run from 0 to 1. An index that is no parameter, or that the skin maps
// to none, takes nothing and reads as 0 or empty. Any thread may call it.
class EffectParameters
{
public:
    static constexpr int kMostParameters = 128;
    static constexpr std::int32_t kNoDefault = -2;

    static constexpr bool isParameter (int index) { return index >= 0 && index < kMostParameters; }

    // A served instance leaves it to its client to say which values the host knows.
    EffectParameters (CoreHandle& handle, const SkinMapTables& map, bool isServed);

    int count() const { return parameterCount; }

    float value (int index) const;
    void setValue (int index, float value) const;

    CoreString name (int index) const;
    CoreString display (int index) const { return text (TextId::parameterDisplay, index); }
    CoreString label (int index) const { return text (TextId::parameterUnit, index); }
    std::int32_t skinDefault (int index) const;

    // Notes that the host knows this value. The index is the engine's.
    void confirm (int engineIndex, double value) const;

    // Reports the values that differ from those that the host knows. A parameter that the panel has borrowed
    // for a field of its own is left out.
    void updateHostAutomation (CorePpwr& port);

private:
    std::optional<int> toEngine (int index) const;
    const SkinMapEntry* namedEntry (int index) const;
    CoreString text (TextId id, int index) const;

    CoreHandle& handle;
    const SkinMapTables& map;
    const bool isServed;
    const int parameterCount;

    CoreLock automationLock;
    PropertyArrays excluded { kMostParameters }, changed { kMostParameters };
};
} // namespace vorlan
