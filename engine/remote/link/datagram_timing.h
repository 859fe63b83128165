// How long a datagram link waits for its peer.
#pragma once

namespace vorlan
{
struct DatagramTiming
{
    static constexpr int kSendsOfAPacket = 5, kSilentRounds = 5;

    int acknowledgementMilliseconds = 30; // after each send
    int roundMilliseconds = 2000;         // a handshake has one
};
} // namespace vorlan
