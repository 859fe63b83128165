// A client and a server together, over the loopback address and over a pipe.
#include "engine/remote/client/remote_engine.h"
#include "engine/runtime/engine_error.h"
#include "tests/engine/remote/support/loopback_server.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <numeric>
#include <thread>
#include <xmmintrin.h>

namespace test
{
namespace
{
using namespace vorlan;
using Calls = std::vector<std::string>;

// On a loaded machine even a willing server may take more than a second.
constexpr LinkPatience kAmplePatience { 30'000, 30'000, 30'000, 30'000 };

template <typename Sample>
struct Block
{
    explicit Block (int frames, Sample first = 1)
    {
        for (auto& channel : channels)
        {
            channel.resize (frames);
            std::iota (channel.begin(), channel.end(), first);
            first += 100'000;
        }
    }

    void playInPlace (EngineVariables& engine, AudioCall call = {})
    {
        void* const pointers[] { channels[0].data(), channels[1].data(), channels[2].data(),
                                 channels[3].data() };
        call.inputs = call.outputs = pointers;
        call.frames = std::int32_t (channels[0].size());
        call.doublePrecision = sizeof (Sample) == sizeof (double);
        engine.process (call);
    }

    std::array<std::vector<Sample>, 4> channels;
};

// Holds up the stand-in's calls until it goes.
struct Stall
{
    ~Stall() { over->signal(); }

    auto hook() const
    {
        return [entry = entered, end = over] (const auto&)
        {
            entry->signal();
            end->wait();
        };
    }

    const std::shared_ptr<SharedEvent> entered = std::make_shared<SharedEvent>();
    const std::shared_ptr<SharedEvent> over = std::make_shared<SharedEvent>();
};

struct RemoteCalls : testing::TestWithParam<LinkTransport>
{
    static ServerSettings settings()
    {
        auto chosen = usualServerSettings();
        chosen.transport = GetParam();
        chosen.port = GetParam() == LinkTransport::tcp ? 0 : pipeNumberOfThisProcess();
        return chosen;
    }

    bool connect (RemoteEngine& engine) const
    {
        return engine.connectToServer (GetParam() == LinkTransport::tcp ? server.kHost : ".", server.port,
                                       {});
    }

