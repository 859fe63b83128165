// The finished module in a real workstation: Ardour scans it, loads a session with it and exports at once.
#include "tests/tools/host/host_runs.h"
#include "tools/host/hosting/hosted_module.h"

#include <iostream>
#include <regex>

namespace test
{
namespace
{
constexpr int kSampleRate = 48000, kLength = 2 * kSampleRate;
constexpr int kMostTries = 3;
constexpr float kSilence = 1e-5f;
constexpr const char* kLengthInTicks = "a564480000";
constexpr const char* kNoExportWithoutModule =
    "On this machine Ardour can't export the session without the module either";

class Ardour : public testing::Test
{
protected:
    void SetUp() override
    {
        const auto plugins = home.getChildFile (".vst3");
        ASSERT_TRUE (inRepository ("dist/linux").copyDirectoryTo (plugins));

        // Ardour accepts a scan only if the binary is at least a second older.
        for (const auto& file : plugins.findChildFiles (juce::File::findFilesAndDirectories, true))
            file.setLastModificationTime (juce::Time::getCurrentTime() - juce::RelativeTime::hours (1));

        const auto scan = run ({ "LD_LIBRARY_PATH=/usr/lib/ardour7", "/usr/lib/ardour7/ardour-vst3-scanner",
                                 plugins.getChildFile ("ORVANTHELIUM.vst3").getFullPathName() });
        ASSERT_EQ (scan.exitCode, 0) << scan.output;
    }

    // Ardour has two faults of its own, also without any plug-in: with its vector routines one export in six
    // aborts, and about one in fifty hangs.
    Outcome run (
        const juce::StringArray& program, const std::function<void()>& beforeEachTry = [] {}) const
    {
        juce::StringArray command { "timeout",
                                    "--signal=KILL",
                                    "60",
                                    "env",
                                    "--ignore-environment",
                                    "PATH=/usr/bin:/bin",
                                    "ARDOUR_FPU_FLAGS=0",
                                    "HOME=" + home.getFullPathName() };
        command.addArray (program);

        constexpr int killed = 128 + 9;
        Outcome outcome;
        for (int tries = 0; tries == 0 || (tries < kMostTries && outcome.exitCode == killed); ++tries)
        {
            if (tries > 0)
                std::cout << "Ended after 60 s, and tried again: " << program.joinIntoString (" ")
                          << std::endl;
            beforeEachTry();
            outcome = runProgram (command);
        }
        return outcome;
    }

    void makeSession (const Sound& sound, const juce::StringArray& settings) const
    {
        juce::StringArray command { "ardour7-lua",
                                    inRepository ("tests/tools/host/make_session.lua").getFullPathName(),
                                    session.getFullPathName(), "wet" };
        command.addArray (settings);
        const auto outcome = run (command, [this] { session.deleteRecursively(); });
        ASSERT_EQ (outcome.exitCode, 0) << outcome.output;

        // Ardour's scripts can't import a file.
        writeSound (session.getChildFile ("interchange/session/audiofiles/mix.wav"), sound);
        for (const auto* snapshot : { "dry.ardour", "wet.ardour" })
            ASSERT_NO_FATAL_FAILURE (putSoundOnTheTrack (session.getChildFile (snapshot)));
    }

    static void putSoundOnTheTrack (const juce::File& snapshot)
    {
        const auto document = juce::parseXML (snapshot);
        ASSERT_NE (document, nullptr) << snapshot.getFullPathName();
        const auto add = [] (juce::XmlElement* parent, const juce::String& element)
        {
            ASSERT_NE (parent, nullptr) << element;
            parent->addChildElement (juce::parseXML (element.replace ("LENGTH", kLengthInTicks)).release());
        };

        add (document->getChildByName ("Sources"),
             R"(<Source name="mix.wav" type="audio" flags="" id="9000" channel="0"/>)");
        add (document->getChildByName ("Sources"),
             R"(<Source name="mix.wav" type="audio" flags="" id="9001" channel="1"/>)");
        add (
            document->getChildByName ("Locations"),
            R"(<Location id="9002" name="session" start="a0" end="LENGTH" flags="IsSessionRange" locked="0"/>)");
        add (document->getChildByName ("Playlists")->getChildByName ("Playlist"),
             R"(<Region name="mix" id="9003" type="audio" start="a0" length="LENGTH@a0" channels="2" )"
             R"(source-0="9000" source-1="9001"/>)");
        ASSERT_TRUE (document->writeTo (snapshot));
    }

