// What a hub's sessions ask of the peer ring. The defaults are those of a server without one.
#pragma once

#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
// Where clients should go on to. A port below 1 is nowhere.
struct NextServer
{
    CoreString address = "";
    std::int32_t port = -1;
};

// Any thread but the audio thread may call it, several at once.
class CoreDrnv
{
public:
    virtual ~CoreDrnv() = default;

    // The ring document: of all nodes, or of this server's own.
    virtual CoreString describeRing (bool /*ownOnly*/) { return ""; }
    virtual bool mergeRing (std::string_view /*document*/) { return false; }

    // Sends the ring document to every peer, and waits for their acknowledgements.
    virtual bool announce() { return false; }

    virtual std::int32_t peerCount() { return 0; }
    bool hasPeers() { return peerCount() > 0; }

    virtual NextServer nextServer() { return {}; }
    virtual void setNextServerPort (std::int32_t) {}
    virtual void setNextServerAddress (std::string_view) {}

    // To the standard output.
    virtual void dumpRing() {}
};
} // namespace vorlan
