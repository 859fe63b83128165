// The finished module as the client of an engine server.
#include "tests/tools/engine/server_process.h"
#include "tests/tools/host/played_module.h"

#ifndef _WIN32
#include <csignal>
#include <dlfcn.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace
{
std::atomic<int> socketsMade { 0 };
}

// Replaces the C library's `socket`, also for a module that is loaded later. Only a module's own calls count:
// the X library makes some as it looks for a display.
extern "C" [[gnu::visibility ("default")]] int socket (int domain, int type, int protocol) noexcept
{
    Dl_info caller {};
    if (dladdr (__builtin_return_address (0), &caller) != 0
        && std::strstr (caller.dli_fname, ".vst3/") != nullptr)
        ++socketsMade;
    return int (syscall (SYS_socket, domain, type, protocol));
}
#endif

namespace test
{
namespace
{
struct RemotePreamp : testing::Test
{
    RemotePreamp() { EXPECT_TRUE (builtModule().copyDirectoryTo (clientModule)); }

    std::unique_ptr<PlayedModule> playing (const juce::File& file) const
    {
        auto played = std::make_unique<PlayedModule> (file);
        played->restore (withPreamp);
        played->prepare (48000, 512, true); // offline it waits as long as a busy machine needs
        played->prepare();
        return played;
    }

    std::unique_ptr<PlayedModule> clientOf (std::string_view address, std::string_view port) const
    {
        content.writeConfiguration ("ORVANTHELIUM.XML", serverKeys (address, port));
        return playing (clientModule);
    }

    // Without its server the side is as late as the mid, and both come 64 samples earlier than with it.
    static void expectDry (PlayedModule& played)
    {
        const auto sound = noise (8192);
        played.render (sound);
        auto output = played.render (sound);

        const int delay = 240, length = sound.getNumSamples() - delay;
        auto input = sound;
        EXPECT_LT (largestDifference (Sound (output.getArrayOfWritePointers(), 2, delay, length),
                                      Sound (input.getArrayOfWritePointers(), 2, 0, length)),
                   1e-5f);

        played.prepare();
        EXPECT_EQ (played.plugin.getLatencySamples(), delay);
    }

    const juce::ScopedJuceInitialiser_GUI messageThread;
    const ContentCopy content, serversContent;
    const juce::File clientModule = fileAt (content.path ("ORVANTHELIUM.vst3"));
    const juce::MemoryBlock withPreamp = PlayedModule::stateWith ({ { "PreAmp_On", "1" } });
};

TEST_F (RemotePreamp, soundsAsAtHomeAndPlaysOnDryWhenItsServerIsKilled)
{
    const auto atHome = playing (builtModule())->render (noise (8192));

    for (const std::string address : { "127.0.0.1", "." })
    {
        const auto pipeNumber = std::to_string (3'000'000 + juce::Random().nextInt (1'000'000));
        ServerProcess server (ENGINE_PROGRAM, serversContent,
                              address == "." ? serverKeys (".", pipeNumber) : "");
        const auto client = clientOf (address, server.port);

        EXPECT_EQ (largestDifference (client->render (noise (8192)), atHome), 0) << address;
        server.kill();
        expectDry (*client);
    }
}

#ifndef _WIN32
Sound steadySide()
{
    Sound sound (2, 4096);
    juce::FloatVectorOperations::fill (sound.getWritePointer (0), 0.5f, sound.getNumSamples());
    juce::FloatVectorOperations::fill (sound.getWritePointer (1), -0.5f, sound.getNumSamples());
    return sound;
}

float lastSampleOf (const Sound& sound)
{
    return sound.getSample (0, sound.getNumSamples() - 1);
}

constexpr float kSaturated = 0.485003f;

TEST_F (RemotePreamp, neitherPlayingNorClosingHangsOnAServerThatHasStopped)
{
    for (const bool playsOn : { true, false })
    {
        ServerProcess server (ENGINE_PROGRAM, serversContent);
        auto client = clientOf ("127.0.0.1", server.port);
        EXPECT_NEAR (lastSampleOf (client->render (steadySide())), kSaturated, 1e-6);

        server.sendSignal (SIGSTOP);
        juce::Thread::sleep (500); // By now the controller waits for an answer.

        // Far from the minute that an answer may take otherwise.
        const auto start = juce::Time::getMillisecondCounter();
        if (playsOn)
            expectDry (*client);
        client.reset();
        EXPECT_LT (juce::Time::getMillisecondCounter() - start, 30'000u);
    }
}

TEST_F (RemotePreamp, onlyAConfiguredPortMakesTheModuleOpenASocket)
{
    const int before = socketsMade;
    EXPECT_NEAR (lastSampleOf (playing (builtModule())->render (steadySide())), kSaturated, 1e-6);
    EXPECT_EQ (socketsMade, before);

    // Without a server the module processes with an engine of its own.
    const DeadPort deadPort;
    const auto client = clientOf ("127.0.0.1", deadPort.number());
    EXPECT_NEAR (lastSampleOf (client->render (steadySide())), kSaturated, 1e-6);
    EXPECT_GT (socketsMade, before);
}
#endif
} // namespace
} // namespace test
