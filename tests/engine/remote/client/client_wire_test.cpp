// A client against given bytes: what it sends, and what it makes of any reply.
#include "engine/remote/client/remote_engine.h"
#include "engine/runtime/engine_error.h"
#include "engine/runtime/log/engine_log.h"
#include "tests/engine/remote/support/memory_carrier.h"
#include "tests/engine/remote/support/wire_bytes.h"
#include "tests/support/mutation_fuzzer.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <deque>
#include <thread>

namespace test
{
namespace
{
using namespace vorlan;
using namespace wire;

// Each connection that the client opens answers the greeting, and then the next of the replies.
struct Scripted
{
    explicit Scripted (std::vector<std::string> givenReplies = {}) : replies (std::move (givenReplies)) {}

    std::unique_ptr<CoreSckt> dial()
    {
        const auto reply = wires.size() < replies.size() ? replies[wires.size()] : "";
        auto& wire = wires.emplace_back();
        wire.unread = greeting + reply;
        return MemoryCarrier::endpointOn (wire);
    }

    std::string sentOn (int channel) const { return wires.at (channel).sent().substr (greeting.size()); }

    std::vector<std::string> replies;
    std::deque<MemoryWire> wires;
    RemoteEngine client { [this] (auto...) { return dial(); } };
};

struct Connected : Scripted
{
    explicit Connected (std::vector<std::string> givenReplies = {}) : Scripted (std::move (givenReplies))
    {
        EXPECT_TRUE (client.connect ("host", 1));
    }
};

template <typename Action>
std::string failureOf (Action&& action)
{
    try
    {
        action();
        return "none";
    }
    catch (const CoreAnsx& failure)
    {
        return failure.what();
    }
}

template <typename Sample>
void play (RemoteEngine& client, std::vector<Sample>& samples, std::int16_t channels = 2)
{
    void* const pointers[] { samples.data(), samples.data(), samples.data(), samples.data() };
    client.process ({ .inputs = pointers,
                      .outputs = pointers,
                      .frames = std::int32_t (samples.size()),
                      .tempo = 120,
                      .doublePrecision = sizeof (Sample) == sizeof (double),
                      .channels = channels });
}

TEST (ClientWire, aPlainSocketSeesTheBytesThatOtherServersExpect)
{
    const auto attach = fromHex ("020000000000 | 0400000000000000 | 0100000000 | 0100000000");
    const auto names = fromHex ("0400000000000000 | 0100000000 | 06000000412e584d4c00");
    const auto rest = fromHex ("0100000000 | 0400000000000000 | 0400000000000000 | 02000000ffff");
    const auto close = fromHex ("020000000300");

    struct Turn
    {
        int channel;
        std::string request, reply;
    };
    const Turn turns[] {
        { 0, fromHex ("020000000100") + names, names },
        { 0, attach, "" },
        { 1, attach, "" },
        { 2, attach, "" },
        { 0, code (8) + value (366, text ("")), value (366, text ("1.4.1000")) + ack },
        { 0, fromHex ("02000000ed03 | 0400000031000000 | 0400000000000000") + rest,
          fromHex ("0400000031000000 | 0400000040000000") + rest + fromHex ("0400000021050000") },
        { 0, close, "" },
        { 1, close, "" },
        { 2, close, "" },
    };

    CoreSckt listener (LinkTransport::tcp);
    ASSERT_TRUE (listener.open (0) && listener.bindLocal() && listener.listen (3));
    listener.setDeadline (platform::Deadline (20'000));
    const std::jthread clientThread (
        [port = listener.localPort()]
        {
            RemoteEngine client;
            EXPECT_TRUE (client.connectToServer ("127.0.0.1", port, { .fileName = "A.XML" }));
            EXPECT_EQ (client.latency(), 64);
            EXPECT_EQ (client.serverName(), "127.0.0.1:" + std::to_string (port));
        });

    std::vector<std::unique_ptr<CoreSckt>> sockets;
    const auto answer = [&] (const Turn& turn)
    {
        auto& socket = *sockets[turn.channel];
        std::string request (turn.request.size(), '?');
        socket.setDeadline (platform::Deadline (20'000));
        socket.readExact (request.data(), request.size());
        EXPECT_EQ (request, turn.request);
        socket.write (turn.reply.data(), turn.reply.size());
        socket.flush();
    };
    for (int channel = 0; channel < 3; ++channel)
    {
        ASSERT_NE (sockets.emplace_back (listener.accept()), nullptr);
        answer ({ channel, greeting, greeting });
    }
    std::ranges::for_each (turns, answer);
}

TEST (ClientWire, theIdChoosesCodeAndChannel)
{
    struct Case
    {
        std::function<void (RemoteEngine&)> call;
        int channel;
        std::string sent;
    };
    for (const auto& c :
         std::initializer_list<Case> {
             { [] (auto& e) { e.getbi (IntId (448)); }, 0, code (5055) + value (448, number (0)) },
             { [] (auto& e) { e.getbb (BoolId (448)); }, 0, code (5002) + value (448, number (false)) },
             { [] (auto& e) { e.getbd (DoubleId (467)); }, 0, code (1003) + value (467, number (0.0)) },
             { [] (auto& e) { e.setbi (IntId (469), 7); }, 0, code (1008) + value (469, number (7)) },
             { [] (auto& e) { e.setbs (TextId (487), ""); }, 0, code (6001) + value (487, text ("")) },
             { [] (auto& e) { e.getbl (LongId (226)); }, 2, code (1005) + value (226, number (0)) },
             { [] (auto& e) { e.setbv (CommandId (9), element (4, 5)); }, 0,
               code (1013) + value (9, number (false), 4, 5) },
             { [] (auto& e) { e.getck (true); }, 0, code (1015) + number (0) + field ("") + number (true) },
             { [] (auto& e) { EXPECT_TRUE (e.getbb (BoolId (398))); }, 0, "" } })
    {
        Connected link;
        failureOf ([&] { c.call (link.client); });
        for (int channel = 0; channel < 3; ++channel)
            EXPECT_EQ (link.sentOn (channel), channel == c.channel ? c.sent : "");
        EXPECT_TRUE (c.sent.empty() || link.wires[c.channel].patience > 5000)
            << "the connect's limit is over";
    }
}

TEST (ClientWire, repliesShareOneLimitDuringAnOpeningAndAClosing)
{
    struct Case
    {
        std::function<void (RemoteEngine&)> next;
        int more, atMost; // milliseconds for a reply that doesn't come
    };
    for (const auto& c : { Case { [] (auto&) {}, 5000, 9995 },
                           { [] (auto& e) { e.allowLongWaits(); }, 59'000, 60'000 },
                           { [] (auto& e)
                             {
                                 e.abandonWaits();
                                 platform::sleepMilliseconds (5);
                             },
                             -1, 995 } })
    {
        Scripted link ({ registration (0) + value (366, text ("1")) + ack + value (49, number (64)) + ack });
        ASSERT_TRUE (link.client.connectToServer ("host", 1, {}));
        platform::sleepMilliseconds (5);
        c.next (link.client);

        link.client.getbi (IntId (12));
        EXPECT_GT (link.wires[0].patience, c.more);
        EXPECT_LE (link.wires[0].patience, c.atMost);
    }
}

TEST (ClientWire, aBlockIsOneSendOfTheKnownSize)
{
    const auto sizeOf = [] (auto sample, int frames, std::int16_t channels)
    {
        Connected link;
        std::vector samples (frames, sample);
        play (link.client, samples, channels);
        EXPECT_EQ (link.wires[1].blocks.size(), frames > 0 ? 2u : 1u); // behind the greeting
        return link.sentOn (1).size();
    };
    EXPECT_EQ (sizeOf (0.0f, 256, 2), 2126u);
    EXPECT_EQ (sizeOf (0.0, 256, 2), 4182u);
    EXPECT_EQ (sizeOf (0.0, 256, 4), 8262u);
    EXPECT_EQ (sizeOf (0.0, 8192, 4), 262'214u);
    EXPECT_EQ (sizeOf (0.0f, 0, 2), 0u);
}

TEST (ClientWire, onlyAVersionThatSortsLateEnoughIsAskedForTheNextServer)
{
    for (const auto& [version, asked] :
         { std::pair { "1.4.1000", false }, { "1.4.378", false }, { "1.4.379", true }, { "1.4.4", true } })
    {
        const auto zero = value (0, number (0)) + ack;
        Scripted link ({ registration (5) + value (366, text (version)) + ack + zero + zero });
        EXPECT_TRUE (link.client.connectToServer ("host", 1, { .member = true }));
        EXPECT_TRUE (link.sentOn (0).starts_with (code (2)));
        EXPECT_EQ (link.sentOn (0).find (code (6003)) != std::string::npos, asked) << version;
        EXPECT_EQ (link.sentOn (2), code (0) + registration (5));
    }
}

TEST (ClientWire, aConnectThatFailsAnywhereLeavesNothingOpen)
{
    const auto version = value (366, text ("1.0"));
    for (const auto& reply : { std::string(), registration (0), registration (0) + version + number (7),
                               registration (0) + version + ack })
    {
        Scripted link ({ reply });
        EXPECT_FALSE (link.client.connectToServer ("host", 1, {}));
        EXPECT_FALSE (link.client.isConnected());
        EXPECT_EQ (failureOf ([&] { link.client.getbi (IntId (1)); }), "getbi");
    }
}

TEST (ClientWire, aWrongAcknowledgementOnlyThrows)
{
    // The third reply is cut short, and must not be filled up with what is left of the second.
    Connected link ({ number (0) + ack + field ("\x21") + value (1, number (9)) + field ("") + ack });
    const auto set = [&] { link.client.setbh (ShortId (1), 2); };

    EXPECT_EQ (failureOf (set), "setbh");
    EXPECT_EQ (failureOf (set), "none");
    EXPECT_EQ (failureOf (set), "setbh");
    EXPECT_EQ (failureOf ([&] { link.client.getbl (LongId (1)); }), "getbl");
    EXPECT_EQ (failureOf (set), "none");
}

TEST (ClientWire, aFailedTransferBreaksAllThreeLinks)
{
    for (const auto& reply : { number (1) + bytesOf (-1), number (1) + bytesOf ((64 << 20) + 1), number (1) })
    {
        Connected link ({ reply, "", value (226, number (true)) + ack });
        EXPECT_EQ (link.client.getbs (TextId (1)), "0");
        EXPECT_TRUE (link.client.isBroken() && link.wires[1].closed && link.wires[2].closed);

        IndexedValueList<double> list (1);
        list.values = { 7 };
        link.client.getad (DoubleId (1), list);
        EXPECT_EQ (list.values[0], 7);
        EXPECT_FALSE (link.client.getbb (BoolId (226)));
        EXPECT_EQ (link.client.getck (false), "");
        EXPECT_EQ (failureOf ([&] { link.client.setbs (TextId (1), "x"); }), "setbs");
        EXPECT_EQ (link.sentOn (2), "");
    }
}

TEST (ClientWire, aBrokenLinkIsLoggedOnceAndNotByTheAudioThread)
{
    const TemporaryFolder folder;
    folder.write ("link.log", "");
    engineLogSetFolder (folder.path());
    engineLogSetFileName ("link.log");
    engineLogSetLevel (1);

    Connected link;
    std::vector<float> samples (4);
    play (link.client, samples);
    EXPECT_TRUE (link.client.isBroken());
    EXPECT_EQ (folder.read ("link.log"), "");

    for (const int id : { 1, 1, 226 })
        link.client.getbi (IntId (id));
    EXPECT_EQ (std::ranges::count (folder.read ("link.log"), '\n'), 1);

    engineLogSetLevel (-1);
    engineLogSetFileName ("");
}

TEST (ClientWire, aReplyCountsForNoMoreThanCameAndNoMoreThanFits)
{
    const auto array = [] (int count, std::vector<int> values)
    {
        return number (1) + number (count) + code (-1) + field ("") + elements (values) + field ("")
               + field ("") + ack;
    };
    Connected link ({ value (1, number (-1)) + ack + value (1, field ("\x05")) + ack
                      + value (1, field (bytesOf (6) + std::string (3000, 'x'))) + ack + number (1000)
                      + field ("short") + number (false) + ack + number (3) + field ("longer")
                      + number (false) + ack + array (9, { 4 }) + array (3, { 1, 2, 3 }) });

    for (const int expected : { -1, 5, 6 })
        EXPECT_EQ (link.client.getbi (IntId (1)), expected);
    EXPECT_EQ (link.client.getck (false), "short");
    EXPECT_EQ (link.client.getck (false), "lon");

    IndexedValueList<std::int32_t> list (2);
    for (const auto& expected : { std::vector { 4, 0 }, { 1, 2 } })
    {
        link.client.getai (IntId (1), list);
        EXPECT_EQ (list.values, expected);
    }
}

TEST (ClientWire, theOutputsChangeOnlyForAWholeReplyWithEnoughFiniteSamples)
{
    const std::vector<float> many (20'000, 3), one { 4 }, two { 5, 5 };
    const std::vector<float> endless { 5, INFINITY }, nonsense { NAN, 5 };
    const auto whole = block (2, 2, 2, { two, two });
    Connected link ({ value (49, number (64)) + ack,
                      block (2, 2, 2, { two, one }) + block (2, 2, 2, { endless, two })
                          + block (2, 2, 2, { two, nonsense }) + block (2, 2, 2, { many, many })
                          + whole.substr (0, whole.size() - 1) });
    link.client.getbl (LongId::latency);

    std::vector<float> samples { 1, 1 };
    for (const auto& [sample, latency] :
         { std::pair { 1.0f, 64 }, { 1.0f, 64 }, { 1.0f, 64 }, { 3.0f, 64 }, { 3.0f, 0 } })
    {
        play (link.client, samples);
        EXPECT_EQ (samples, std::vector (2, sample));
        EXPECT_EQ (link.client.latency(), latency);
    }
}

TEST (ClientWire, aLatencyThatMakesNoSenseIsNotPassedOn)
{
    for (const auto& [told, passedOn] : { std::pair { INT32_MAX, 1 << 20 }, { -5, 0 } })
    {
        Connected link ({ value (49, number (told)) + ack });
        link.client.refreshLatency();
        EXPECT_EQ (link.client.latency(), passedOn);
    }
}

TEST (ClientWire, survivesDamagedReplies)
{
    const std::vector<float> samples (4, 1);
    const auto entries = elements (std::vector { 1, 2 });
    const auto calls = registration (0) + value (366, text ("1.4.556")) + ack + value (489, number (0)) + ack
                       + value (49, number (64)) + ack + number (3) + field ("ab") + number (false) + ack
                       + number (1) + number (2) + code (-1) + field ("\1\1") + entries + entries + entries
                       + ack + value (1, number (0.5)) + ack + ack;

    fuzz ({ .seeds = { calls, block (4, 2, 2, { samples, samples }) },
            .tokens = { ack, bytesOf (-1), bytesOf (64 << 20), field (""), number (0x7fffffff) },
            .rounds = 150 },
          [&] (const std::string& bytes)
          {
              // Whichever seed it came from, it is tried on both channels.
              for (const auto& callReplies : { bytes, calls })
              {
                  Scripted link ({ callReplies, bytes });
                  if (! link.client.connectToServer ("host", 1, {}))
                      continue;

                  auto block = samples;
                  IndexedValueList<std::int32_t> list (2);
                  play (link.client, block);
                  failureOf (
                      [&]
                      {
                          EXPECT_LE (link.client.getck (false).view().size(), callReplies.size());
                          link.client.getai (IntId (1), list);
                          link.client.getbd (DoubleId (1));
                          link.client.setbv (CommandId (1));
                      });
                  EXPECT_EQ (list.entryCount(), 2u);
              }
          });
}
} // namespace
} // namespace test
