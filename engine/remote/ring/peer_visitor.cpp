// The thread that calls on the servers that a ring hears of.
#include "engine/remote/ring/peer_visitor.h"

namespace vorlan
{
PeerVisitor::~PeerVisitor()
{
    requestStop();
    stopAndJoin();
}

void PeerVisitor::noteHeard (const RingNode& node)
{
    const CoreLock::Hold held (lock);
    notes[node.key()] = node;
    wake.signal();
}

void PeerVisitor::noteGone (const std::string& key)
{
    const CoreLock::Hold held (lock);
    notes[key].reset();
    wake.signal();
}

void PeerVisitor::requestStop()
{
    CoreTthh::requestStop();
    wake.signal();
}

void PeerVisitor::run()
{
    for (wake.reset(); ! isStopRequested(); wake.reset())
    {
        for (const auto& [key, node] : takeNotes())
        {
            if (isStopRequested())
                return;

            if (node)
                peers.touchPeer (key, node->address, node->port);
            else
                peers.removePeer (key);
        }
        wake.wait();
    }
}

PeerVisitor::Notes PeerVisitor::takeNotes()
{
    const CoreLock::Hold held (lock);
    return std::exchange (notes, {});
}
} // namespace vorlan
