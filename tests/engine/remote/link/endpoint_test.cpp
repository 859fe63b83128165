// An endpoint's buffers, and what holds on every transport.
#include "tests/engine/remote/link/linked_pair.h"
#include "tests/engine/remote/support/memory_carrier.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
using namespace test;
using Blocks = std::vector<std::string>;

// A buffer that is exactly full stays pending. It goes out when the next byte needs room, on a
// flush, or when the size grows past what it was at first.
TEST (Endpoint, sendsOnlyAFullOrAFlushedBuffer)
{
    MemoryWire wire;
    const auto endpoint = MemoryCarrier::endpointOn (wire);
    endpoint->setBufferSize (4);
    // Zero must leave the size at 4, since "abcd" still fits as one block below. The flush then
    // finds nothing pending, succeeds and puts no empty block on the wire.
    endpoint->setBufferSize (0);
    EXPECT_TRUE (endpoint->flush());
    endpoint->write ("abcd", 4);
    EXPECT_EQ (wire.blocks, Blocks {});

    // The first of these bytes finds four pending, so "abcd" goes out and "efg" stays. Three
    // pending bytes just fit a size of 3, so shrinking to that sends nothing.
    endpoint->write ("efg", 3);
    endpoint->setBufferSize (3);
    EXPECT_EQ (wire.blocks, Blocks { "abcd" });

    endpoint->setBufferSize (2); // less than is pending
    endpoint->write ("h", 1);
    endpoint->setBufferSize (1024); // as it was at first
    endpoint->write ("i", 1);
    endpoint->setBufferSize (1025);
    // The size of 2 neither splits nor drops "efg": the three bytes go out as one block once "h"
    // needs room. Growing to 1024 keeps "h" pending, so "i" joins it, while growing to 1025 sends
    // "hi".
    EXPECT_EQ (wire.blocks, (Blocks { "abcd", "efg", "hi" }));
}

// One failed transfer, in either direction, must end the endpoint's use for both directions,
// because neither side can know how much of the stream was lost.
TEST (Endpoint, staysBrokenAfterAFailedTransfer)
{
    for (const bool inWrite : { true, false })
    {
        // The waiting bytes give the last read something it could deliver, so its failure cannot
        // come from an empty wire.
        MemoryWire wire { "more" };
        const auto endpoint = MemoryCarrier::endpointOn (wire);
        endpoint->setBufferSize (2);

        wire.closed = true;
        // Three bytes into a buffer of two force a transfer inside write itself, without a flush.
        if (inWrite)
            endpoint->write ("abc", 3);
        else
            EXPECT_EQ (readText (*endpoint, 1), "failed");
        // The wire works again from here on, so what fails below fails because of the state the
        // endpoint keeps.
        wire.closed = false;

        EXPECT_FALSE (endpoint->isReady());
        EXPECT_FALSE (endpoint->flush());
        EXPECT_FALSE (sendText (*endpoint, "d"));
        EXPECT_EQ (readText (*endpoint, 1), "failed");
        // Neither the bytes pending at the failure nor the later "d" may slip out once the wire is
        // back.
        EXPECT_EQ (wire.blocks, Blocks {});
    }
}

TEST (Endpoint, takesOnlyTheWholeGreeting)
{
    using namespace std::string_literals;
    // The greeting is nine bytes, its closing zero included, and the s suffix keeps that zero in
    // the string. The others are one byte short, of the right length with another last byte, and
    // in the wrong case.
    for (const auto& heard : { "V4Server\0"s, "V4Server"s, "V4Servers"s, "v4server\0"s })
    {
        MemoryWire wire { heard };
        EXPECT_EQ (MemoryCarrier::endpointOn (wire)->expectGreeting(), heard == "V4Server\0"s) << heard;
    }
}

TEST (Endpoint, connectsOnlyToADottedAddressAndAPort)
{
    // A live listener stands behind the port, so each refusal below is due to the arguments or the
    // endpoint's state and not to a dead port.
    const auto listener = listenOn (LinkTransport::tcp);
    const auto port = listener->localPort();
    const auto client = openEndpoint (LinkTransport::tcp);

    EXPECT_FALSE (client->connect (port, "localhost"));
    EXPECT_FALSE (client->connect (port, ""));
    // Cut to 16 bits, this number would be the listener's own port again, and the call would
    // wrongly succeed.
    EXPECT_FALSE (client->connect (port + 65536, "127.0.0.1"));
    EXPECT_FALSE (CoreSckt (LinkTransport::tcp).connect (port, "127.0.0.1")); // not open
    // Cut to 16 bits, 65536 would become 0, which asks the system for a free port. openEndpoint
    // drops the result of open, so the refusal shows in bindLocal.
    EXPECT_FALSE (openEndpoint (LinkTransport::tcp, 65536)->bindLocal());
    // The same client was refused three times above and must still be able to connect. Nobody
    // accepts here: a TCP connect is complete once the system has queued it.
    EXPECT_TRUE (client->connect (port, "127.0.0.2")); // It listens on every address.
}

