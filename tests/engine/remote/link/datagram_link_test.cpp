// The datagram link against a scripted peer, and against itself through a bad network.
#include "engine/remote/link/datagram_link.h"

#include "tests/engine/remote/link/linked_pair.h"
#include "tests/engine/remote/support/wire_bytes.h"
#include "tests/support/mutation_fuzzer.h"

#include <gtest/gtest.h>

#include <deque>

namespace vorlan
{
namespace
{
using namespace test;
using platform::Deadline;
using platform::IpAddress;
using Datagrams = std::vector<std::string>;

constexpr std::uint32_t kLoopback = 0x7f000001;
constexpr IpAddress kListener { kLoopback, 1 }, kPeer { kLoopback, 2 }, kStranger { kLoopback, 3 };
const Deadline kNever (platform::kWaitForever);

std::string packet (int sequence, int code, const std::string& payload = "")
{
    using wire::bytesOf;
    return "VOSV" + bytesOf (int (payload.size()) + 16) + bytesOf (sequence) + bytesOf (code) + payload;
}

std::string ack (int sequence)
{
    return packet (sequence, 2);
}

struct Arrival
{
    std::string bytes; // none: a wait runs out
    IpAddress from = kPeer;
};

const Arrival kSilence { "" };

struct ScriptedSocket final : platform::DatagramSocket
{
    bool bind (std::uint16_t) override { return true; }
    std::uint16_t port() override { return 9; }
    void close() noexcept override {}

    bool send (std::span<const char> bytes, IpAddress to) override
    {
        sent.emplace_back (bytes.begin(), bytes.end());
        lastTarget = to;
        return true;
    }

    std::optional<Received> receive (std::span<char> room, const Deadline& deadline) override
    {
        lastWait = deadline.millisecondsLeft();
        const auto next = script.empty() ? kSilence : script.front();
        if (! script.empty())
            script.pop_front();
        if (next.bytes.empty())
            return std::nullopt;
        return Received { next.bytes.copy (room.data(), room.size()), next.from };
    }

    std::deque<Arrival> script;
    Datagrams sent;
    IpAddress lastTarget;
    int lastWait = 0;
};

struct ScriptedClient
{
    explicit ScriptedClient (std::deque<Arrival> handshake = { { ack (0), kListener }, { packet (0, 0) } })
    {
        socket->script = std::move (handshake);
        connected = link.connect (kListener.port, "127.0.0.1", kNever);
    }

    void expect (std::deque<Arrival> script)
    {
        socket->script = std::move (script);
        socket->sent.clear();
    }

    bool send (std::string_view text) { return link.send (text, kNever); }

    std::string readAll()
    {
        std::string all, room (5000, ' ');
        while (const auto count = link.receive (room, kNever))
            all.append (room, 0, count);
        return all;
    }

