// The servers that one server has heard of.
#include "engine/remote/ring/ring_table.h"

#include <algorithm>

namespace vorlan
{
std::vector<std::string> RingTable::accept (const RingNode& node, std::int64_t nowMilliseconds)
{
    // Peers still pass on a name that this server has given up.
    const auto key = node.key();
    if (isOwn (node) && key != self.key())
        return {};

    std::vector<std::string> gone;
    if (! entries.contains (key))
    {
        for (const auto& [otherKey, other] : entries)
            if (other.node.payload == node.payload)
                gone.push_back (otherKey);

        // The last place is kept for this server.
        if (gone.empty() && ! isOwn (node) && entries.size() >= kMostNodes - 1)
            return {};

        for (const auto& otherKey : gone)
            entries.erase (otherKey);

        entries[key] = { node, nowMilliseconds };
        entries[key].node.alive = -1;
    }

    if (auto& entry = entries[key]; ! isOwn (node) && ! isOwn (entry.node))
    {
        const auto silence = (nowMilliseconds - entry.lastSeenMilliseconds) * 1000;
        entry.lastSeenMilliseconds = nowMilliseconds;
        entry.node.alive = std::max ({ entry.node.alive, node.alive,
                                       std::int32_t (std::clamp<std::int64_t> (silence, 0, INT32_MAX)) });
    }
    return gone;
}

// The new key enters the table here, because a server with several peers sends no announcement from which its
// own table would learn the key.
std::vector<std::string> RingTable::changeOwnSuffix (const CoreString& suffix)
{
    self.suffix = suffix;
    return accept (self, 0);
}

std::vector<RingNode> RingTable::nodes (bool ownOnly) const
{
    std::vector<RingNode> listed;
    for (const auto& [key, entry] : entries)
        if (! ownOnly || isOwn (entry.node))
            listed.push_back (entry.node);
    return listed;
}

std::vector<RingNode> RingTable::replicas (std::int32_t replication) const
{
    auto place = entries.upper_bound (self.key());
    if (place == entries.begin())
        return {};

    std::vector<RingNode> listed;
    for (--place; std::ssize (listed) < std::min<std::ptrdiff_t> (replication, std::ssize (entries));)
    {
        listed.push_back (place->second.node);
        if (++place == entries.end())
            place = entries.begin();
    }
    return listed;
}

std::string RingTable::listing (std::int32_t replication) const
{
    using std::to_string;

    std::string text;
    for (int line = 0; const auto& node : nodes (false))
        text += "RING #(" + to_string (line++) + ") THIS(" + to_string (int (isOwn (node))) + ") PAYLOAD("
                + node.payload.text() + ")-> SGA(" + node.address.text() + ':' + to_string (node.port)
                + ") = NAME_SUFFIX(" + node.name.text() + '_' + node.suffix.text() + ") ALIVE("
                + to_string (node.alive) + ") " + node.key() + '\n';

    for (int line = 0; const auto& node : replicas (replication))
        text += "REPL #(" + to_string (line++) + ") -> " + node.key() + '\n';
    return text + '\n';
}
} // namespace vorlan
