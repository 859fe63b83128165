// A real engine as the client of a real server in the same process, and what it does when that goes.
#include "engine/instance/server/engine_server.h"
#include "tests/engine/instance/shipped/shipped_content.h"
#include "tools/engine/running_engine.h"

#include <gtest/gtest.h>

namespace test
{
namespace
{
using namespace vorlan;

struct ClientAndServer : testing::Test
{
    ClientAndServer()
    {
        serverRecord.engineFolder = content.path();
        serverRecord.configurationName = "ORVANTHELIUM.XML";
        askForServer();

        port = std::to_string (serverRecord.serverListeners->listeners().front().port);
        content.writeConfiguration ("Client.xml", "<V4SERVERADDRESS>127.0.0.1</V4SERVERADDRESS><V4SERVERPORT>"
                                                      + port
                                                      + "</V4SERVERPORT><PEXORACLIENT>1</PEXORACLIENT>");
    }

    void askForServer()
    {
        CoreEfct (texts::none, CoreEfct::usualSurroundings())
            .vendorSpecific (CoreEfct::VendorCall::startServer, 0, &serverRecord, 0);
    }

    const ContentCopy content;
    EngineStartRecord serverRecord { nullptr };
    std::string port;
};

TEST_F (ClientAndServer, theServersOneMasterAnswersUntilTheClientDisconnects)
{
    askForServer(); // changes nothing, since a server is running
    RunningEngine client (content.path(), "Client.xml");
    auto& core = client.core();

    EXPECT_TRUE (core.isRemote() && core.getbb (BoolId::remote));
    EXPECT_EQ (core.serverName(), "127.0.0.1:" + port);

    // The served engine reads the same port, but must not connect.
    EXPECT_EQ (core.getbi (IntId::serverInstanceCount), 1);
    EXPECT_EQ (core.getbs (TextId::memberName, element (0)), "Client.xml");
    EXPECT_EQ (client.effect().latency(), 64);
    EXPECT_EQ (client.controller().mode(), ControllerMode::rackClient);

    ASSERT_TRUE (client.load ("Pre X1"));
    EXPECT_EQ (client.programName(), "Pre X1");

    core.disconnect();
    EXPECT_FALSE (core.getbb (BoolId::remote));
    EXPECT_NE (client.programName(), "Pre X1");
}

TEST_F (ClientAndServer, aLoadThatIsCutOffStillEndsAndLaterOnesAreRefused)
{
    RunningEngine client (content.path(), "Client.xml");
    client.takeReports();
    {
        const CoreLock::Hold beforeItsBatch (client.controller().lock());
        ASSERT_TRUE (client.controller().loadProgram ("Pre X1", 1));
        serverRecord.serverListeners.reset();
    }
    client.waitUntilAtRest();
    EXPECT_EQ (client.takeReports(), std::vector { EngineOpcode::batchExecuted });
    EXPECT_FALSE (client.load ("Pre X8"));

    EXPECT_EQ (client.effect().latency(), 64);
    StereoSamples samples { { { 0.5 }, { 0.25 } } };
    client.play (samples);
    EXPECT_EQ (samples, (StereoSamples { { { 0.5 }, { 0.25 } } }));
    EXPECT_EQ (client.effect().latency(), 0);
}

TEST_F (ClientAndServer, aBootThatIsCutOffHasFailed)
{
    struct Heard
    {
        SharedEvent failure, boot;
    } heard;

    EngineStartRecord record (createEngine);
    record.engineFolder = content.path();
    record.configurationName = "Client.xml";
    record.context = &heard;
    record.failureCallback = [] (void* context) { static_cast<Heard*> (context)->failure.signal(); };
    record.callback = [] (void* context, std::int16_t opcode)
    {
        if (EngineOpcode (opcode) == EngineOpcode::booted)
            static_cast<Heard*> (context)->boot.signal();
        return true;
    };

    // The calls with which a bridge starts its engine.
    const auto engine = createEngine (record);
    serverRecord.serverListeners.reset();
    engine->setSampleRate (48000);
    engine->setBlockSize (1024);
    engine->attach();

    EXPECT_TRUE (heard.failure.wait (20'000));
    EXPECT_FALSE (heard.boot.isSignalled());
    EXPECT_FALSE (engine->loadProgram ("Pre X1"));
}
} // namespace
} // namespace test
