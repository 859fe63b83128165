// What moves a link's bytes: a stream, a datagram link or a pipe.
#pragma once

#include "platform/clock.h"

#include <cstddef>
#include <memory>
#include <span>
#include <string_view>

namespace vorlan
{
// One thread at a time sends and receives; neither allocates once the link stands.
class LinkCarrier
{
public:
    virtual ~LinkCarrier() = default;

    // One flushed block. False unless all of it went out in time.
    virtual bool send (std::span<const char> bytes, const platform::Deadline& deadline) = 0;

    // Waits for the next bytes and gives as many as are there and fit. 0: the peer has gone, the time ran
    // out, or the carrier was closed.
    virtual std::size_t receive (std::span<char> room, const platform::Deadline& deadline) = 0;

    // From any thread, the audio thread too: it neither waits nor allocates. It ends a wait that is under
    // way, the peer sees the end of the stream, and every later call fails.
    virtual void close() noexcept = 0;

    // The two ways to a peer, as CoreSckt has them. A carrier that is made connected has neither.
    virtual bool connect (std::int32_t /*port*/, std::string_view /*host*/, const platform::Deadline&)
    {
        return false;
    }

    // It gives the port that it really got.
    virtual std::optional<std::int32_t> bind (std::int32_t /*port*/) { return std::nullopt; }
    virtual bool listen (int /*backlog*/) { return false; }
    virtual std::unique_ptr<LinkCarrier> accept (const platform::Deadline&) { return nullptr; }
};

// For a wait that has a limit of its own.
inline platform::Deadline earlierOf (const platform::Deadline& deadline, int milliseconds)
{
    const int left = deadline.millisecondsLeft();
    return left == platform::kWaitForever || milliseconds < left ? platform::Deadline (milliseconds)
                                                                 : deadline;
}
} // namespace vorlan
