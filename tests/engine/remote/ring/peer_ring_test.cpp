// Servers in one process that find each other over the loopback.
#include "engine/remote/ring/peer_ring.h"

#include "engine/remote/client/remote_engine.h"
#include "tests/engine/remote/ring/discovery_port.h"
#include "tests/engine/remote/support/loopback_server.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
using namespace test;
using Keys = std::vector<std::string>;

// The second is an hour in milliseconds, a period that cannot run out during a test.
constexpr int kPatience = 20'000, kHardlyEver = 3'600'000;

// The next port of -1 means that none is configured, which leaves the choice of the next server to
// the ring. Tests that send the announcements themselves pass a period of 0.
RingSettings ringOn (const DiscoveryPort& port, const char* name, int period = 20)
{
    return { .ownAddress = "127.0.0.1",
             .discoveryAddress = "$1.255.255.255",
             .discoveryPort = port.number,
             .name = name,
             .periodMilliseconds = period,
             .replication = 2,
             .nextPort = -1 };
}

// Keeps the order of the document, which the comparisons below rely on.
Keys keysIn (std::string_view document)
{
    Keys keys;
    for (const auto& node : readRingDocument (document))
        keys.push_back (node.key());
    return keys;
}

// Without an address, so that nobody calls it.
RingNode phantom (const char* name)
{
    return { .name = name, .payload = name };
}

struct RingServer : LoopbackServer
{
    explicit RingServer (const RingSettings& settings) : LoopbackServer (with (settings)) {}

    // Static, because it runs before the base class is constructed.
    static ServerSettings with (const RingSettings& ring)
    {
        auto settings = usualServerSettings();
        settings.ring = ring;
        return settings;
    }

    // Reached through the pair, so it must not be called after a test has reset that to end the
    // server.
    CoreDrnv& ring() { return pair->hub().drnvPart(); }
    Keys keys (bool ownOnly = false) { return keysIn (ring().describeRing (ownOnly)); }

    // Polls until both hold at once. The peers are the servers it is connected to, without itself:
    // in a ring of three, each has two.
    bool comesToKnow (const Keys& expected, int peers)
    {
        return becomesTrue ([&] { return keys() == expected && ring().peerCount() == peers; });
    }
};

TEST (PeerRing, threeServersEachNameTheNextAndOutliveOne)
{
    DiscoveryPort port;
    // Started as B, A, C, yet each must list them as A, B, C and take the one behind itself as
    // next, with C going round to A.
    RingServer b (ringOn (port, "B")), a (ringOn (port, "A")), c (ringOn (port, "C"));

    for (const auto& [server, next] : { std::pair { &a, &b }, { &b, &c }, { &c, &a } })
    {
        ASSERT_TRUE (server->comesToKnow ({ "A", "B", "C" }, 2));

        RemoteEngine client;
        ASSERT_TRUE (client.connect (server->kHost, server->port));
        EXPECT_EQ (keysIn (client.getbs (TextId::serverRing)), (Keys { "A", "B", "C" }));
        EXPECT_EQ (client.getbi (IntId::nextServerPort), next->port);
        EXPECT_EQ (client.getbs (TextId::nextServerAddress), "127.0.0.1");
    }

    b.pair.reset();
    // D is put into A alone and never announced, so C can learn of it only from A's ring. B stays
    // listed after its end, but no longer counts as a peer.
    a.ring().mergeRing (writeRingDocument (std::vector { phantom ("D") }));
    EXPECT_TRUE (c.comesToKnow ({ "A", "B", "C", "D" }, 1));

    // Sent on to the dead one, a client comes back.
    EXPECT_TRUE (RemoteEngine().connectToServer (a.kHost, a.port, {}));
}

TEST (PeerRing, serversOfOneNameEndWithDifferentKeys)
{
    DiscoveryPort port;
    RingServer first (ringOn (port, "N")), second (ringOn (port, "N"));

    Keys keys;
    // Both must list the same two keys, while each calls a different one its own. The list is kept
    // outside for the checks below.
    const auto agree = [&]
    {
        keys = first.keys();
        return keys.size() == 2 && keys == second.keys() && first.keys (true).size() == 1
               && second.keys (true).size() == 1 && first.keys (true) != second.keys (true);
    };
    ASSERT_TRUE (becomesTrue (agree));

    // Six digits of the day, ten of the clock, and a random number.
    const auto suffix = keys[1].substr (1);
    // Without the leading N there remain 16 fixed digits and one to five of the random number, so
    // 17 to 21.
    EXPECT_TRUE (suffix.size() >= 17 && suffix.size() <= 21 && suffix.starts_with ('0')) << suffix;
    EXPECT_EQ (suffix.find_first_not_of ("0123456789"), suffix.npos);
}