    ScriptedSocket* const socket = new ScriptedSocket;
    DatagramLink link { std::unique_ptr<ScriptedSocket> (socket), kPatientTiming };
    bool connected = false;
};

TEST (DatagramLink, shakesHandsWithNumberZeroAndThenTalksToWhoeverAnswered)
{
    ScriptedClient client;
    ASSERT_TRUE (client.connected);
    EXPECT_EQ (client.socket->sent, (Datagrams { packet (0, 0), ack (0) }));

    client.expect ({ { ack (1) } });
    EXPECT_TRUE (client.send ("abc"));
    EXPECT_EQ (client.socket->sent,
               Datagrams { wire::fromHex ("564f5356 13000000 01000000 03000000 616263") });
    EXPECT_EQ (client.socket->lastTarget, kPeer);

    EXPECT_TRUE (ScriptedClient ({ { packet (0, 0) } }).connected); // The acknowledgement was lost.
    EXPECT_FALSE (ScriptedClient ({ { ack (0), kListener } }).connected);
}

TEST (DatagramLink, cutsBlocksIntoPacketsOf8192Bytes)
{
    ScriptedClient client;
    const auto text = countingText (8177), most = text.substr (0, 8176);
    client.expect ({ { ack (1) }, { ack (2) }, { ack (3) }, { ack (4) } });

    EXPECT_TRUE (client.send (text) && client.send (most) && client.send (""));
    EXPECT_TRUE (client.socket->sent
                 == (Datagrams { packet (1, 1, most), packet (2, 3, text.substr (8176)), packet (3, 3, most),
                                 packet (4, 3) }));
}

TEST (DatagramLink, sendsFiveTimesAndCountsOnlyWholeWaits)
{
    ScriptedClient client;
    client.expect ({});
    EXPECT_FALSE (client.send ("a"));
    EXPECT_EQ (client.socket->sent, Datagrams (5, packet (1, 3, "a")));

    const Arrival stale { ack (0) }, forged { ack (1), kStranger };
    client.expect ({ stale, stale, stale, forged, stale, stale, kSilence, { ack (1) } });
    EXPECT_TRUE (client.send ("b"));
    EXPECT_EQ (client.socket->sent, Datagrams (2, packet (1, 3, "b")));
}

TEST (DatagramLink, queuesWhatComesWhileItAwaitsAnAcknowledgement)
{
    ScriptedClient client;
    client.expect ({ { packet (1, 3, "ab") }, { packet (2, 3, "cd") }, { ack (1) } });
    char first = 0;
    ASSERT_EQ (client.link.receive ({ &first, 1 }, kNever), 1u);

    EXPECT_TRUE (client.send ("x"));
    EXPECT_EQ (client.socket->sent, (Datagrams { ack (1), packet (1, 3, "x"), ack (2) }));
    EXPECT_EQ (client.readAll(), "bcd");
}

TEST (DatagramLink, leavesUnacknowledgedWhatItHasNoRoomFor)
{
    ScriptedClient client;
    const std::string payload (8000, 'p');
    std::deque<Arrival> flood;
    for (int number = 1; number <= 40; ++number)
        flood.push_back ({ packet (number, 1, payload) });
    flood.push_back ({ ack (1) });
    client.expect (flood);

    EXPECT_TRUE (client.send ("x"));
    const auto acknowledged = client.socket->sent.size() - 1;
    EXPECT_LT (acknowledged, 40u);
    EXPECT_EQ (client.readAll().size(), acknowledged * payload.size());
}

TEST (DatagramLink, deliversEachOfItsPeersPacketsOnce)
{
    const auto one = packet (1, 3, "a"), two = packet (2, 3, "b");
    const auto withLength = [&] (int length) { return "VOSV" + wire::bytesOf (length) + one.substr (8); };
    const std::string longest (8192, 'z');

    struct Case
    {
        const char* name;
        std::deque<Arrival> script;
        std::string read;
        Datagrams answers;
    };
    const Case cases[] = {
        { "repeats",
          { { packet (0, 0) }, { one }, { two }, { one }, { two } },
          "ab",
          { ack (0), ack (1), ack (2), ack (1), ack (2) } },
        { "acknowledgement", { { ack (7) }, { one } }, "a", { ack (1) } },
        { "stranger", { { packet (1, 3, "x"), kStranger }, { one } }, "a", { ack (1) } },
        { "two in one", { { one + two } }, "ab", { ack (1), ack (2) } },
        { "one in two",
          { { one.substr (0, 6) }, { "noise", kStranger }, { one.substr (6) } },
          "a",
          { ack (1) } },
        { "too short", { { withLength (15) + two }, { one } }, "a", { ack (1) } },
        { "too long", { { withLength (8209) + two }, { one } }, "a", { ack (1) } },
        { "negative", { { withLength (-1) + two }, { one } }, "a", { ack (1) } },
        { "longest",
          { { packet (1, 3, longest).substr (0, 8192) }, { longest.substr (0, 16) } },
          longest,
          { ack (1) } },
    };

    for (const auto& c : cases)
    {
        ScriptedClient client;
        client.expect (c.script);
        EXPECT_EQ (client.readAll(), c.read) << c.name;
        EXPECT_EQ (client.socket->sent, c.answers) << c.name;
    }
}

TEST (DatagramLink, givesUpReadingAfterFiveRounds)
{
    ScriptedClient client;
    EXPECT_EQ (client.readAll(), "");
    EXPECT_NEAR (client.socket->lastWait, 5 * kPatientTiming.roundMilliseconds,
                 kPatientTiming.roundMilliseconds / 2);
}

TEST (DatagramLink, survivesDamagedPackets)
{
    const auto seed = packet (1, 1, "first") + "|" + ack (1) + "|" + packet (2, 3, countingText (8176)) + "|"
                      + packet (3, 3, "x") + ack (2) + "||" + packet (0, 0);

    fuzz ({ { seed, ack (0) + "|" + packet (0, 0) + "|" + packet (1, 3, "abc") },
            { "|", "|!", ack (1), wire::bytesOf (8208), wire::bytesOf (16), packet (-1, 3, "y") },
            2000 },
          [] (const std::string& input)
          {
              // Bars part the datagrams, and one that begins with "!" is a stranger's.
              std::deque<Arrival> script;
              std::istringstream pieces (input);
              for (std::string piece; std::getline (pieces, piece, '|');)
                  script.push_back ({ piece, piece.starts_with ('!') ? kStranger : kPeer });

              ScriptedClient shaken (script), client;
              client.expect (script);
              for (auto* end : { &shaken, &client })
              {
                  end->send ("abc");
                  EXPECT_LE (end->readAll().size(), input.size());
              }
          });
}

// Stands between a client and its server. A plan has a letter for each datagram in its direction, and goes
// round: '.' passes it, 'x' drops it, '2' doubles it, and '>' holds it back until the next has passed. The
// handshake is spared.
class Relay
{
public:
    Relay (std::int32_t listenerPort, std::string toServer, std::string toClient)
        : listener { kLoopback, std::uint16_t (listenerPort) }, ways { { toServer }, { toClient } }
    {
        socket->bind (0);
        thread = std::jthread ([this] { run(); });
    }

