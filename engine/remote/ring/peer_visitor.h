// The thread that calls on the servers that a ring hears of.
#pragma once

#include "engine/remote/hub/hub_peers.h"
#include "engine/remote/ring/ring_node.h"
#include "engine/runtime/threads/worker_thread.h"

namespace vorlan
{
// A session that merges a peer's ring must not call that peer itself: the peer may be pushing on the very
// channel that the call needs, and waiting for this session. So calls are noted, and made from here, where a
// server that doesn't answer keeps no announcement waiting either.
class PeerVisitor final : public CoreTthh
{
public:
    explicit PeerVisitor (HubPeers& hubPeers) : peers (hubPeers) {}
    ~PeerVisitor() override;

    // From any thread. Only the last note for a key counts.
    void noteHeard (const RingNode& node);
    void noteGone (const std::string& key);

    void requestStop() override;

private:
    using Notes = std::map<std::string, std::optional<RingNode>>;

    void run() override;
    Notes takeNotes();

    HubPeers& peers;
    CoreLock lock;
    Notes notes;
    SharedEvent wake;
};
} // namespace vorlan
