// A server's listeners: where they listen, what they leave behind, and the settings that they come from.
#include "engine/remote/client/remote_engine.h"
#include "engine/runtime/engine_error.h"
#include "tests/engine/remote/support/loopback_server.h"
#include "tests/engine/remote/support/wire_bytes.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace test
{
namespace
{
using namespace vorlan;
using namespace wire;

std::unique_ptr<CoreSckt> greeted (const LoopbackServer& server)
{
    const platform::Deadline deadline (20'000);
    auto socket = dialLink (LinkTransport::tcp, server.kHost, server.port, deadline);
    EXPECT_TRUE (socket != nullptr && socket->sendGreeting() && socket->expectGreeting());
    return socket;
}

TEST (Listener, aPlainSocketGetsTheBytesThatOtherClientsExpect)
{
    const auto names = fromHex ("0400000000000000 | 0100000000 | 06000000412e584d4c00");
    const auto rest = fromHex ("0100000000 | 0400000000000000 | 0400000000000000 | 02000000ffff");
    const auto requests = fromHex ("020000000100") + names + fromHex ("020000000000") + names
                          + fromHex ("02000000ed03 | 0400000031000000 | 0400000000000000") + rest
                          + fromHex ("020000000300");

    const LoopbackServer server;
    const auto socket = greeted (server);
    socket->write (requests.data(), requests.size());
    socket->flush();

    std::string answers;
    for (char byte; socket->readExact (&byte, 1);)
        answers += byte;
    EXPECT_EQ (answers,
               names + fromHex ("0400000031000000 | 0400000040000000") + rest + fromHex ("0400000021050000"));
}

TEST (Listener, aSecondOneOnAPipeSharesTheHub)
{
    auto settings = usualServerSettings();
    settings.secondListener = true;

    // The port was free a moment ago, but another process may have been given it since.
    std::optional<LoopbackServer> started;
    ASSERT_TRUE (becomesTrue (
        [&]
        {
            settings.port = LoopbackServer().port;
            return started.emplace (settings).pair->listeners()[0].isListening;
        }));
    const auto& server = *started;
    ASSERT_EQ (server.pair->listeners().size(), 2u);

    RemoteEngine overTcp, overPipe;
    ASSERT_TRUE (overTcp.connectToServer (server.kHost, server.port, {}));
    ASSERT_TRUE (overPipe.connectToServer (" . ", server.port, {}));
    EXPECT_EQ (overTcp.getbi (IntId::serverInstanceCount), 2);
}

TEST (Listener, aPortThatIsTakenIsReportedAndGetsNoRing)
{
    const LoopbackServer first;
    auto settings = usualServerSettings();
    settings.port = first.port;
    settings.ring = { .ownAddress = first.kHost, .discoveryPort = 1, .replication = -1, .nextPort = 77 };
    LoopbackServer second (settings);

    EXPECT_TRUE (first.pair->listeners()[0].isListening);
    EXPECT_FALSE (second.pair->listeners()[0].isListening);
    EXPECT_EQ (second.pair->hub().drnvPart().nextServer().port, -1);
}

TEST (Listener, aClientThatStopsReadingDelaysNoOther)
{
    LoopbackServer server;
    const auto deaf = greeted (server);
    const std::vector<float> samples (50'000);
    const auto start = code (1) + registration (0) + code (0) + registration (0);
    const auto request = code (1000) + block (50'000, 2, 2, { samples, samples });

    deaf->write (start.data(), start.size());
    ASSERT_TRUE (deaf->flush() && becomesTrue ([&] { return server.pair->hub().instanceCount() == 1; }));

    // Until the server is stuck in its answer, and reads no more.
    deaf->setBufferSize (std::int32_t (request.size()));
    for (int i = 0; i < 1000 && deaf->isReady(); ++i)
    {
        deaf->setDeadline (platform::Deadline (300));
        deaf->write (request.data(), request.size());
        deaf->flush();
    }
    ASSERT_FALSE (deaf->isReady());

    RemoteEngine other;
    ASSERT_TRUE (other.connectToServer (server.kHost, server.port, {}));
    EXPECT_EQ (other.getbi (IntId::serverInstanceCount), 2);
    server.pair.reset();
}

#ifdef __linux__
TEST (Listener, endedSessionsKeepNeitherDescriptorNorThread)
{
    LoopbackServer server;
    const auto heldAfter = [&] (int connections)
    {
        const auto ended = server.pair->hub().changeCount() + connections;
        for (int i = 0; i < connections; ++i)
            greeted (server);
        EXPECT_TRUE (becomesTrue ([&] { return server.pair->hub().changeCount() == ended; }));

        // The listener removes ended sessions when it accepts the next client.
        auto last = greeted (server);
        const auto count = [] (const char* folder)
        { return std::distance (std::filesystem::directory_iterator (folder), {}); };
        const auto held = std::pair (count ("/proc/self/fd"), count ("/proc/self/task"));

        last.reset();
        EXPECT_TRUE (becomesTrue ([&] { return server.pair->hub().changeCount() == ended + 1; }));
        return held;
    };
    const auto afterFew = heldAfter (10);
    heldAfter (1000);

    // A thread takes a moment to go.
    EXPECT_TRUE (becomesTrue (
        [&]
        {
            const auto held = heldAfter (0);
            return held.first <= afterFew.first && held.second <= afterFew.second;
        }));
}
#endif

TEST (ServerSettings, comeFromAnEngineThatNeverRunsAndIsGoneAfterwards)
{
    StandInMaker maker;
    const auto settings = readServerSettings (maker, "module/", "A.XML");

    EXPECT_EQ (maker.made (0).path, "module/A.XML");
    EXPECT_TRUE (maker.made (0).options.controllerStopped && maker.made (0).released);
    EXPECT_EQ (settings.versionText, "1.4.556");
    EXPECT_EQ (settings.configFolder, "text 368");
    ASSERT_EQ (settings.servedFolders.size(), 3u + 343);
    EXPECT_EQ (settings.servedFolders[1], "text 72");
    EXPECT_EQ (settings.servedFolders.back(), "text 343");

    maker.opens = false;
    EXPECT_THROW (readServerSettings (maker, "module/", "A.XML"), CoreAnsx);
}
} // namespace
} // namespace test
