// What all listeners and sessions of one server share.
#pragma once

#include "engine/remote/hub/instance_hub.h"
#include "engine/remote/server/server_files.h"

namespace vorlan
{
struct ServerContext
{
    ServerContext (ServerSettings serverSettings, InstanceMaker& instanceMaker)
        : settings (std::move (serverSettings)), maker (instanceMaker)
    {
    }

    const ServerSettings settings;
    const ServerFiles files { settings };
    InstanceMaker& maker;
    InstanceHub hub;
};
} // namespace vorlan
