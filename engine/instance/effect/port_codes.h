// What each code of the property port reads and writes.
#pragma once

#include "engine/instance/effect/property_port.h"

namespace vorlan
{
struct OpenInstance;

// Sizes are also told without an instance, as far as they don't depend on one.
PortResult portRecordSize (OpenInstance* instance, PortCode code, std::int32_t& size);

PortResult readPortRecord (OpenInstance& instance, PortCode code, std::span<std::byte> data);
PortResult writePortRecord (OpenInstance& instance, PortCode code, std::span<const std::byte> data);
} // namespace vorlan
