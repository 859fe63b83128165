// One connection of the engine link, which sends and receives whole messages.
#pragma once

#include "engine/remote/messages/link_messages.h"

namespace vorlan
{
// Belongs to one thread at a time.
class LinkChannel
{
public:
    // Null leaves the channel without a connection; it must then neither send nor receive.
    void setSocket (std::unique_ptr<CoreSckt> connected) { endpoint = std::move (connected); }
    CoreSckt* socket() const { return endpoint.get(); }

    // The channel's own message of a kind that holds many bytes. Used again and again, it stops allocating.
    template <LinkMessage Message>
    Message& reused()
    {
        return std::get<Message> (templates);
    }

    // The messages leave together.
    template <typename... Messages>
    bool send (Messages&&... messages)
    {
        std::apply ([this] (auto&... field) { (field.send (*endpoint), ...); },
                    std::tuple_cat (messages.fields()...));
        return endpoint->flush();
    }

    // The messages, if any, and behind them the acknowledgement.
    template <typename... Messages>
    bool sendAck (Messages&... messages)
    {
        return send (messages..., AckMessage { AckMessage::kSuccess });
    }

    // After a failure the message means nothing, and the two ends are out of step.
    template <LinkMessage Message>
    bool receive (Message& message, Excess excess = Excess::stored)
    {
        return std::apply ([&] (auto&... field) { return (field.receive (*endpoint, excess) && ...); },
                           message.fields());
    }

private:
    std::unique_ptr<CoreSckt> endpoint;
    std::tuple<AudioBlockMessage, IntArrayMessage, BoolArrayMessage, DoubleArrayMessage, ShortArrayMessage>
        templates;
};
} // namespace vorlan
