// A session against given bytes: what it does with them, and what it answers.
#include "engine/remote/server/session.h"
#include "engine/runtime/engine_error.h"
#include "tests/engine/remote/support/loopback_server.h"
#include "tests/engine/remote/support/memory_carrier.h"
#include "tests/engine/remote/support/wire_bytes.h"
#include "tests/support/mutation_fuzzer.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

#include <filesystem>

#ifndef _WIN32
#include <sys/stat.h>
#endif

namespace test
{
namespace
{
using namespace vorlan;
using namespace wire;
using Calls = std::vector<std::string>;

const auto kCreate = code (1) + registration (0);
const auto kAttach = code (0) + registration (0);
const auto kAskVersion = code (8) + value (0, text (""));
const auto kVersion = value (0, text ("1.4.556")) + ack;

struct Server
{
    explicit Server (ServerSettings settings = usualServerSettings()) : context (std::move (settings), maker)
    {
    }

    // A whole session, to its end.
    void run (MemoryWire& wire)
    {
        ServerSession (MemoryCarrier::endpointOn (wire), context, [this] { ++prioritiesRaised; }).serve();
        EXPECT_TRUE (wire.closed);
    }

    std::string answer (const std::string& requests)
    {
        MemoryWire wire { greeting + requests };
        run (wire);
        return wire.sent().substr (greeting.size());
    }

    std::string answerAttached (const std::string& requests)
    {
        const auto index = maker.count();
        return answer (kCreate + code (0) + registration (index) + requests).substr (registration (0).size());
    }