    // Nothing when Ardour fails or each try ends in silence: on a busy machine it loses the end of an export,
    // also without any plug-in.
    std::optional<Sound> exported (const juce::String& snapshot) const
    {
        const auto file = home.getChildFile (snapshot + ".wav");
        for (int tries = 0; tries < kMostTries; ++tries)
        {
            const auto outcome = run ({ "ardour7-export", "-b", "float", "-o", file.getFullPathName(),
                                        session.getFullPathName(), snapshot });
            if (outcome.exitCode != 0)
            {
                std::cout << "Failed to export " << snapshot << ": " << outcome.output << std::endl;
                return {};
            }

            auto sound = readSound (file);
            if (sound.getMagnitude (sound.getNumSamples() - 8, 8) > kSilence)
                return sound;
            std::cout << "Ended in silence: " << snapshot << std::endl;
        }
        return {};
    }

    // Leaves no sound behind, and skips the test, when Ardour can't export the session without the module
    // either.
    void exportWithModule()
    {
        wet = exported ("wet");
        if (! wet && ! exported ("dry"))
            GTEST_SKIP() << kNoExportWithoutModule;
        ASSERT_TRUE (wet) << "Ardour can export the session only without the module";
    }

    TemporaryFolder folder;
    const juce::File home = fileAt (folder.path()), session = home.getChildFile ("session");
    std::optional<Sound> wet;
};

TEST_F (Ardour, exportsNeutralLinearPhaseBandsWithoutALag)
{
    ASSERT_NO_FATAL_FAILURE (makeSession (noise (kLength), { "Bands=1", "LinearPhase=1" }));
    exportWithModule();
    if (! wet)
        return;

    const auto dry = exported ("dry");
    if (! dry)
        GTEST_SKIP() << kNoExportWithoutModule;
    ASSERT_EQ (dry->getNumSamples(), kLength);
    EXPECT_GT (dry->getMagnitude (kLength - 1000, 1000), 0.1f);

    const auto difference = largestDifference (*wet, *dry);
    EXPECT_LT (difference, 1e-5f);
    EXPECT_GT (difference, 0) << "the module has not played";
}

TEST_F (Ardour, exportsThePreampFromTheStart)
{
    Sound side (2, kLength);
    for (int i = 0; i < kLength; ++i)
    {
        side.setSample (0, i, float (0.5 * std::sin (kTurn * 1000 * i / kSampleRate)));
        side.setSample (1, i, -side.getSample (0, i));
    }
    ASSERT_NO_FATAL_FAILURE (makeSession (side, { "Bands=0", "PreAmpHQ_On=1" }));
    exportWithModule();
    if (! wet)
        return;

    // The region fades in during its first milliseconds.
    const Sound early (wet->getArrayOfWritePointers(), 2, kSampleRate / 100, kSampleRate * 9 / 100);
    EXPECT_NEAR (levelDb (early, 3000, kSampleRate) - levelDb (early, 1000, kSampleRate), -42.4, 0.1);
}

TEST_F (Ardour, loadsAPresetOfItsOwnList)
{
    struct PresetFile : juce::ExtensionsVisitor
    {
        void visitVST3Client (const VST3Client& client) override { content = client.getPreset(); }
        juce::MemoryBlock content;
    } preset;

    const juce::ScopedJuceInitialiser_GUI messageThread;
    host::HostedModule module (inRepository ("dist/linux/ORVANTHELIUM.vst3"));
    module.set ("Gain_In", "3");
    module.prepare ({});
    module.plugin().getExtensions (preset);
    const auto file = home.getChildFile (".vst3/presets/Studio QRV/ORVANTHELIUM/Mine.vstpreset");
    ASSERT_TRUE (file.create().wasOk()
                 && file.replaceWithData (preset.content.getData(), preset.content.getSize()));

    ASSERT_NO_FATAL_FAILURE (makeSession (noise (kLength), { "preset=Mine" }));

    // Ardour sets the values that it knows when it opens the session.
    const std::regex loadedGain (R"(name="Gain_In"[^>]* value="0.625")");
    EXPECT_TRUE (
        std::regex_search (session.getChildFile ("wet.ardour").loadFileAsString().toStdString(), loadedGain));
}
} // namespace
} // namespace test