TEST (Endpoint, knowsItsHosts)
{
    // Blanks around the single dot do not count, but a second dot makes it an ordinary host name.
    EXPECT_EQ (CoreSckt::transportForHost (" . "), LinkTransport::namedPipe);
    EXPECT_EQ (CoreSckt::transportForHost (".."), LinkTransport::tcp);
    EXPECT_EQ (resolveHostAddress ("127.1.2.3"), "127.1.2.3");
    EXPECT_EQ (resolveHostAddress (""), "");
}

class EveryTransport : public testing::TestWithParam<LinkTransport>
{
protected:
    // A skip in SetUp keeps the test's body from running. The probe opens a throwaway endpoint,
    // because whether Windows offers these sockets is known only when one is asked for.
    void SetUp() override
    {
#ifdef _WIN32
        if (GetParam() == LinkTransport::localStream && ! CoreSckt (GetParam()).open (0))
            GTEST_SKIP() << "This system has no local sockets.";
#endif
    }

    bool isDatagram() const
    {
        return GetParam() == LinkTransport::udp || GetParam() == LinkTransport::udpBroadcast;
    }

    // The action would wait until the endpoint's deadline, which is twice as far away.
    template <typename Action>
    void expectEndedByClose (CoreSckt& endpoint, Action action)
    {
        using namespace std::chrono;
        // The action blocks in its own thread while this one closes the endpoint under it. The
        // future of std::async waits in its destructor, so what the action captured by reference
        // outlives it even when a check fails.
        auto succeeded = std::async (std::launch::async, action);
        // Still running after 50 ms means that the action really blocks. Otherwise the close would
        // have nothing to end.
        EXPECT_EQ (succeeded.wait_for (50ms), std::future_status::timeout);

        EXPECT_EQ (allocationsDuring ([&] { endpoint.close(); }), 0);
        // Ten seconds of patience against a deadline of twenty: an action that ends in time was
        // ended by close and not by the deadline.
        EXPECT_EQ (succeeded.wait_for (milliseconds (kPatienceMilliseconds / 2)), std::future_status::ready);
        EXPECT_FALSE (succeeded.get());
        EXPECT_FALSE (endpoint.isReady());
    }
};