    StandInMaker maker;
    ServerContext context;
    int prioritiesRaised = 0;
};

std::string array (int count, std::string_view selection, std::vector<int> values, std::vector<int> keys)
{
    return number (7) + number (count) + code (-1) + field (selection) + elements (values) + elements (keys)
           + elements (keys);
}

TEST (Session, aWrongGreetingIsClosedWithoutAByte)
{
    MemoryWire wire { std::string ("V5Server\0", 9) + kAskVersion };
    Server server;
    server.run (wire);
    EXPECT_EQ (wire.sent(), "");
    EXPECT_GT (wire.patience, 0) << "a client that never greets must go";
}

TEST (Session, answersInTheMessageAndTheWidthThatCame)
{
    struct Case
    {
        int request;
        std::string sent, answered; // the value field; nothing for an acknowledgement alone
    };
    for (const auto& c : { Case { 8, text (""), text ("1.4.556") },
                           { 7, number (false), number (true) },
                           { 22, text (""), field (std::string (8, '\0')) },
                           { 23, number (0), number (platform::processId()) },
                           { 24, number (true), number (false) },
                           { 12, text ("anything"), text ("0") },
                           { 13, number (0), number (3) },
                           { 25, number (0), number (-2) },
                           { 27, text ("label"), "" },
                           { 33, number (0.0), number (-1.0) },
                           { 37, number (true), number (false) },
                           { 5001, number (0), number (-1) },
                           { 5001, number (std::int16_t (0)), number (std::int16_t (-1)) },
                           { 5004, number (7), number (0) },
                           { 5006, text ("x"), text ("") },
                           { 5013, number (true), number (false) },
                           { 5020, number (0.5), "" },
                           { 5021, number (0.0), number (-1.0) },
                           { 5033, number (0), number (-1) },
                           { 5043, number (true), number (false) },
                           { 6001, text ("<"), "" },
                           { 6003, number (0), number (-1) },
                           { 6006, number (true), number (false) } })
        EXPECT_EQ (Server().answer (code (c.request) + value (9, c.sent, 4, 5)),
                   (c.answered.empty() ? "" : value (9, c.answered, 4, 5)) + ack)
            << c.request;
}

TEST (Session, everyCommandOfTheHubIsAcknowledged)
{
    Server server;
    for (const auto& [first, last] : { std::pair { 4, 37 }, { 5000, 5057 }, { 6000, 6006 } })
        for (int request = first; request <= last; ++request)
            EXPECT_TRUE (server.answer (code (request) + value (0, number (0))).ends_with (ack)) << request;
    EXPECT_EQ (server.prioritiesRaised, 1);
}

TEST (Session, theArgumentsOfAnIgnoredRequestAreNotTakenForCommands)
{
    for (const int request : { 999, 1001, 1021, -1 })
    {
        Server server;
        EXPECT_EQ (server.answer (code (request) + kAskVersion), kVersion);
        EXPECT_EQ (server.answer (code (request) + number (1) + registration (0) + kAskVersion), "");
        EXPECT_EQ (server.maker.count(), 0);
    }
    EXPECT_EQ (Server().answerAttached (code (1021) + kAskVersion), kVersion);
    EXPECT_EQ (Server().answer (code (3) + kAskVersion), "");
}

TEST (Session, detachesOnceForEachAttachThatSucceeded)
{
    Server server;
    auto& hub = server.context.hub;

    // The session's attach fails; the engine that takes the index afterwards is somebody else's.
    server.answer (kAttach);
    hub.addInstance (server.maker.make ("", {}), InstanceKind::plain, "");
    const auto before = hub.changeCount();
    server.answer ("");
    EXPECT_EQ (hub.changeCount(), before + 1);
    EXPECT_NE (hub.getInstanceEffect (0), nullptr);

    const auto isAttached = code (24) + value (0, number (false));
    EXPECT_EQ (server.answer (kAttach + kAttach + isAttached + code (0) + registration (9) + isAttached),
               value (0, number (true)) + ack + value (0, number (false)) + ack);
    EXPECT_EQ (server.prioritiesRaised, 4);
    EXPECT_TRUE (becomesTrue ([&] { return server.maker.made (0).released.load(); }));
}

TEST (Session, releasesAtItsEndWhatItMadeForNobody)
{
    Server server;
    server.answer (kCreate + code (2) + registration (0));
    for (const int index : { 0, 1 })
        EXPECT_TRUE (becomesTrue ([&] { return server.maker.made (index).released.load(); })) << index;
}

TEST (Session, anEngineThatDidNotOpenLeavesItDetachedAndIsStillReleased)
{
    Server server;
    server.maker.opens = false;
    EXPECT_EQ (server.answerAttached (code (1005) + value (49, number (0))), "");
    EXPECT_TRUE (becomesTrue ([&] { return server.maker.made (0).released.load(); }));
}

TEST (Session, anExceptionEndsItInOrder)
{
    Server server;
    server.maker.prepare = [] (StandInEngine& engine)
    { engine.onCall = [] (auto&) { throw CoreAnsx ("no"); }; };
    EXPECT_EQ (server.answerAttached (code (1005) + value (49, number (0)) + kAskVersion), "");
    EXPECT_TRUE (becomesTrue ([&] { return server.maker.made (0).released.load(); }));
}

TEST (Session, memberCommandsFindTheirMember)
{
    Server server;
    const auto ask = [] (int request, const std::string& field, int a, int b = -1)
    { return code (request) + value (0, field, a, b); };
    const auto told = [] (const std::string& field, int a, int b = -1)
    { return value (0, field, a, b) + ack; };

    const auto no = number (false), yes = number (true);
    const auto answers = server.answer (
        kCreate + code (2) + registration (0) + code (0) + registration (1) + ask (11, number (0), 0)
        + ask (12, text (""), 0) + ask (37, no, 5, 0) + ask (37, no, 0, 5) + ask (20, no, 0) + ask (17, no, 0)
        + ask (35, no, 0) + ask (29, no, 0) + ask (32, no, 0) + ask (31, text ("B"), 1)
        + ask (28, number (3), 1) + ask (22, text (""), 1));

    EXPECT_EQ (answers, registration (0) + registration (1) + told (number (1), 0)
                            + told (text ("own.xml"), 0) + told (yes, 5, 0) + told (no, 0, 5) + told (yes, 0)
                            + told (yes, 0) + told (yes, 0) + told (yes, 0) + told (no, 0) + ack + ack
                            + told (number (&server.maker.made (1)), 1));
    EXPECT_TRUE (server.maker.made (1).options.member && ! server.maker.made (0).options.member);
    EXPECT_EQ (
        server.maker.made (1).engine.takeCalls(),
        (Calls { "setbb 392 1", "setbb 434 1", "getbb 407", "getbb 410", "setbs 408 B", "setbi 383 3" }));
}

TEST (Session, countsThatTheBytesDoNotBearOutEndIt)
{
    for (const auto& request :
         { code (1017) + array (-1, "", {}, {}), code (1017) + array (2, "\1", {}, { 1, 2 }),
           code (1017) + array (2, "\1\1", {}, { 1 }),
           code (1014) + number (-1) + field ("ab") + number (false),
           code (1014) + number (3) + field ("ab") + number (false),
           code (1012) + number (1) + bytesOf ((64 << 20) + 1) })
    {
        Server server;
        EXPECT_EQ (server.answerAttached (request + kAskVersion), "");
        EXPECT_EQ (server.maker.made (0).engine.takeCalls(), Calls {});
    }
}

TEST (Session, typedCallsTakeOnlyWhatIsMeant)
{
    const auto withoutRange = [] (bool answer)
    { return number (3) + number (answer) + number (false) + number (8) + number (9) + code (-1); };

    Server server;
    EXPECT_EQ (server.answerAttached (code (1001) + withoutRange (false) + code (1017)
                                      + array (1, "\1\1", { 5, 5, 5 }, { 3, 4 }) + code (1014) + number (1)
                                      + field ("ab") + number (false) + code (1015) + number (-77)
                                      + field ("old") + number (true)),
               withoutRange (true) + ack + array (1, "\1", { 6 }, { 3 }) + ack + ack + number (5)
                   + text ("lazy") + number (true) + ack);
    EXPECT_EQ (server.maker.made (0).engine.takeCalls(),
               (Calls { "getbb 3", "getai 7 1", "setck 0 a", "getck 1" }));
}

TEST (Session, aBlockWhoseCountsAreWrongGoesBackUnprocessed)
{
    using Samples = std::vector<std::vector<float>>;
    const std::vector<float> one { 1 }, ones { 1, 1 }, twos { 2, 2 }, threes { 3, 3 };

    struct Case
    {
        int frames, channels, inputs;
        Samples sent, answered = sent;
    };
    Server server;
    for (const auto& c : { Case { 2, 4, 0, { ones, ones, ones, ones }, { threes, threes, ones, ones } },
                           { 2, 2, 4, { ones, ones, ones, ones }, { twos, twos, ones, ones } },
                           { 2, 1, 1, { ones, ones }, { twos, twos } },
                           { 0, 2, 2, { ones, ones } },
                           { -1, 2, 2, { ones, ones } },
                           { 2, 0, 2, { ones, ones } },
                           { 2, 5, 2, { ones, ones, ones, ones } },
                           { 2, 2, 5, { ones, ones } },
                           { 2, 2, -1, { ones, ones } },
                           { 2, 2, 2, { ones, one } },
                           { 2, 3, 2, { ones, ones, ones, one } },
                           { 1 << 30, 2, 2, { ones, ones } } })
        EXPECT_EQ (server.answerAttached (code (1000) + block (c.frames, c.channels, c.inputs, c.sent)),
                   block (c.frames, c.channels, c.inputs, c.answered))
            << c.frames << ' ' << c.channels << ' ' << c.inputs;
}

TEST (Session, aBlockGoesBackInOneSend)
{
    const std::vector<float> samples (4096);
    MemoryWire wire { greeting + kCreate + kAttach + code (1000) + block (4096, 2, 2, { samples, samples }) };
    Server().run (wire);
    EXPECT_EQ (wire.blocks.back(), block (4096, 2, 2, { samples, samples }));
    EXPECT_EQ (wire.patience, platform::kWaitForever) << "only the greeting has a time limit";
}

struct SessionFiles : testing::Test
{
    ServerSettings settings() const
    {
        auto chosen = usualServerSettings();
        chosen.configFolder = folder.path ("listed/");
        chosen.servedFolders = { folder.path ("missing/"), folder.path ("a/") };
        return chosen;
    }