TEST (PeerRing, aServerUnderANewKeyLosesItsOldEntryAndConnection)
{
    DiscoveryPort port;
    // With a period of 0 the server does not list itself: the expected keys hold B and no A.
    RingServer listening (ringOn (port, "A", 0));
    LoopbackServer other;

    // The key is the name and the suffix together, so this one is B1. It leads to a real server,
    // which makes one peer.
    RingNode node { "B", "1", other.kHost, other.port, "who" };
    port.send (*encodeAnnouncement (node));
    EXPECT_TRUE (listening.comesToKnow ({ "B1" }, 1));

    node.suffix = "2";
    // Name, port and payload stay as they were. The new address cannot be called, so a count of 0
    // shows that the old connection was dropped and not kept under the new key.
    node.address = "nowhere";
    port.send (*encodeAnnouncement (node));
    EXPECT_TRUE (listening.comesToKnow ({ "B2" }, 0));
}

TEST (PeerRing, aDoubledOrDamagedAnnouncementChangesNothing)
{
    DiscoveryPort port;
    RingServer listening (ringOn (port, "A", 0));
    const auto good = *encodeAnnouncement (phantom ("B")), other = *encodeAnnouncement (phantom ("Damaged"));

    auto flipped = other;
    // Flipping the lowest bit turns the D into an E, which is still a readable name. Only a check
    // over the content can tell that it is damaged.
    flipped.at (flipped.find ("Damaged")) ^= 1;
    // C goes last, so by the time it is known, the ones before it have been dealt with.
    for (const auto& datagram : { good, good, flipped, other.substr (0, other.size() - 1), std::string(),
                                  std::string (3000, 'x'), *encodeAnnouncement (phantom ("C")) })
        port.send (datagram);

    // Phantoms have no address, so both are listed and neither becomes a peer.
    EXPECT_TRUE (listening.comesToKnow ({ "B", "C" }, 0));
}

TEST (PeerRing, serversWhoseFirstAnnouncementsAreLostMeetLater)
{
    // Each has a port of its own, and the test is the network between them.
    DiscoveryPort portOfA, portOfB;
    RingServer a (ringOn (portOfA, "A")), b (ringOn (portOfB, "B"));
    // The test takes the first announcement from each port and passes it to nobody, which is how
    // it gets lost.
    ASSERT_TRUE (decodeAnnouncement (portOfA.receive (kPatience))
                 && decodeAnnouncement (portOfB.receive (kPatience)));
    ASSERT_TRUE (a.comesToKnow ({ "A" }, 0) && b.comesToKnow ({ "B" }, 0));

    // One is enough: B then pushes its ring to A.
    portOfB.send (portOfA.receive (kPatience));
    EXPECT_TRUE (a.comesToKnow ({ "A", "B" }, 1) && b.comesToKnow ({ "A", "B" }, 1));
}

TEST (PeerRing, aThousandPushesEachWayAtOnceAllEnd)
{
    DiscoveryPort port;
    RingServer a (ringOn (port, "A")), b (ringOn (port, "B"));
    ASSERT_TRUE (a.comesToKnow ({ "A", "B" }, 1) && b.comesToKnow ({ "A", "B" }, 1));

    // A link that had broken would be made anew, and each session that ends counts as a change.
    const auto changes = [&] { return std::pair (a.pair->hub().changeCount(), b.pair->hub().changeCount()); };
    const std::pair threeAttachesEach (3, 3);
    // Waits until the counts have settled, so that the comparison at the end starts from a known
    // state.
    ASSERT_TRUE (becomesTrue ([&] { return changes() == threeAttachesEach; }));

    const auto push = [] (RingServer* server)
    {
        for (int i = 0; i < 1000; ++i)
        {
            server->ring().announce();
            server->ring().nextServer();
        }
    };
    {
        // Both threads are joined at the closing brace, so the counts are read after the last
        // push.
        const std::jthread first (push, &a), second (push, &b);
    }
    EXPECT_EQ (changes(), threeAttachesEach);
}

