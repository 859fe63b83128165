// An installation that has lost one of the engine's files, or holds rubbish in its place.
#include "tests/plugin/support/processor_fixture.h"

#include <gtest/gtest.h>

namespace orvanthelium
{
namespace
{
constexpr float kLoud = 0.5f, kSaturated = 0.485003f, kQuiet = 0.001f;

juce::File engineFolder (const Surroundings& around)
{
    return around.factoryPresetFolder().getChildFile ("Engine");
}

struct Outcome
{
    bool operator== (const Outcome&) const = default;

    int latency;
    bool saturates, asksForReinstall;
};

void PrintTo (const Outcome& outcome, std::ostream* stream)
{
    *stream << "latency " << outcome.latency << ", saturates " << outcome.saturates << ", notice "
            << outcome.asksForReinstall;
}

// With the high-quality preamp on.
Outcome playWithout (const juce::String& name, bool leavesRubbish)
{
    test::ProcessorFixture host (
        [&] (Surroundings& around)
        {
            const auto file = engineFolder (around).getChildFile (name);
            EXPECT_TRUE (file.existsAsFile() && file.deleteFile());
            if (leavesRubbish)
                file.replaceWithText ("<A>\x01RIFF</B></A></A> {\"rubbish");

            // So long that a wait without an end shows as the test's own timeout.
            around.engine.longestWait = std::chrono::hours (1);
        });
    host.setBandCount (1);
    host.set ("PreAmpHQ_On", 1);
    host.prepare();
    const int latency = host.processor.getLatencySamples();

    // On the left alone, mid and side must cancel on the right.
    auto input = test::constant (2048, 0, 0);
    for (int i = 0; i < input.getNumSamples(); ++i)
        input.setSample (0, i, kQuiet * std::sin (0.1f * float (i)));
    const auto output = host.render (input);
    EXPECT_LT (output.getMagnitude (1, 0, 2048), kQuiet / 1000);
    EXPECT_NEAR (output.getSample (0, 1000 + latency), input.getSample (0, 1000), kQuiet / 1000);

    const float side = host.render (test::constant (1024, kLoud, -kLoud)).getSample (0, 1023);
    const bool saturates = side < (kLoud + kSaturated) / 2;
    EXPECT_NEAR (side, saturates ? kSaturated : kLoud, 1e-6);
    return { latency, saturates, ! host.processor.engineConfigured };
}

TEST (DamagedEngine, stillSoundsWithMidAndSideAlignedAndAsksForAReinstallWhenAProgramIsLost)
{
    constexpr Outcome whole { 304, true, false }, otherProgramLost { 304, true, true },
        onlyDelays { 304, false, true }, noEngine { 240, false, true };
    const std::map<juce::String, Outcome> damage {
        { "Lists/Boot.xml", noEngine },           { "Skin/ROM.XML", onlyDelays },
        { "Addons/Preamp.xml", onlyDelays },      { "Programs/Init.xml", onlyDelays },
        { "Kernels/Unit.wav", onlyDelays },       { "Lists/X8.xml", onlyDelays },
        { "Programs/X8.xml", onlyDelays },        { "Lists/X1.xml", otherProgramLost },
        { "Programs/X1.xml", otherProgramLost },  { "Lists/Off.xml", otherProgramLost },
        { "Programs/Off.xml", otherProgramLost },
    };

    const test::ProductFolder product;
    const auto folder = engineFolder (product.surroundings());
    const auto files = folder.findChildFiles (juce::File::findFiles, true);
    ASSERT_GT (files.size(), std::ssize (damage));

    for (const bool leavesRubbish : { false, true })
    {
        for (const auto& file : files)
        {
            const auto name = file.getRelativePathFrom (folder).replaceCharacter ('\\', '/');
            SCOPED_TRACE (name + (leavesRubbish ? " holds rubbish" : " is missing"));
            EXPECT_EQ (playWithout (name, leavesRubbish), damage.contains (name) ? damage.at (name) : whole);
        }
    }
}
} // namespace
} // namespace orvanthelium
