// The finished module in a real workstation: Ardour scans it, loads a session with it and exports at once.
#include "tests/tools/host/host_runs.h"

#include <iostream>

namespace test
{
namespace
{
constexpr int kSampleRate = 48000, kLength = 2 * kSampleRate;
constexpr int kMostTries = 3;
constexpr float kSilence = 1e-5f;
constexpr const char* kLengthInTicks = "a564480000";

class Ardour : public testing::Test
{
protected:
    void SetUp() override
    {
        const auto plugins = home.getChildFile (".vst3");
        ASSERT_TRUE (inRepository ("dist/linux").copyDirectoryTo (plugins));

        // A scan counts only for a binary that is a whole second older.
        for (const auto& file : plugins.findChildFiles (juce::File::findFilesAndDirectories, true))
            file.setLastModificationTime (juce::Time::getCurrentTime() - juce::RelativeTime::hours (1));

        run ({ "LD_LIBRARY_PATH=/usr/lib/ardour7", "/usr/lib/ardour7/ardour-vst3-scanner",
               plugins.getChildFile ("ORVANTHELIUM.vst3").getFullPathName() });
    }

    // Ardour has two faults of its own, also without any plug-in: with its vector routines one export in six
    // aborts, and about one in fifty hangs.
    void run (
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
        ASSERT_EQ (outcome.exitCode, 0) << outcome.output;
    }

    void makeSession (const Sound& sound, const juce::StringArray& settings) const
    {
        juce::StringArray command { "ardour7-lua",
                                    inRepository ("tests/tools/host/make_session.lua").getFullPathName(),
                                    session.getFullPathName(), "wet" };
        command.addArray (settings);
        ASSERT_NO_FATAL_FAILURE (run (command, [this] { session.deleteRecursively(); }));

        // Its scripts can't import a file.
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

    // A third fault, on a busy machine: now and then the end of an export is silent, also without any
    // plug-in.
    Sound exported (const juce::String& snapshot) const
    {
        const auto file = home.getChildFile (snapshot + ".wav");
        for (int tries = 1;; ++tries)
        {
            run ({ "ardour7-export", "-b", "float", "-o", file.getFullPathName(), session.getFullPathName(),
                   snapshot });
            auto sound = readSound (file);
            if (tries == kMostTries || sound.getMagnitude (sound.getNumSamples() - 8, 8) > kSilence)
                return sound;
            std::cout << "Ended in silence, and tried again: " << snapshot << std::endl;
        }
    }

    TemporaryFolder folder;
    const juce::File home = fileAt (folder.path()), session = home.getChildFile ("session");
};

TEST_F (Ardour, exportsNeutralLinearPhaseBandsWithoutALag)
{
    ASSERT_NO_FATAL_FAILURE (makeSession (noise (kLength), { "Bands=1", "LinearPhase=1" }));
    const auto dry = exported ("dry");
    ASSERT_EQ (dry.getNumSamples(), kLength);
    EXPECT_GT (dry.getMagnitude (kLength - 1000, 1000), 0.1f);

    const auto difference = largestDifference (exported ("wet"), dry);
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

    // The region fades in during its first milliseconds.
    auto master = exported ("wet");
    const Sound early (master.getArrayOfWritePointers(), 2, kSampleRate / 100, kSampleRate * 9 / 100);
    EXPECT_NEAR (levelDb (early, 3000, kSampleRate) - levelDb (early, 1000, kSampleRate), -42.4, 0.1);
}
} // namespace
} // namespace test
