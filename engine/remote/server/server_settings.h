// What a server takes from its configuration.
#pragma once

#include "engine/remote/hub/served_instance.h"
#include "engine/remote/link/link_endpoint.h"
#include "engine/remote/ring/ring_settings.h"

#include <vector>

namespace vorlan
{
struct ServerSettings
{
    LinkTransport transport = LinkTransport::tcp;
    std::int32_t port = 0;       // with 0 the system chooses a TCP port
    bool secondListener = false; // on a pipe, beside one on TCP
    CoreString versionText = "";

    CoreString configPath = "";            // the server's own, and that of a client whose own is not found
    CoreString configFolder = "";          // holds configurations that clients may ask for by name
    std::vector<CoreString> servedFolders; // clients may read the files in and below these

    RingSettings ring;
};

// Asks an engine that is made for this purpose alone. Throws when that cannot be opened.
ServerSettings readServerSettings (InstanceMaker& maker, std::string_view moduleFolder,
                                   std::string_view configFileName);
} // namespace vorlan