    ~Relay() { socket->close(); }

    std::int32_t port() { return socket->port(); }

    std::atomic<bool> followsPlans { true };

private:
    struct Way
    {
        std::string plan;
        std::size_t count = 0;
        std::string held {};
    };

    void run()
    {
        const Deadline end (3 * kPatienceMilliseconds);
        std::string room (9000, ' ');
        IpAddress client, server = listener;

        while (const auto datagram = socket->receive (room, end))
        {
            if (client.port == 0)
                client = datagram->sender;

            const bool fromClient = datagram->sender == client;
            if (! fromClient && datagram->sender != listener)
                server = datagram->sender;
            forward (room.substr (0, datagram->size), ways[fromClient ? 0 : 1], fromClient ? server : client);
        }
    }

    void forward (const std::string& bytes, Way& way, IpAddress to)
    {
        const bool ofHandshake = bytes.substr (8, 4) == wire::bytesOf (0);
        const char fate = followsPlans && ! ofHandshake ? way.plan[way.count++ % way.plan.size()] : '.';
        for (int copies = fate == '2' ? 2 : fate == '.' ? 1 : 0; copies > 0; --copies)
            socket->send (bytes, to);

        if (const auto late = std::exchange (way.held, fate == '>' ? bytes : ""); ! late.empty())
            socket->send (late, to);
    }

    const std::unique_ptr<platform::DatagramSocket> socket =
        platform::DatagramSocket::open (platform::DatagramReach::oneHost);
    const IpAddress listener;
    Way ways[2];
    std::jthread thread;
};

struct RelayedPair
{
    static constexpr DatagramTiming kTiming { 300, kPatienceMilliseconds };

    RelayedPair (std::string toServer, std::string toClient)
        : relay (listener->localPort(), toServer, toClient),
          ends (*listener, openEndpoint (LinkTransport::udp, 0, kTiming), relay.port())
    {
    }

    const std::unique_ptr<CoreSckt> listener = listenOn (LinkTransport::udp, 1, kTiming);
    Relay relay;
    LinkedPair ends;
};

TEST (DatagramLink, bringsEveryByteOnceAndInOrderThroughABadNetwork)
{
    RelayedPair pair (".x.2...>..2.", "2..x..2.>...2.");
    const auto text = countingText (4500);

    // The word at the end keeps the client there until the last packet of the echo is acknowledged.
    auto echo = std::async (std::launch::async,
                            [&server = *pair.ends.server]
                            {
                                for (int i = 0; i < 3; ++i)
                                    sendText (server, readText (server, 1500));
                                return sendText (server, readText (server, 3));
                            });

    std::string back;
    for (std::size_t start = 0; start < text.size(); start += 1500)
    {
        EXPECT_TRUE (sendText (*pair.ends.client, text.substr (start, 1500)));
        back += readText (*pair.ends.client, 1500);
    }
    EXPECT_EQ (back, text);

    pair.relay.followsPlans = false;
    EXPECT_TRUE (sendText (*pair.ends.client, "end"));
    EXPECT_EQ (readText (*pair.ends.client, 3), "end");
    EXPECT_TRUE (echo.get());
}

TEST (DatagramLink, failsAFlushAtTheFifthLossInARow)
{
    // Whether the answer to the fifth try comes in time is up to the machine, but the byte arrives.
    RelayedPair fourLosses ("xxxx.", ".");
    auto read = std::async (std::launch::async, [&] { return readText (*fourLosses.ends.server, 1); });
    sendText (*fourLosses.ends.client, "a");
    EXPECT_EQ (read.get(), "a");

    RelayedPair fiveLosses ("xxxxx.", ".");
    read = std::async (std::launch::async, [&] { return readText (*fiveLosses.ends.server, 1); });
    EXPECT_FALSE (sendText (*fiveLosses.ends.client, "a"));
    fiveLosses.ends.server->close();
    EXPECT_EQ (read.get(), "failed");
}
} // namespace
} // namespace vorlan