TEST (PeerRing, aConfiguredPortWinsOverTheReplicas)
{
    DiscoveryPort port;
    // Seen from A, the next in the ring is B, with port 2 and the address "second".
    const auto document = writeRingDocument (std::vector {
        RingNode { "A", "", "127.0.0.1", 1, "127.0.0.1:1" }, RingNode { "B", "", "second", 2, "second:2" } });
    struct Case
    {
        int replication, configuredPort, expectedPort;
    };
    // Without a configured port, two replicas lead to B's port 2. A configured 0 counts as a
    // choice and wins just as 9 does. With a replication of 1 or -1 the ring names nobody and the
    // port stays -1.
    for (const auto& c : { Case { 2, -1, 2 }, { 2, 0, 0 }, { 2, 9, 9 }, { 1, -1, -1 }, { -1, -1, -1 } })
    {
        InstanceHub hub;
        auto settings = ringOn (port, "A", 0);
        settings.replication = c.replication;
        {
            CoreDrng ring (hub, 1, settings);
            hub.drnvPart().mergeRing (document);
            hub.drnvPart().setNextServerAddress ("configured");
            hub.drnvPart().setNextServerPort (c.configuredPort);

            EXPECT_EQ (ring.nextServer().port, c.expectedPort);
            // Address and port come from the same source: B's address goes with B's port, and
            // otherwise the configured address is used.
            EXPECT_EQ (ring.nextServer().address, c.expectedPort == 2 ? "second" : "configured");
        }
        // Once the ring is gone, the hub no longer reaches it, and the address configured there is
        // gone too.
        EXPECT_EQ (hub.drnvPart().nextServer().address, "");
    }
}

TEST (PeerRing, endsWithoutWaitingForItsPeriodOrForAStalledPeer)
{
    struct StalledRing final : CoreDrnv
    {
        bool mergeRing (std::string_view) override
        {
            asked.signal();
            // Forty seconds, twice the deadline below, so a server that waited for this answer
            // would be noticed.
            return released.wait (2 * kPatience);
        }

        SharedEvent asked, released;
    } stalled;

    LoopbackServer peer;
    // The stalled part was declared before the peer, so it is destroyed after it and stays valid
    // while the hub may still call it.
    peer.pair->hub().installDrnvPart (&stalled);

    DiscoveryPort port;
    RingServer sleeping (ringOn (port, "A", kHardlyEver));
    ASSERT_TRUE (sleeping.comesToKnow ({ "A" }, 0));
    // One deadline covers both endings, the one in the middle of an hour's sleep and the one in
    // the middle of a push.
    const platform::Deadline deadline (kPatience);
    sleeping.pair.reset();

    RingServer pushing (ringOn (port, "A"));
    port.send (*encodeAnnouncement ({ "B", "", peer.kHost, peer.port, "who" }));
    // From here the push is known to hang inside the peer, so the reset below meets it unfinished.
    EXPECT_TRUE (stalled.asked.wait (kPatience));
    pushing.pair.reset();

    EXPECT_GT (deadline.millisecondsLeft(), 0);
    // Lets the peer's call return before the peer itself is torn down at the end of the test.
    stalled.released.signal();
}

TEST (Discovery, announcesUntilItHasTwoPeersAndPushesFromTheFirst)
{
    // It stops the thread after three cycles.
    struct CountingRing final : CoreDrnv
    {
        std::int32_t peerCount() override
        {
            // The count of peers is asked once in a cycle, which makes it a clock: the third
            // question asks the thread to stop.
            if (++cycles == 3)
                discovery->requestStop();
            return peers;
        }

        bool announce() override { return ++pushes > 0; }

        CoreDdsc* discovery = nullptr;
        int peers = 0, cycles = 0, pushes = 0;
    };

    struct Case
    {
        int peers, datagrams, pushes;
    };
    // Without peers it announces three times and pushes nothing. With one it does both in each of
    // three cycles. With two it announces just the first time and goes on pushing.
    for (const auto& c : { Case { 0, 3, 0 }, { 1, 3, 3 }, { 2, 1, 3 } })
    {
        DiscoveryPort port;
        CountingRing ring;
        CoreDdsc discovery (ring, phantom ("A"), platform::parseIpAddress (port.kAddress, port.number), 1);
        // The two need each other, so the pointer is set after both exist and before the thread
        // starts, which uses it in its third cycle.
        ring.discovery = &discovery;
        ring.peers = c.peers;
        discovery.start();
        discovery.stopAndJoin();

        // This does not decode as an announcement, so the count ends here and need not wait twenty
        // seconds for a datagram that never comes. The limit of ten bounds the loop in case far
        // too many were sent.
        port.send ("end");
        int datagrams = 0;
        while (datagrams < 10 && decodeAnnouncement (port.receive (kPatience)))
            ++datagrams;
        EXPECT_EQ (datagrams, c.datagrams) << c.peers;
        EXPECT_EQ (ring.pushes, c.pushes) << c.peers;
    }
}
} // namespace
} // namespace vorlan
