// The engine's parameters as its host sees them: in the skin's order, and under its names.
#include "engine/instance/effect/effect_parameters.h"

#include "platform/number_text.h"

#include <algorithm>
#include <numeric>

namespace vorlan
{
namespace
{
constexpr int kBasicParameters = 10; // eight for the program, and the two gains
}

EffectParameters::EffectParameters (CoreHandle& coreHandle, const SkinMapTables& tables, bool served)
    : handle (coreHandle), map (tables), isServed (served),
      parameterCount (std::clamp (kBasicParameters + handle.coreVariables().getbh (ShortId::expansions), 0,
                                  kMostParameters))
{
    std::ranges::fill (excluded.selection, 1);
    std::iota (excluded.firstKeys.begin(), excluded.firstKeys.end(), 0);
    changed.firstKeys = excluded.firstKeys;
}

std::optional<int> EffectParameters::toEngine (int index) const
{
    const int mapped = map.present ? map.bySortedPosition[index].index : index;
    return isParameter (index) && isParameter (mapped) ? std::optional (mapped) : std::nullopt;
}

const SkinMapEntry* EffectParameters::namedEntry (int index) const
{
    const auto& entry = map.bySortedPosition[index];
    return map.present && isParameter (index) && entry.hasName ? &entry : nullptr;
}

float EffectParameters::value (int index) const
{
    const auto mapped = toEngine (index);
    return mapped ? float (handle.getbd (DoubleId::parameterBase, element (*mapped))) : 0;
}

void EffectParameters::setValue (int index, float value) const
{
    if (const auto mapped = toEngine (index))
    {
        handle.setbd (DoubleId::parameterBase, value, element (*mapped));
        confirm (*mapped, value);
    }
}

void EffectParameters::confirm (int engineIndex, double value) const
{
    if (! isServed)
        handle.setbd (DoubleId::parameterAuxiliary, value, element (engineIndex));
}

CoreString EffectParameters::text (TextId id, int index) const
{
    const auto mapped = toEngine (index);
    return mapped ? handle.getbs (id, element (*mapped)) : "";
}

CoreString EffectParameters::name (int index) const
{
    const auto* entry = namedEntry (index);
    return entry != nullptr ? entry->interfaceName : text (TextId::parameterLabel, index);
}

std::int32_t EffectParameters::skinDefault (int index) const
{
    const auto* entry = namedEntry (index);
    return entry != nullptr ? platform::truncateToInt (entry->defaultValue) : kNoDefault;
}

void EffectParameters::updateHostAutomation (CorePpwr& port)
{
    const CoreLock::Hold held (automationLock);
    handle.coreVariables().getab (BoolId::parameterUsesSecondSlot, excluded, handle.instance());
    std::ranges::transform (excluded.values, changed.selection.begin(), std::logical_not());
    handle.coreVariables().getab (BoolId::parameterChanged, changed, handle.instance());

    for (int index = 0; index < kMostParameters; ++index)
    {
        if (changed.values[index] == 0)
            continue;

        const double current = handle.getbd (DoubleId::parameter, element (index));
        if (const int hostIndex = map.present ? map.byIndex[index].index : index; isParameter (hostIndex))
            port.reportParameter (hostIndex, float (current));
        handle.setbd (DoubleId::parameterAuxiliary, current, element (index));
    }
}
} // namespace vorlan
