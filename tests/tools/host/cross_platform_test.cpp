// The Windows module, run under Wine, against the Linux one.
#include "tests/tools/engine/server_process.h"
#include "tests/tools/host/host_runs.h"
#include "tools/host/demo_signal.h"

#include <juce_graphics/juce_graphics.h>

#include <regex>
#include <set>

namespace test
{
namespace
{
const juce::String repository = REPOSITORY_FOLDER;
const auto windowsModule = repository + "dist/windows/ORVANTHELIUM.vst3";
const auto windowsBinary = windowsModule + "/Contents/x86_64-win/ORVANTHELIUM.vst3";

// Every stage at work.
const juce::String busySettings =
    "--set Bands=4 --set Gain_In=-2 --set PreAmp_On=on --set WidthLow=40 "
    "--set WidthHigh=170 --set SpreadMid=8 --set DepthMidHigh=40 --set LimitHigh=on ";

class BothPlatforms : public testing::Test
{
protected:
    BothPlatforms()
    {
        host::writeDemoSignal (fileAt (folder.path ("in.wav")));
        fileAt (folder.path()).setAsCurrentWorkingDirectory();
    }

    ~BothPlatforms() override { inRepository ("build").setAsCurrentWorkingDirectory(); }

    // "@" in the options becomes the platform's name.
    static void runHosts (const juce::String& options, const juce::StringArray& launcher = {})
    {
        const std::pair<const char*, juce::StringArray> hosts[] = {
            { "linux",
              { repository + "build/linux/orvanthelium-host", repository + "dist/linux/ORVANTHELIUM.vst3" } },
            { "windows",
              { repository + "scripts/wine", repository + "build/windows/orvanthelium-host.exe",
                "Z:" + windowsModule } }
        };

        for (const auto& [platform, program] : hosts)
        {
            auto command = launcher;
            command.addArray (program);
            command.addTokens (options.replace ("@", platform), false);
            const auto outcome = runProgram (command);
            ASSERT_EQ (outcome.exitCode, 0) << platform << ": " << outcome.output;
        }
    }

    juce::File file (const std::string& name) const { return fileAt (folder.path (name)); }

