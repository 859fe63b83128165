// The servers that one server has heard of, itself among them, in the order of their keys.
#pragma once

#include "engine/remote/ring/ring_node.h"

#include <map>

namespace vorlan
{
// A node leaves only when its server turns up under another key. It has no lock of its own.
class RingTable
{
public:
    // Anybody can make nodes up, and every server of the ring would keep them.
    static constexpr int kMostNodes = 1000;

    explicit RingTable (RingNode ownNode) : self (std::move (ownNode)) {}

    const RingNode& ownNode() const { return self; }
    bool isOwn (const RingNode& node) const { return node.payload == self.payload; }

    // Another server has this one's key.
    bool collidesWith (const RingNode& node) const { return ! isOwn (node) && node.key() == self.key(); }

    bool contains (const RingNode& node) const { return entries.contains (node.key()); }

    // Both return the keys that have left. A full table takes no new server in, but always its own.
    std::vector<std::string> accept (const RingNode& node, std::int64_t nowMilliseconds);
    std::vector<std::string> changeOwnSuffix (const CoreString& suffix);

    std::vector<RingNode> nodes (bool ownOnly) const;

    // At most that many, from this server's place onwards and round the end.
    std::vector<RingNode> replicas (std::int32_t replication) const;

    // For people.
    std::string listing (std::int32_t replication) const;

private:
    struct RingEntry
    {
        RingNode node; // its `alive` is the longest silence that anybody has seen
        std::int64_t lastSeenMilliseconds = 0;
    };

    RingNode self;
    std::map<std::string, RingEntry> entries;
};
} // namespace vorlan
