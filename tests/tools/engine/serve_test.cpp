// The console program as a server and as its client, each in a process of its own.
#include "engine/convolution/audio_files/wave_image.h"
#include "platform/clock.h"
#include "platform/scheduling.h"
#include "tests/tools/engine/server_process.h"

#include <cmath>
#include <csignal>
#include <optional>

namespace test
{
namespace
{
using namespace vorlan;

struct Serve : testing::Test
{
    Serve()
    {
        constexpr int frames = 5000;
        std::vector<double> tone (frames);
        for (int i = 0; i < frames; ++i)
            tone[i] = std::sin (0.1 * i);

        WaveImage image (CoreRef<CorePool>::make(), 2, 48000, frames);
        image.writeFrames (frames, tone.data(), tone.data());
        content.write ("in.wav", std::string (image.header()).append (image.data()));
    }

    struct Run
    {
        std::string firstLine, file;
    };

    Run saturate (const std::string& keys)
    {
        content.writeConfiguration ("Client.XML", keys);
        content.write ("out.wav", "");
        ChildProcess client ({ ENGINE_PROGRAM, content.path(), "--configuration", "Client.XML", "--load",
                               "Pre X1", "--process", content.path ("in.wav"), content.path ("out.wav") });
        const auto firstLine = client.readLine();
        EXPECT_EQ (client.wait(), 0) << firstLine << '\n' << client.readLine();
        return { firstLine, content.read ("out.wav") };
    }

    ContentCopy content;
    const std::string pipeNumber = std::to_string (2'000'000 + platform::processId());
};

TEST_F (Serve, aFileSoundsThroughAServerAsItDoesAtHome)
{
    const auto atHome = saturate ("");
    EXPECT_EQ (atHome.firstLine, "program Pre Off");

    for (const std::string address : { "127.0.0.1", "." })
    {
        const bool onPipe = address == ".";
        ServerProcess server (ENGINE_PROGRAM, content, onPipe ? serverKeys (address, pipeNumber) : "");
        ASSERT_EQ (server.firstLine,
                   onPipe ? "listening pipe " + pipeNumber : "listening tcp " + server.port);

        // With the second, the two panels take turns at the boot's steps.
        for (const auto* boot : { "", "<FASTBOOT>0.0</FASTBOOT>" })
        {
            const auto served = saturate (serverKeys (address, server.port) + boot);
            EXPECT_EQ (served.firstLine, "server " + address + ":" + server.port);
            EXPECT_TRUE (served.file == atHome.file) << address << boot;
        }

        server.write ("go on\nquit\n");
        EXPECT_EQ (server.wait(), 0);

        const DeadPort deadPort;
        const auto alone = saturate (serverKeys (address, onPipe ? server.port : deadPort.number()));
        EXPECT_EQ (alone.firstLine, "server none");
        EXPECT_TRUE (alone.file == atHome.file);
    }
}

TEST_F (Serve, outlivesItsInputAndLeavesNoRoomForAnotherOnItsPort)
{
    ServerProcess first (ENGINE_PROGRAM, content);
    first.closeInput();
    platform::sleepMilliseconds (200);

    ServerProcess second (ENGINE_PROGRAM, content, serverKeys ("", first.port));
    ASSERT_TRUE (second.firstLine.starts_with ("error: cannot listen on tcp " + first.port))
        << second.firstLine;
    EXPECT_EQ (second.wait(), 1);
}

TEST_F (Serve, namesBothListenersAndRefusesWhatMakesNoSense)
{
    // The port is free again, unless another process has been given it meanwhile.
    std::string port;
    std::optional<ServerProcess> server;
    for (int tries = 0; tries < 3 && (! server || server->firstLine.starts_with ("error: cannot listen"));
         ++tries)
    {
        port = ServerProcess (ENGINE_PROGRAM, content).port;
        server.emplace (ENGINE_PROGRAM, content,
                        serverKeys ("", port) + "<V4SERVERBACKUPADDRESS>1</V4SERVERBACKUPADDRESS>");
    }
    ASSERT_EQ (server->firstLine, "listening tcp " + port);
    EXPECT_EQ (server->readLine(), "listening pipe " + port);

    for (const auto& [option, argument] :
         { std::pair { "--load", "Pre X1" }, { "--configuration", "None.XML" } })
    {
        ChildProcess refused ({ ENGINE_PROGRAM, content.path(), option, argument, "--serve" });
        ASSERT_TRUE (refused.readLine().starts_with ("error: ")) << option;
        EXPECT_EQ (refused.wait(), 1);
    }
}

#ifndef _WIN32
TEST_F (Serve, worksAsAShellsBackgroundJob)
{
    content.writeConfiguration ("Server.XML", "");
    const auto job =
        "'" + std::string (ENGINE_PROGRAM) + "' '" + content.path() + "' --configuration Server.XML --serve";
    ChildProcess shell ({ "env", "SHELL=/bin/sh", "script", "--quiet", "--command",
                          "set -m; " + job + " & read line; kill $!; wait", "/dev/null" });

    const auto listening = shell.readLine();
    const auto port = listening.substr (listening.rfind (' ') + 1);
    EXPECT_EQ (saturate (serverKeys ("127.0.0.1", port)).firstLine, "server 127.0.0.1:" + port) << listening;

    shell.write ("\n");
    shell.wait();
}

TEST_F (Serve, endsInOrderOnASignal)
{
    for (const int signal : { SIGINT, SIGTERM })
    {
        ServerProcess server (ENGINE_PROGRAM, content);
        server.sendSignal (signal);
        EXPECT_EQ (server.wait(), 0) << signal;
    }
}
#endif
} // namespace
} // namespace test
