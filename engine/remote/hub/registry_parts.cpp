// The commands that a hub hands on to its registries.
#include "engine/remote/hub/registry_parts.h"

namespace vorlan
{
namespace
{
enum CommandType : std::int32_t
{
    commandA = 7,
    commandB,
    pairCurrentValues,
    attachRegistry,
    selectMode3,
    selectMode0,
    selectMode1,
    selectMode2,
    infoOn,
    infoOff
};

bool pairValuesOf (CoreOriv& registry, CoreOrav& commands)
{
    constexpr std::int32_t kFirstValue = 106, kSecondValue = 104;

    const auto first = registry.queryValue (kFirstValue, -1);
    return first != -1 && commands.pairValues (first, registry.queryValue (kSecondValue, -1));
}
} // namespace

bool runRegistryCommand (CoreOriv& registry, CoreOrav& commands, std::int32_t value, std::int32_t type)
{
    switch (type)
    {
        case commandA:
            return commands.commandA (value, type);
        case commandB:
            return commands.commandB (value, type);
        case pairCurrentValues:
            return pairValuesOf (registry, commands);
        case attachRegistry:
            return commands.attachRegistry (registry, type);
        case selectMode3:
            return registry.selectMode (3, type);
        case selectMode0:
        case selectMode1:
        case selectMode2:
            return registry.selectMode (type - selectMode0, type);
        case infoOn:
        case infoOff:
            return registry.infoEvent ({ .id = value }, type == infoOn);
        default:
            return registry.genericCommand (value, type);
    }
}
} // namespace vorlan