TEST_P (EveryTransport, carriesGreetingAndLongBlocksBothWaysWithoutAllocating)
{
    const auto [client, server] = LinkedPair::over (GetParam());
    const auto text = countingText (300'000);
    // The text is three times this buffer, so it cannot cross in one piece. The server keeps its
    // first size, and the two ends therefore cut their blocks differently.
    client->setBufferSize (100'000);

    // The server hears the greeting before it sends its own, and the client does the reverse. If
    // both listened first, each would wait for the other.
    auto echo = std::async (std::launch::async,
                            [&, &end = *server] {
                                return end.expectGreeting() && end.sendGreeting()
                                       && sendText (end, readText (end, text.size()));
                            });

    // Made before the counting starts, and filled with readExact, because readText would allocate
    // a string of its own inside the counted stretch.
    std::string back (text.size(), '?');
    const auto roundTrip = [&, &end = *client]
    {
        EXPECT_TRUE (end.sendGreeting() && end.expectGreeting() && sendText (end, text)
                     && end.readExact (back.data(), back.size()));
    };
    EXPECT_EQ (allocationsDuring (roundTrip), 0);
    EXPECT_TRUE (echo.get());
    // Compared outside EXPECT_EQ, which would print 300,000 characters twice on a failure.
    EXPECT_TRUE (back == text);
}

// Both ends are tried, since one came from accept and the other from connect. A read cut short
// gives "failed", which the lambda turns into the false that expectEndedByClose wants.
TEST_P (EveryTransport, closeEndsARead)
{
    const auto pair = LinkedPair::over (GetParam());
    expectEndedByClose (*pair.server, [&] { return readText (*pair.server, 1) != "failed"; });

    const auto other = LinkedPair::over (GetParam());
    expectEndedByClose (*other.client, [&] { return readText (*other.client, 1) != "failed"; });
}

TEST_P (EveryTransport, closeEndsAWriteThatNobodyReads)
{
    const auto pair = LinkedPair::over (GetParam());
    // 256 blocks of 1 MiB are far more than a system is expected to hold for a reader that never
    // reads, so some write has to block. The buffer is as large as a block.
    const auto writeMuch = [&]
    {
        const std::string block (1 << 20, 'x');
        pair.client->setBufferSize (std::int32_t (block.size()));
        for (int i = 0; i < 256; ++i)
            if (! sendText (*pair.client, block))
                return false;
        return true;
    };
    expectEndedByClose (*pair.client, writeMuch);
}

TEST_P (EveryTransport, closeEndsAnAccept)
{
    const auto listener = listenOn (GetParam());
    expectEndedByClose (*listener, [&] { return listener->accept() != nullptr; });
}

TEST_P (EveryTransport, closeAndTheDeadlineEndAConnectThatNobodyAccepts)
{
    const auto listener = listenOn (GetParam(), 1);

    // The system itself takes a few, and on a busy machine one of those may seem to have failed.
    std::vector<std::unique_ptr<CoreSckt>> queued;
    // Each connect that succeeds takes a place in the queue, and its endpoint stays in the vector
    // so that the place stays taken. Three failures within 100 ms each are taken as a full queue.
    // The limit of 64 ends the loop on a system that never refuses.
    for (int failures = 0; failures < 3;)
    {
        ASSERT_LT (queued.size(), 64u);
        queued.push_back (openEndpoint (GetParam()));
        queued.back()->setDeadline (platform::Deadline (100));
        failures += ! queued.back()->connect (listener->localPort(), "127.0.0.1");
    }

    // This client has the long deadline again, so here it is close that has to end the wait.
    const auto client = openEndpoint (GetParam());
    expectEndedByClose (*client, [&] { return client->connect (listener->localPort(), "127.0.0.1"); });
}

TEST_P (EveryTransport, aReadThatRunsOutOfTimeBreaksIt)
{
    const auto pair = LinkedPair::over (GetParam());
    pair.client->setDeadline (platform::Deadline (20));
    EXPECT_EQ (readText (*pair.client, 1), "failed");
    EXPECT_FALSE (pair.client->isReady());
}

// For the two datagram transports this returns at once and counts as passed.
TEST_P (EveryTransport, aClosedPeerIsSeenAfterItsLastBytesAndKillsNobody)
{
    if (isDatagram())
        return;

    for (const bool clientCloses : { true, false })
    {
        const auto pair = LinkedPair::over (GetParam());
        auto& leaving = clientCloses ? *pair.client : *pair.server;
        auto& staying = clientCloses ? *pair.server : *pair.client;
        ASSERT_TRUE (sendText (leaving, "bye"));
        leaving.close();

        // The staying end's own deadline is twenty seconds, so a "failed" within ten comes from
        // the peer's leaving. The bytes sent just before the close must still arrive first.
        const platform::Deadline soon (kPatienceMilliseconds / 2);
        EXPECT_EQ (readText (staying, 3), "bye");
        EXPECT_EQ (readText (staying, 1), "failed");
        EXPECT_GT (soon.millisecondsLeft(), 0);
    }

    const auto pair = LinkedPair::over (GetParam());
    pair.server->close();
    int sends = 0;
    // The first sends may succeed, because the system takes the bytes before it learns that the
    // peer is gone. On POSIX such a write could also raise SIGPIPE and end the whole test process.
    for (; sends < 1000 && sendText (*pair.client, "anybody?"); ++sends)
        platform::sleepMilliseconds (1);
    EXPECT_LT (sends, 1000);
}

TEST_P (EveryTransport, hasOneListenerToAPortUntilThatOpensAnew)
{
    const auto first = listenOn (GetParam());
    const auto port = first->localPort();
    const auto second = openEndpoint (GetParam(), port);
    // Whether the bind or the listen is refused may differ between transports. It is enough that
    // one of them is.
    EXPECT_FALSE (second->bindLocal() && second->listen (8));

    first->close();
    EXPECT_TRUE (first->open (0));
    // A named pipe is not ready just from being opened, while the other transports are.
    EXPECT_EQ (first->isReady(), GetParam() != LinkTransport::namedPipe);
    EXPECT_TRUE (second->open (port) && second->bindLocal() && second->listen (8));
}

// The names stand in the order of the Values list below, since the index picks them. A transport
// added there needs its name here too, or the index runs past the array. GoogleTest wants names of
// letters and digits.
std::string transportName (const testing::TestParamInfo<LinkTransport>& info)
{
    return std::array { "tcp", "udp", "namedPipe", "localStream", "udpBroadcast" }[info.index];
}

INSTANTIATE_TEST_SUITE_P (Endpoint, EveryTransport,
                          testing::Values (LinkTransport::tcp, LinkTransport::udp, LinkTransport::namedPipe,
                                           LinkTransport::localStream, LinkTransport::udpBroadcast),
                          transportName);
} // namespace
} // namespace vorlan
