// How a server describes itself to its ring, and the two forms in which that travels.
#pragma once

#include "engine/runtime/text/engine_string.h"
#include "engine/runtime/text/runtime_texts.h"

#include <optional>
#include <span>
#include <vector>

namespace vorlan
{
// The defaults are what a missing key gives.
struct RingNode
{
    // Name and suffix in one. An empty text may come back from a document as "0", so that counts as empty.
    std::string key() const;

    CoreString name = texts::none, suffix = texts::none;
    CoreString address = texts::none;
    std::int32_t port = 0;
    CoreString payload = texts::none; // "address:port": who it is, whatever it calls itself
    std::int32_t alive = -1;          // its longest silence in microseconds; -1 for the sender itself
};

// For the engine link: one "NODE" each. A text that can't be read holds none.
CoreString writeRingDocument (std::span<const RingNode> nodes);
std::vector<RingNode> readRingDocument (std::string_view text);

// For a datagram: a container image whose one item is a document of the node's keys, with its terminator.
inline constexpr std::size_t kLargestAnnouncement = 1024;

std::optional<std::string> encodeAnnouncement (const RingNode& node);
std::optional<RingNode> decodeAnnouncement (std::string_view datagram);
} // namespace vorlan