    TemporaryFolder folder;
};

TEST_F (SessionFiles, onlyRegularFilesInTheServedFoldersAreHandedOut)
{
    for (const auto* name : { "a/x", "a/deep/x", "y", "ab/y", "a/huge" })
        folder.write (name, { "by\0tes", 6 });
    std::filesystem::resize_file (std::filesystem::path (folder.path ("a/huge")), (64 << 20) + 1);
#ifndef _WIN32
    std::filesystem::create_symlink (folder.path ("y"), folder.path ("a/link"));
    std::filesystem::create_symlink (folder.path ("ab"), folder.path ("a/door"));
    ASSERT_EQ (mkfifo (folder.path ("a/fifo").c_str(), 0600), 0);
#endif

    Server server (settings());
    const auto expectFile = [&] (const char* name, std::string_view bytes)
    {
        const auto path = text (folder.path() + name);
        EXPECT_EQ (server.answerAttached (code (1016) + path + number (99) + field ("old")),
                   path + number (int (bytes.size())) + field (bytes) + ack)
            << name;
    };
    for (const auto* name : { "a/x", "a\\deep\\X", "ab/../a/x" })
        expectFile (name, { "by\0tes", 6 });
    for (const auto* name :
         { "a/../y", "a\\..\\y", "ab/y", "a/link", "a/door/y", "a/fifo", "a/deep", "a/none", "a/huge" })
        expectFile (name, "");
}

TEST_F (SessionFiles, aConfigurationIsTheListedOneElseTheClientsElseTheServers)
{
    folder.write ("listed/Known.xml", "");
    folder.write ("client/known.xml", "");
    folder.write ("client/other.xml", "");
#ifndef _WIN32
    ASSERT_EQ (mkfifo (folder.path ("client/fifo.xml").c_str(), 0600), 0);
#endif

    Server server (settings());
    const auto client = folder.path ("client/");
    for (const auto& [name, expected] :
         { std::pair<std::string, std::string> { " sub/known.cfg ", folder.path ("listed/") + "Known.xml" },
           { "known.xml", folder.path ("listed/") + "Known.xml" },
           { "other.xml", client + "other.xml" },
           { "none.xml", "own.xml" },
           { "fifo.xml", "own.xml" },
           { "", "own.xml" } })
    {
        const auto index = server.maker.count();
        EXPECT_EQ (server.answer (code (1) + registration (-1, client, name)),
                   registration (index, client, name));
        EXPECT_EQ (server.maker.made (index).path, expected) << name;
    }
}

TEST (Session, survivesDamagedRequests)
{
    const std::vector<float> samples (3, 1);

    FuzzPlan plan { .seeds = { code (1000) + block (3, 4, 4, { samples, samples, samples, samples })
                                   + code (1000) + block (3, 2, 4, { samples, samples }),
                               code (1017) + array (2, "\1\1", { 0, 0 }, { 1, 2 }) + code (1019)
                                   + array (1, "\1", {}, { 1 }) + code (1014) + number (2) + field ("ab")
                                   + number (true) + code (1016) + text ("") + number (0) + field (""),
                               code (0) + registration (1) + code (28) + value (0, number (2), 1, 0)
                                   + code (18) + value (0, number (false), 2, 0) + code (1012)
                                   + value (5, text ("abc")) + code (5020) + value (0, number (0.5), 1, 1) },
                    .tokens = { bytesOf (-1), bytesOf (64 << 20), number (0x7fffffff), field ("") },
                    .rounds = 2000 };
    for (const auto& [first, last] : { std::pair { 0, 37 }, { 1000, 1020 }, { 5040, 5057 }, { 6000, 6006 } })
        for (int request = first; request <= last; ++request)
            plan.tokens.push_back (code (request) + value (1, number (1), 0, 0));

    // To start a server costs a thread, so each one serves several rounds.
    std::optional<Server> server;
    int round = 0;
    fuzz (plan,
          [&] (const std::string& bytes)
          {
              if (round++ % 32 == 0)
                  server.emplace (usualServerSettings());
              server->answerAttached (code (2) + registration (0) + bytes);
              EXPECT_EQ (server->answer (kAskVersion), kVersion);
          });
}
} // namespace
} // namespace test
