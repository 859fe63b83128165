// A link's carrier without a system: it hands out given bytes, then ends, and keeps what is sent.
#pragma once

#include "engine/remote/link/link_endpoint.h"

#include <atomic>
#include <string>
#include <vector>

namespace test
{
struct MemoryWire
{
    std::string sent() const
    {
        std::string all;
        for (const auto& block : blocks)
            all += block;
        return all;
    }

    std::string unread;
    std::vector<std::string> blocks {}; // one for each send
    std::atomic<bool> closed { false };
    int patience = 0; // in milliseconds: how long the last read would have waited
};

// The wire outlives it.
class MemoryCarrier final : public vorlan::LinkCarrier
{
public:
    explicit MemoryCarrier (MemoryWire& ownWire) : wire (ownWire) {}

    static std::unique_ptr<vorlan::CoreSckt> endpointOn (MemoryWire& wire)
    {
        return std::make_unique<vorlan::CoreSckt> (std::make_unique<MemoryCarrier> (wire));
    }

    bool send (std::span<const char> bytes, const platform::Deadline&) override
    {
        if (wire.closed)
            return false;
        wire.blocks.emplace_back (bytes.begin(), bytes.end());
        return true;
    }

    std::size_t receive (std::span<char> room, const platform::Deadline& deadline) override
    {
        wire.patience = deadline.millisecondsLeft();
        const auto count = wire.closed ? 0 : wire.unread.copy (room.data(), room.size());
        wire.unread.erase (0, count);
        return count;
    }

    void close() noexcept override { wire.closed = true; }

private:
    MemoryWire& wire;
};
} // namespace test