    LoopbackServer server { settings() };
    RemoteEngine client { dialLink, kAmplePatience };
};

INSTANTIATE_TEST_SUITE_P (Transports, RemoteCalls,
                          testing::Values (LinkTransport::tcp, LinkTransport::namedPipe));

template <typename Value, typename Id>
void askArray (RemoteEngine& engine, void (RemoteEngine::*get) (Id, IndexedValueList<Value>&, std::int16_t))
{
    IndexedValueList<Value> list;
    list.selection = { 1, 0, 1 };
    list.firstKeys = { 1, 2, 3 };
    list.secondKeys = { 10, 20, 30 };
    list.values = { 9, 9, 9 };
    (engine.*get) (Id (7), list, 2);
    EXPECT_EQ (list.values, (std::vector<Value> { 11, 0, 33 }));

    // Nothing of that is left over.
    for (const int entries : { 1, 0 })
    {
        list.resize (entries);
        (engine.*get) (Id (7), list, kCoreLevel);
        EXPECT_EQ (list.values, std::vector<Value> (entries, 11));
    }
}

TEST_P (RemoteCalls, everyFamilyReachesTheEngineAndComesBack)
{
    ASSERT_TRUE (connect (client));
    auto& engine = server.maker.made (0).engine;
    EXPECT_EQ (engine.takeCalls(), Calls { "getbl 49" });

    const std::string large (100'000, 'x');
    const auto arrayCalls = [] (std::string name) {
        return Calls { name + " 7 3 @2", name + " 7 1", name + " 7 0" };
    };

    struct Case
    {
        std::function<void (RemoteEngine&)> call;
        Calls seen;
    };
    for (const auto& c :
         std::initializer_list<Case> {
             { [] (auto& e) { EXPECT_TRUE (e.getbb (BoolId (3), element (1, 2))); }, { "getbb 3 [1 2]" } },
             { [] (auto& e) { EXPECT_FALSE (e.getbb (BoolId (4))); }, { "getbb 4" } },
             { [] (auto& e) { EXPECT_EQ (e.getbd (DoubleId (5), inInstance (1)), 5.5); }, { "getbd 5 @1" } },
             { [] (auto& e) { EXPECT_EQ (e.getbl (LongId (70'000)), 70'000); }, { "getbl 70000" } },
             { [] (auto& e) { EXPECT_EQ (e.getbi (IntId (-8), element (-1)), -8); }, { "getbi -8 [-1 -1]" } },
             { [] (auto& e) { EXPECT_EQ (e.getbh (ShortId (-300)), -300); }, { "getbh -300" } },
             { [] (auto& e) { EXPECT_EQ (e.getbs (TextId (226)), "text 226"); }, { "getbs 226" } },
             { [] (auto& e) { e.setbb (BoolId (1), true); }, { "setbb 1 1" } },
             { [] (auto& e) { e.setbd (DoubleId (2), -0.25, element (3)); }, { "setbd 2 -0.25 [3 -1]" } },
             { [] (auto& e) { e.setbl (LongId (3), 1 << 30); }, { "setbl 3 1073741824" } },
             { [] (auto& e) { e.setbi (IntId (4), -5, inInstance (0)); }, { "setbi 4 -5 @0" } },
             { [] (auto& e) { e.setbh (ShortId (5), -6); }, { "setbh 5 -6" } },
             { [&] (auto& e) { e.setbs (TextId (6), large); }, { "setbs 6 " + large } },
             { [] (auto& e) { e.setbv (CommandId (7), element (8).inInstance (9)); },
               { "setbv 7 [8 -1] @9" } },
             { [] (auto& e) { EXPECT_EQ (e.getck (false), "the whole state"); }, { "getck 0" } },
             { [] (auto& e) { EXPECT_EQ (e.getck (true), "lazy"); }, { "getck 1" } },
             { [&] (auto& e) { e.setck (large, true); }, { "setck 1 " + large } },
             { [] (auto& e) {
                  e.setck ({ "a\0", 2 });
              },
               { { "setck 0 a\0", 10 } } },
             { [] (auto& e) { askArray (e, &RemoteEngine::getab); }, arrayCalls ("getab") },
             { [] (auto& e) { askArray (e, &RemoteEngine::getai); }, arrayCalls ("getai") },
             { [] (auto& e) { askArray (e, &RemoteEngine::getad); }, arrayCalls ("getad") },
             { [] (auto& e) { askArray (e, &RemoteEngine::getah); }, arrayCalls ("getah") } })
    {
        c.call (client);
        EXPECT_EQ (engine.takeCalls(), c.seen);
    }

    client.disconnect();
    EXPECT_TRUE (becomesTrue ([&] { return server.maker.made (0).released.load(); }));
}

TEST_P (RemoteCalls, aBlockSoundsAsItWouldAtHome)
{
    server.maker.prepare = [] (StandInEngine& engine)
    {
        engine.onBlock = [] (const AudioCall& call)
        {
            constexpr unsigned withoutDenormals = 0x8040;
            EXPECT_EQ (_mm_getcsr() & withoutDenormals, withoutDenormals);
            EXPECT_EQ (std::tuple (call.hostWord, call.tempo, call.inputChannels), std::tuple (4, 99.5, 4));
        };
    };
    ASSERT_TRUE (connect (client));

    const auto compare = [&] (auto sample, int frames, std::int16_t channels, bool replace)
    {
        const AudioCall call {
            .replace = replace, .hostWord = 4, .tempo = 99.5, .channels = channels, .inputChannels = 4
        };
        Block there (frames, sample), here (frames, sample);
        there.playInPlace (client, call);

        if (channels == 2)
            here.channels[2] = here.channels[3] = std::vector<decltype (sample)> (frames);
        StandInEngine local;
        here.playInPlace (local, call);
        EXPECT_TRUE (there.channels[0] == here.channels[0] && there.channels[1] == here.channels[1])
            << frames << " frames, " << channels << " channels, " << replace;
    };
    for (const int frames : { 1, 256, 20'000 })
        for (const std::int16_t channels : { 4, 2 })
            for (const bool replace : { true, false })
            {
                compare (1.0f, frames, channels, replace);
                compare (1.0, frames, channels, replace);
            }
}

TEST_P (RemoteCalls, blocksAllocateOnNeitherSide)
{
    std::atomic<long> onServer = 0;
    server.maker.prepare = [&] (StandInEngine& engine)
    { engine.onBlock = [&] (const AudioCall&) { onServer = allocationsOfThisThread(); }; };
    ASSERT_TRUE (connect (client));

    // The client is ready for the largest at once; the server grows with the first.
    Block<double> largest (20'000);
    Block<float> usual (512);
    EXPECT_EQ (allocationsDuring ([&] { largest.playInPlace (client, { .channels = 4 }); }), 0);
    for (int i = 0; i < 2; ++i)
        usual.playInPlace (client);

    const long before = onServer;
    for (int i = 0; i < 20; ++i)
        EXPECT_EQ (allocationsDuring ([&] { usual.playInPlace (client); }), 0);
    EXPECT_EQ (onServer, before);

    server.pair.reset();
    EXPECT_EQ (allocationsDuring ([&] { usual.playInPlace (client); }), 0);
    EXPECT_TRUE (client.isBroken());
}

TEST_P (RemoteCalls, aBlockedBatchDelaysNeitherCallsNorAudio)
{
    std::jthread batch;
    const Stall stall;
    server.maker.prepare = [&] (StandInEngine& engine)
    { engine.onCall = [hook = stall.hook()] (auto& call) { call == "getbb 226" ? hook (call) : void(); }; };
    ASSERT_TRUE (connect (client));

    batch = std::jthread ([&] { client.getbb (BoolId::runBatchStep); });
    ASSERT_TRUE (stall.entered->wait (20'000));

    Block<float> block (1);
    block.playInPlace (client);
    EXPECT_EQ (block.channels[0][0], 2);
    EXPECT_EQ (client.getbi (IntId (12)), 12);
}

TEST_P (RemoteCalls, anEngineIsNeverHandedTwoClientsBlocksAtOnce)
{
    std::jthread player;
    const Stall stall;
    server.maker.prepare = [&] (StandInEngine& engine)
    { engine.onBlock = [hook = stall.hook()] (auto& call) { call.frames == 2 ? hook (call) : void(); }; };
    RemoteEngine intruder (dialLink, kAmplePatience);
    ASSERT_TRUE (connect (client) && connect (intruder));
    intruder.setbi (IntId::registerClient, 0);

    player = std::jthread ([&] { Block<float> (2).playInPlace (client); });
    ASSERT_TRUE (stall.entered->wait (20'000));

    Block<float> block (1);
    block.playInPlace (intruder);
    EXPECT_EQ (block.channels[0][0], 1);

    stall.over->signal();
    player.join();
    block.playInPlace (intruder);
    EXPECT_EQ (block.channels[0][0], 2);
}

TEST_P (RemoteCalls, aStalledServerCostsOneWaitAndThenTheLatency)
{
    const Stall stall;
    server.maker.prepare = [&] (StandInEngine& engine) { engine.onBlock = stall.hook(); };
    RemoteEngine impatient (dialLink, { .audioMilliseconds = 50 });
    ASSERT_TRUE (connect (impatient));
    EXPECT_EQ (impatient.latency(), 64);

    // Were each to wait, this would take a quarter of an hour.
    Block<float> block (1);
    for (int i = 0; i < 20'000; ++i)
        block.playInPlace (impatient);

    EXPECT_EQ (block.channels[0][0], 1);
    EXPECT_EQ (impatient.latency(), 0);
    EXPECT_EQ (impatient.getbi (IntId (12)), 0);
}

TEST_P (RemoteCalls, theLatencyOutlastsTheServerUntilABlockGoesDry)
{
    ASSERT_TRUE (connect (client));
    server.pair.reset();

    EXPECT_EQ (client.getbl (LongId::latency), 0);
    EXPECT_THROW (client.setbi (IntId (1), 1), CoreAnsx);
    EXPECT_EQ (client.latency(), 64);

    Block<float> (1).playInPlace (client);
    EXPECT_EQ (client.latency(), 0);
}

TEST_P (RemoteCalls, abandonedWaitsEndSoonWhetherTheyHadBegunOrNot)
{
    for (const bool hadBegun : { true, false })
    {
        const Stall stall;
        server.maker.prepare = [&] (StandInEngine& engine) {
            engine.onCall = [hook = stall.hook()] (auto& call) { call == "getbi 12" ? hook (call) : void(); };
        };
        RemoteEngine engine (dialLink, { .callMilliseconds = 600'000, .closingMilliseconds = 50 });
        ASSERT_TRUE (connect (engine));

        if (! hadBegun)
        {
            engine.abandonWaits();
            EXPECT_FALSE (engine.isBroken());
        }
        const std::jthread caller ([&] { EXPECT_EQ (engine.getbi (IntId (12)), 0); });
        ASSERT_TRUE (stall.entered->wait (20'000));
        if (hadBegun)
            engine.abandonWaits();
        EXPECT_TRUE (becomesTrue ([&] { return engine.isBroken(); }));
    }
}

TEST_P (RemoteCalls, theServerShutsDownWhileClientsConnectAndPlay)
{
    std::atomic<int> blocksPlayed = 0;
    std::atomic<bool> gone = false;
    std::vector<std::jthread> clients;
    for (int i = 0; i < 4; ++i)
        clients.emplace_back (
            [&]
            {
                for (int round = 0; round < 200 && ! gone; ++round)
                {
                    RemoteEngine engine (dialLink, { .connectMilliseconds = 2000 });
                    if (! connect (engine))
                        continue;

                    for (int played = 0; played < 10; ++played, ++blocksPlayed)
                    {
                        Block<float> block (64);
                        block.playInPlace (engine);
                        EXPECT_EQ (block.channels[0][0], engine.latency() == 0 ? 1 : 2);
                    }
                }
            });

    EXPECT_TRUE (becomesTrue ([&] { return blocksPlayed > 100; }));
    gone = true;
    server.pair.reset();
    for (int i = 0; i < server.maker.count(); ++i)
        EXPECT_TRUE (server.maker.made (i).released) << i;
}

TEST (NextServer, aClientMovesThereOrElseComesBack)
{
    LoopbackServer second;
    auto settings = usualServerSettings();
    settings.ring = { .ownAddress = second.kHost,
                      .discoveryPort = 1,
                      .replication = -1, // a ring that only answers, and opens no socket
                      .nextAddress = second.kHost,
                      .nextPort = second.port };
    LoopbackServer first (settings);

    RemoteEngine client;
    ASSERT_TRUE (client.connectToServer (first.kHost, first.port, {}));
    EXPECT_EQ (second.maker.made (0).engine.takeCalls(), Calls { "getbl 49" });
    EXPECT_EQ (client.serverName(), "127.0.0.1:" + std::to_string (first.port));
    EXPECT_TRUE (becomesTrue ([&] { return first.maker.made (0).released.load(); }));

    second.pair.reset();
    ASSERT_TRUE (client.connectToServer (first.kHost, first.port, {}));
    ASSERT_EQ (first.maker.count(), 3);
    EXPECT_EQ (first.maker.made (2).engine.takeCalls(), Calls { "getbl 49" });
}

TEST (Connect, aServerThatNeverGreetsIsGivenUp)
{
    CoreSckt silent (LinkTransport::tcp);
    ASSERT_TRUE (silent.open (0) && silent.bindLocal() && silent.listen (3));
    EXPECT_FALSE (
        RemoteEngine (dialLink, { .connectMilliseconds = 50 }).connect ("127.0.0.1", silent.localPort()));
}
} // namespace
} // namespace test
