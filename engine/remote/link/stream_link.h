// The carrier for TCP and local sockets, whose bytes travel as they are.
#pragma once

#include "engine/remote/link/closable_slot.h"
#include "engine/remote/link/link_carrier.h"
#include "platform/network/stream.h"

namespace vorlan
{
class StreamLink final : public LinkCarrier
{
public:
    // Null when the system gives no such socket.
    static std::unique_ptr<StreamLink> open (platform::StreamKind kind);

    StreamLink (platform::StreamKind kind, std::unique_ptr<platform::Stream> stream);

    bool send (std::span<const char> bytes, const platform::Deadline& deadline) override;
    std::size_t receive (std::span<char> room, const platform::Deadline& deadline) override;
    void close() noexcept override;

    bool connect (std::int32_t port, std::string_view host, const platform::Deadline& deadline) override;
    std::optional<std::int32_t> bind (std::int32_t port) override;
    bool listen (int backlog) override;
    std::unique_ptr<LinkCarrier> accept (const platform::Deadline& deadline) override;

private:
    const platform::StreamKind kind;

    // A listening link has only the listener, any other only the stream.
    ClosableSlot<platform::Stream> stream;
    ClosableSlot<platform::StreamListener> listener;
};
} // namespace vorlan
