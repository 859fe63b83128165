// How a server takes part in a peer ring. server/server_settings.cpp reads this from the configuration.
#pragma once

#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
struct RingSettings
{
    CoreString ownAddress = "";       // dotted
    CoreString discoveryAddress = ""; // "$1" to "$4" stand for the parts of the own address
    std::int32_t discoveryPort = 0;   // below 1 there is no ring
    CoreString name = "", suffix = "";
    std::int32_t periodMilliseconds = -1; // below 1 the server neither announces nor pushes
    std::int32_t replication = 1;
    CoreString nextAddress = "";
    std::int32_t nextPort = 0; // only a negative one leaves the choice to the replicas
};
} // namespace vorlan
