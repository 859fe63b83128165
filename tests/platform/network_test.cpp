// Addresses, and what the system's sockets must not leave behind. Their traffic is tested with the engine
// link.
#include "platform/network/datagram_socket.h"
#include "platform/network/stream.h"
#include "platform/scheduling.h"

#include <gtest/gtest.h>

#ifdef __linux__
#include "tests/support/temporary_folder.h"

#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <set>
#include <sys/socket.h>
#include <sys/un.h>
#endif

namespace platform
{
namespace
{
constexpr std::uint32_t kLoopback = 0x7f000001;
constexpr int kPatience = 20'000;

TEST (IpAddress, isFourDottedBytesAndAPort)
{
    EXPECT_EQ (parseIpAddress (" 127.0.200.255 ", 65535), (IpAddress { 0x7f00c8ff, 65535 }));

    for (const auto* host :
         { "", "localhost", "127.0.1", "127.0.0.1.", "127.0.0.256", "127.0..1", "127.0.0.-1" })
        EXPECT_FALSE (parseIpAddress (host, 1)) << host;
    for (const int port : { -1, 0, 65536 })
        EXPECT_FALSE (parseIpAddress ("127.0.0.1", port)) << port;
}

TEST (IpAddress, ofThisMachineIsNoLoopbackWhileAnInterfaceHasABetterOne)
{
    const NetworkInterface loopback { kLoopback, true, true }, down { 0x0a000001, false, false },
        first { 0x0a000002, true, false }, second { 0x0a000003, true, false };

    struct Case
    {
        const char* ofOwnName;
        std::vector<NetworkInterface> interfaces;
        const char* expected;
    };
    for (const auto& c : { Case { "127.0.1.1", { loopback, down, first, second }, "10.0.0.2" },
                           { "127.0.1.1", { loopback, down }, "127.0.1.1" },
                           { "", { first }, "10.0.0.2" },
                           { "", {}, "" },
                           { "10.0.0.3", { first, second }, "10.0.0.3" } })
        EXPECT_EQ (addressForOthers (c.ofOwnName, c.interfaces), c.expected);
}

TEST (DatagramSocket, cutsWhatIsTooLongAndOutlivesASendToNobody)
{
    const auto socket = DatagramSocket::open (DatagramReach::oneHost);
    auto gone = DatagramSocket::open (DatagramReach::oneHost);
    ASSERT_TRUE (socket->bind (0) && gone->bind (0));
    const IpAddress own { kLoopback, socket->port() }, nobody { kLoopback, gone->port() };
    gone.reset();

    socket->send (std::string_view ("lost"), nobody);
    ASSERT_TRUE (socket->send (std::string_view ("abcdef"), own));

    std::string room (4, ' ');
    const auto received = socket->receive (room, Deadline (kPatience));
    ASSERT_TRUE (received);
    EXPECT_EQ (room.substr (0, received->size), "abcd");
    EXPECT_EQ (received->sender, own);
}

TEST (Stream, goesOnAfterAReceiveThatRanOutOfTime)
{
    for (const auto kind : { StreamKind::tcp, StreamKind::namedPipe })
    {
        StreamAddress address { { kLoopback, 0 }, "network_test_" + std::to_string (processId()) };
        const auto listener = StreamListener::open (kind);
        ASSERT_TRUE (listener->bind (address) && listener->listen (1));
        EXPECT_EQ (listener->accept (Deadline (5)), nullptr);

        address.ip.port = listener->port();
        const auto client = Stream::open (kind);
        ASSERT_TRUE (client->connect (address, Deadline (kPatience)));
        const auto server = listener->accept (Deadline (kPatience));
        ASSERT_NE (server, nullptr);

        char room[8];
        EXPECT_EQ (server->receive (room, Deadline (0)), 0u);
        EXPECT_EQ (server->receive (room, Deadline (5)), 0u);

        // Sent long after the time-outs above have run out: they must not end the next receive, which has no
        // limit.
        std::jthread late (
            [&]
            {
                sleepMilliseconds (50);
                client->send (std::string_view ("abc"), Deadline (kPatience));
            });
        EXPECT_EQ (server->receive (room, Deadline (kWaitForever)), 3u);
    }
}

TEST (StreamListener, refusesEveryCallAfterItsClose)
{
    for (const auto kind : { StreamKind::tcp, StreamKind::namedPipe })
    {
        const auto listener = StreamListener::open (kind);
        listener->close();
        EXPECT_FALSE (listener->bind ({ { kLoopback, 0 }, "network_test_" + std::to_string (processId()) }));
        EXPECT_FALSE (listener->listen (1));
        EXPECT_EQ (listener->accept (Deadline (kWaitForever)), nullptr);
    }
}

// A client that connects just as the listener looks for the next one must not make the listener miss all
// others. That takes a busy system.
TEST (StreamListener, hearsEveryOneOfManyCallersInARow)
{
    const auto callInARow = []
    {
        const auto listener = StreamListener::open (StreamKind::tcp);
        ASSERT_TRUE (listener->bind ({ { kLoopback, 0 } }) && listener->listen (8));
        const StreamAddress address { { kLoopback, listener->port() } };
        const std::jthread server (
            [&]
            {
                while (const auto caller = listener->accept (Deadline (kWaitForever)))
                    caller->send (std::string_view ("x"), Deadline (kPatience));
            });

        bool answered = true;
        for (int i = 0; i < 100 && answered; ++i)
        {
            const auto client = Stream::open (StreamKind::tcp);
            char room[1];
            answered = client->connect (address, Deadline (kPatience))
                       && client->receive (room, Deadline (kPatience)) == 1;
        }
        EXPECT_TRUE (answered);
        listener->close();
    };

    std::vector<std::jthread> pairs;
    for (int i = 0; i < 8; ++i)
        pairs.emplace_back (callInARow);
}

#ifdef __linux__
std::set<int> openDescriptors()
{
    std::set<int> open;
    for (int descriptor = 0; descriptor < 256; ++descriptor)
        if (fcntl (descriptor, F_GETFD) >= 0)
            open.insert (descriptor);
    return open;
}

TEST (Stream, sendsWithoutDelayIsNotInheritedAndIsFreedByItsClose)
{
    const auto before = openDescriptors();
    const auto listener = StreamListener::open (StreamKind::tcp);
    ASSERT_TRUE (listener->bind ({ { kLoopback, 0 } }) && listener->listen (1));
    const auto client = Stream::open (StreamKind::tcp);
    ASSERT_TRUE (client->connect ({ { kLoopback, listener->port() } }, Deadline (kPatience)));
    const auto server = listener->accept (Deadline (kPatience));

    int undelayed = 0;
    for (const int descriptor : openDescriptors())
        if (! before.contains (descriptor))
        {
            EXPECT_NE (fcntl (descriptor, F_GETFD) & FD_CLOEXEC, 0);
            int on = 0;
            socklen_t size = sizeof on;
            getsockopt (descriptor, IPPROTO_TCP, TCP_NODELAY, &on, &size);
            undelayed += on != 0;
        }
    EXPECT_EQ (undelayed, 2);

    const auto port = listener->port();
    server->close();
    client->close();
    listener->close();
    EXPECT_EQ (openDescriptors(), before);

    // A closed connection still lingers on that port.
    EXPECT_TRUE (StreamListener::open (StreamKind::tcp)->bind ({ { kLoopback, port } }));
}

TEST (StreamListener, takesThePlaceOfADeadSocketFileButOfNoOtherFile)
{
    const test::TemporaryFolder folder;
    const StreamAddress address { .name = folder.path ("socket") }, other { .name = folder.path ("text") };
    std::ofstream (other.name) << "keep";

    sockaddr_un left { AF_UNIX, {} };
    address.name.copy (left.sun_path, sizeof left.sun_path - 1);
    const int killed = socket (AF_UNIX, SOCK_STREAM, 0);
    ASSERT_EQ (bind (killed, reinterpret_cast<sockaddr*> (&left), sizeof left), 0);
    close (killed);

    auto listener = StreamListener::open (StreamKind::localSocket);
    EXPECT_TRUE (listener->bind (address) && listener->listen (4));
    EXPECT_FALSE (StreamListener::open (StreamKind::localSocket)->bind (address));
    EXPECT_TRUE (Stream::open (StreamKind::localSocket)->connect (address, Deadline (kPatience)));
    EXPECT_FALSE (StreamListener::open (StreamKind::localSocket)->bind (other));

    listener.reset();
    EXPECT_FALSE (std::filesystem::exists (address.name));
    EXPECT_TRUE (std::filesystem::exists (other.name));
}

TEST (Stream, asAPipeIsAnAbstractSocketWhoseNameHasNoTerminator)
{
    const auto name = "network_test_" + std::to_string (processId());
    const auto listener = StreamListener::open (StreamKind::namedPipe);
    ASSERT_TRUE (listener->bind ({ .name = name }) && listener->listen (1));

    sockaddr_un abstract { AF_UNIX, {} };
    name.copy (abstract.sun_path + 1, name.size());
    const int plain = socket (AF_UNIX, SOCK_STREAM, 0);
    EXPECT_EQ (connect (plain, reinterpret_cast<sockaddr*> (&abstract), socklen_t (2 + 1 + name.size())), 0);
    close (plain);
}
#endif
} // namespace
} // namespace platform