    TemporaryFolder folder;
};

double meanDifferenceOutOf255 (const juce::Image& a, const juce::Image& b)
{
    double sum = 0;
    for (int y = 0; y < a.getHeight(); ++y)
        for (int x = 0; x < a.getWidth(); ++x)
        {
            const auto p = a.getPixelAt (x, y), q = b.getPixelAt (x, y);
            sum += std::abs (p.getRed() - q.getRed()) + std::abs (p.getGreen() - q.getGreen())
                   + std::abs (p.getBlue() - q.getBlue());
        }
    return sum / (3.0 * a.getWidth() * a.getHeight());
}

std::set<std::string> matchesIn (const juce::String& output, const char* pattern)
{
    const auto text = output.toStdString();
    const std::regex expression (pattern);
    return { std::sregex_token_iterator (text.begin(), text.end(), expression, 1),
             std::sregex_token_iterator() };
}

TEST_F (BothPlatforms, masterAlike)
{
    for (const auto* mode : { "--block 512", "--block 100 --double --set LinearPhase=on" })
    {
        ASSERT_NO_FATAL_FAILURE (runHosts ("--in in.wav --out @.wav " + busySettings + mode));
        const auto onLinux = readSound (file ("linux.wav"));
        EXPECT_GT (onLinux.getMagnitude (0, onLinux.getNumSamples()), 0.1f) << mode;
        EXPECT_GT (largestDifference (onLinux, readSound (file ("in.wav"))), 0.01f) << mode;
        EXPECT_LT (largestDifference (onLinux, readSound (file ("windows.wav"))), 1e-5f) << mode;
    }
}

TEST_F (BothPlatforms, aWindowsClientGetsTheVerySamplesOfALinuxServer)
{
    const ContentCopy content;
    const auto linuxEngine = repository + "build/linux/orvanthelium-engine";
    const ServerProcess server (linuxEngine.toStdString(), content);
    content.writeConfiguration ("Client.XML", serverKeys ("127.0.0.1", server.port));

    runProgram ({ linuxEngine, content.path(), "--load", "Pre X1", "--process", "in.wav", "linux.wav" });
    const auto client =
        runProgram ({ repository + "scripts/wine", repository + "build/windows/orvanthelium-engine.exe",
                      "Z:" + content.path(), "--configuration", "Client.XML", "--load", "Pre X1", "--process",
                      "in.wav", "windows.wav" });

    ASSERT_EQ (client.exitCode, 0) << client.output;
    EXPECT_TRUE (client.output.contains ("server 127.0.0.1:" + server.port)) << client.output;
    EXPECT_TRUE (folder.read ("windows.wav") == folder.read ("linux.wav"));
}

TEST_F (BothPlatforms, showTheSameWindow)
{
    const juce::StringArray withDisplay { repository + "scripts/with-display" };
    ASSERT_NO_FATAL_FAILURE (runHosts (busySettings + "--picture @-rest.png", withDisplay));
    ASSERT_NO_FATAL_FAILURE (runHosts (busySettings + "--in in.wav --picture @-sound.png", withDisplay));
    const auto picture = [&] (const char* name) { return juce::ImageFileFormat::loadFrom (file (name)); };

    for (const auto* name : { "linux-rest.png", "windows-rest.png", "linux-sound.png", "windows-sound.png" })
        ASSERT_EQ (picture (name).getBounds(), juce::Rectangle<int> (985, 826)) << name;

    // The spectrum never stands at just the same place twice, but sound must show on both.
    const auto atRest = meanDifferenceOutOf255 (picture ("linux-rest.png"), picture ("windows-rest.png"));
    EXPECT_LT (atRest, 0.5);
    EXPECT_LT (meanDifferenceOutOf255 (picture ("linux-sound.png"), picture ("windows-sound.png")), 2);
    EXPECT_GT (meanDifferenceOutOf255 (picture ("linux-rest.png"), picture ("linux-sound.png")), 0.1);
    EXPECT_GT (meanDifferenceOutOf255 (picture ("windows-rest.png"), picture ("windows-sound.png")), 0.1);
}

TEST (WindowsModule, exportsTheEntryPointsAndNeedsNoLibraryOfTheCompiler)
{
    const auto headers =
        runProgram ({ "x86_64-w64-mingw32-objdump", "--private-headers", windowsBinary }).output;

    EXPECT_EQ (matchesIn (headers, R"(\n\t\[ *\d+\] (\w+)(?=\n))"),
               (std::set<std::string> { "ExitDll", "GetPluginFactory", "InitDll" }));

    const auto imports = matchesIn (headers, R"(DLL Name: (\S+))");
    EXPECT_TRUE (imports.contains ("KERNEL32.dll"));
    for (const auto& library : imports)
        EXPECT_FALSE (library.starts_with ("lib") || library.starts_with ("zlib")) << library;
}

TEST (WindowsModule, tellsItsNameMakerAndVersion)
{
    const auto resources =
        runProgram ({ "x86_64-w64-mingw32-windres", "-J", "coff", "-O", "rc", windowsBinary }).output;
    for (const auto* line :
         { R"("ProductName", "ORVANTHELIUM")", R"("CompanyName", "Studio QRV")", "FILEVERSION 1, 0, 0, 0" })
        EXPECT_TRUE (resources.contains (line)) << resources;
}

TEST (LinuxModule, needsOnlyLibrariesThatEveryDistributionHas)
{
    const auto binary = repository + "dist/linux/ORVANTHELIUM.vst3/Contents/x86_64-linux/ORVANTHELIUM.so";
    const std::set<std::string> common { "ld-linux-x86-64", "libc",      "libfreetype", "libgcc_s", "libm",
                                         "libpng16",        "libstdc++", "libz" };

    const auto needed =
        matchesIn (runProgram ({ "objdump", "--private-headers", binary }).output, R"(NEEDED +([^.]+))");
    EXPECT_TRUE (needed.contains ("libc"));
    for (const auto& library : needed)
        EXPECT_TRUE (common.contains (library)) << library;
}
} // namespace
} // namespace test
