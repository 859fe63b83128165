// The preamp of the finished module, with the engine's files as they ship.
#include "tests/support/real_time_watch.h"
#include "tests/tools/host/played_module.h"

#include <map>
#include <thread>

namespace test
{
namespace
{
template <typename SideAt>
Sound sideOnly (int length, SideAt sideAt)
{
    Sound sound (2, length);
    for (int i = 0; i < length; ++i)
    {
        sound.setSample (0, i, float (sideAt (i)));
        sound.setSample (1, i, -float (sideAt (i)));
    }
    return sound;
}

// The module stays loaded between a test's instances, and only the last of them pauses.
struct Preamp : testing::Test
{
    Preamp() { played.prepare(); }

    PlayedModule played;
    const juce::MemoryBlock normal = PlayedModule::stateWith ({ { "PreAmp_On", "1" } }),
                            highQuality = PlayedModule::stateWith ({ { "PreAmpHQ_On", "1" } });
};

TEST_F (Preamp, itsLatencyIsReportedByTheFirstPreparation)
{
    const auto none = PlayedModule::stateWith ({});
    const auto both = PlayedModule::stateWith ({ { "PreAmp_On", "1" }, { "PreAmpHQ_On", "1" } });
    for (const auto& [state, latency] :
         { std::pair { normal, 304 }, { highQuality, 304 }, { both, 304 }, { none, 240 } })
    {
        PlayedModule fresh;
        fresh.restore (state);
        fresh.prepare();

        // Without a message loop this host reads the latency only just before it activates the module, so the
        // second preparation brings what the first one has reported.
        fresh.prepare();
        EXPECT_EQ (fresh.plugin.getLatencySamples(), latency);
    }
}

TEST_F (Preamp, saturatesTheSideAlikeAtEveryRateAndOnlyHighQualityIsFreeOfAliases)
{
    const auto toneThrough = [this] (double hertz, int rate)
    {
        const auto tone = sideOnly (rate / 10, [&] (int i) { return std::sin (kTurn * hertz * i / rate); });
        played.render (tone);
        return played.render (tone);
    };

    for (const auto* state : { &normal, &highQuality })
    {
        played.restore (*state);
        for (const int rate : { 96000, 48000, 44100 })
        {
            played.prepare (rate);
            const auto tone = toneThrough (1000, rate);
            EXPECT_NEAR (levelDb (tone, 1000, rate), -0.740, 0.002) << rate;
            EXPECT_NEAR (levelDb (tone, 3000, rate) - levelDb (tone, 1000, rate), -31.2, 0.1) << rate;
            EXPECT_LT (levelDb (tone, 2000, rate), -120) << rate;
        }

        const auto high = toneThrough (10000, 44100);
        const auto aliasDb = levelDb (high, 14100, 44100) - levelDb (high, 10000, 44100);
        if (state == &normal)
            EXPECT_NEAR (aliasDb, -31.2, 0.1);
        else
            EXPECT_LT (aliasDb, -120);
    }
}

TEST_F (Preamp, soundsFromTheFirstSampleHoweverTheHostStartsItsRender)
{
    for (const bool restoresFirst : { true, false })
    {
        for (const bool saysOffline : { true, false })
        {
            PlayedModule fresh;
            if (restoresFirst)
                fresh.restore (normal);
            fresh.prepare();
            if (! restoresFirst)
                fresh.restore (normal);
            fresh.plugin.setNonRealtime (saysOffline);

            const auto output = fresh.render (sideOnly (8192, [] (int) { return 0.5; }));
            EXPECT_EQ (output.getMagnitude (0, 304), 0);
            for (int i = 304; i < output.getNumSamples(); ++i)
                ASSERT_NEAR (output.getSample (0, i), 0.485003, 1e-6)
                    << restoresFirst << saysOffline << " " << i;
        }
    }
}

TEST_F (Preamp, aBounceIsTheSameEveryTimeAlsoWithAChangeHalfWay)
{
    const auto bounce = [this] (PlayedModule& instance)
    {
        instance.restore (normal);
        instance.prepare (48000, 512, true);
        const auto first = instance.render (noise (8192));
        instance.module.set ("PreAmpHQ_On", "1");
        return std::pair (first, instance.render (noise (8192)));
    };

    PlayedModule one, other;
    const auto expected = bounce (one);
    EXPECT_GT (largestDifference (expected.first, expected.second), 1e-3f);

    // Leaves `played` in the middle of a program change in real time.
    played.restore (highQuality);
    played.render (noise (5000));
    played.module.set ("PreAmp_On", "1");
    played.module.set ("PreAmpHQ_On", "0");
    played.render (noise (700));

    for (auto* instance : { &other, &played })
    {
        const auto halves = bounce (*instance);
        EXPECT_EQ (largestDifference (halves.first, expected.first), 0);
        EXPECT_EQ (largestDifference (halves.second, expected.second), 0);
    }
}

TEST_F (Preamp, midAndSideGoOnTogetherWhileItsSwitchesChangeInRealTime)
{
    const auto toneAt = [] (int time)
    { return time < 0 ? 0.0f : float (0.01 * std::sin (kTurn * time / 48)); };

    juce::Random random (11);
    for (const int blockSize : { 32, 480 })
    {
        played.restore (normal);
        played.prepare (48000, blockSize);
        std::map<juce::String, bool> switches { { "PreAmp_On", true },
                                                { "PreAmpHQ_On", false },
                                                { "Power_On", true } };
        const auto isInUse = [&] { return switches["PreAmp_On"] || switches["PreAmpHQ_On"]; };

        Sound block (2, blockSize);
        std::vector<int> preampLatencies;
        for (int position = 0, nextChange = 0; position < 4 * 48000; position += blockSize)
        {
            const bool wasInUse = isInUse();
            if (position >= nextChange)
            {
                auto& [id, on] = *std::next (switches.begin(), random.nextInt (3));
                on = ! on;
                played.module.set (id, on ? "1" : "0");
                nextChange = position + random.nextInt (random.nextBool() ? 1000 : 12000);
            }

            block.clear();
            for (int i = 0; i < blockSize; ++i)
                block.setSample (0, i, toneAt (position + i));

            const auto offence = realTimeOffenceDuring ([&] { played.process (block); });
            ASSERT_TRUE (offence.empty() || position == 0 || wasInUse != isInUse())
                << offence << " at " << position;
            ASSERT_LT (block.getMagnitude (1, 0, blockSize), 1e-6f) << blockSize << " at " << position;

            // The band after the preamp delays the moment at which a change of the preamp's latency is heard.
            preampLatencies.insert (preampLatencies.end(), std::size_t (blockSize), isInUse() ? 64 : 0);
            for (int i = 0; i < blockSize; ++i)
            {
                const int time = position + i - 240;
                const int latency = preampLatencies[std::size_t (std::max (time, 0))];
                ASSERT_NEAR (block.getSample (0, i), toneAt (time - latency), 1e-6)
                    << blockSize << " at " << position + i;
            }

            if (position % 480 == 0)
                std::this_thread::sleep_for (std::chrono::milliseconds (2)); // lets programs load meanwhile
        }
    }
}

juce::StringArray listing (const juce::File& folder)
{
    juce::StringArray lines;
    for (const auto& file : folder.findChildFiles (juce::File::findFilesAndDirectories, true))
        lines.add (file.getFullPathName() + " " + juce::String (file.getSize()) + " "
                   + juce::String (file.getLastModificationTime().toMilliseconds()));
    lines.sort (false);
    return lines;
}

TEST_F (Preamp, worksInAnyFolderAndWritesNothing)
{
    const TemporaryFolder folder;
    const auto product = fileAt (folder.path ("J\xc3\xb6rg's plug-ins \xe2\x82\xac.d"));
    ASSERT_TRUE (builtModule().getParentDirectory().copyDirectoryTo (product));

    const auto formerFolder = juce::File::getCurrentWorkingDirectory(),
               currentFolder = fileAt (folder.path());
    const auto module = product.getChildFile (builtModule().getFileName());
    const auto before = listing (currentFolder);
    currentFolder.setAsCurrentWorkingDirectory();
    {
        PlayedModule moved (module);
        for (const auto* state : { &normal, &highQuality })
        {
            moved.restore (*state);
            moved.prepare();
            EXPECT_NEAR (moved.render (sideOnly (1024, [] (int) { return 0.5; })).getSample (0, 1000),
                         0.485003, 1e-6);
        }
    }
    EXPECT_EQ (juce::File::getCurrentWorkingDirectory(), currentFolder);
    formerFolder.setAsCurrentWorkingDirectory();
    EXPECT_EQ (listing (currentFolder), before);
}
} // namespace
} // namespace test
