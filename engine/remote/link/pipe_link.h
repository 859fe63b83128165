// The carrier for named pipes, at both ends.
//
// A server's named pipe only takes calls. The client makes a private pipe, sends its name to the server in a
// hello, and waits until the server has opened it. The link then runs over the private pipe.
#pragma once

#include "engine/remote/link/closable_slot.h"
#include "engine/remote/link/pipe_packets.h"

#include <deque>

namespace vorlan
{
class PipeServer final : public LinkCarrier
{
public:
    bool send (std::span<const char> bytes, const platform::Deadline& deadline) override;
    std::size_t receive (std::span<char> room, const platform::Deadline& deadline) override;
    void close() noexcept override;

    // The port is the number in the name of the server's pipe.
    bool connect (std::int32_t port, std::string_view host, const platform::Deadline& deadline) override;
    std::optional<std::int32_t> bind (std::int32_t port) override;
    bool listen (int backlog) override;
    std::unique_ptr<LinkCarrier> accept (const platform::Deadline& deadline) override;

private:
    // A client whose hello is not yet whole. It must not keep the others waiting.
    struct Caller
    {
        std::unique_ptr<PipePackets> packets;
        platform::Deadline patience;
        PipeHello hello {};
        std::size_t heard = 0;
    };

    std::unique_ptr<platform::Stream> callServer (std::int32_t port, const platform::Deadline& deadline);
    std::optional<std::string> createPrivatePipe();

    std::unique_ptr<LinkCarrier> hearCallers();
    std::unique_ptr<LinkCarrier> answer (const PipeHello& hello) const;

    ClosableSlot<PipePackets> packets;               // while a client connects, those to the server's pipe
    ClosableSlot<platform::StreamListener> listener; // a client's is its private pipe
    std::string ownName;
    std::deque<Caller> callers;
};

// The name becomes part of a path, so it can only be "VORLANSERVER_" and digits.
std::optional<std::string> pipeNameIn (const PipeHello& hello);
} // namespace vorlan
