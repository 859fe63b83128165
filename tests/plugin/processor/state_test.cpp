// The state that a host keeps with its project.
#include "tests/plugin/support/processor_fixture.h"
#include "tests/support/mutation_fuzzer.h"

#include <gtest/gtest.h>

namespace orvanthelium
{
namespace
{
using namespace std::string_literals;

// Sends a processor's state through plain bytes and back, and feeds setStateInformation bytes that
// no processor wrote. The usual path is set, stateOf on one fixture, restore on another or the
// same one, then get, or a comparison of two whole states as strings. Trees made by hand go
// through streamed instead of stateOf. Each test builds its own fixtures, so parameters do not
// carry over from one test to the next.
std::string stateOf (test::ProcessorFixture& host)
{
    juce::MemoryBlock block;
    host.processor.getStateInformation (block);
    return { block.begin(), block.end() };
}

void restore (test::ProcessorFixture& host, std::string_view bytes)
{
    host.processor.setStateInformation (bytes.data(), int (bytes.size()));
}

std::string streamed (const juce::ValueTree& tree)
{
    juce::MemoryOutputStream stream;
    tree.writeToStream (stream);
    return { static_cast<const char*> (stream.getData()), stream.getDataSize() };
}

std::string repeated (const std::string& piece, int count)
{
    std::string text;
    while (count-- > 0)
        text += piece;
    return text;
}

TEST (State, holdsEveryValueEvenOneThatWasOnlyJustSet)
{
    test::ProcessorFixture source, copy;
    juce::Random random (3);
    for (auto* parameter : source.processor.getParameters())
        parameter->setValueNotifyingHost (random.nextFloat());
    // Set after the loop, which would else overwrite it with a random value. No message loop runs
    // between this and the save, so the state must already hold the value without help from a
    // timer or message.
    source.set ("LowMid_CrossoverFreq", 20000);

    restore (copy, stateOf (source));

    EXPECT_EQ (copy.get ("LowMid_CrossoverFreq"), 20000);
    // Looks each parameter up by its name, which works only while name and ID are the same: get
    // throws for an unknown ID.
    for (const auto* parameter : source.processor.getParameters())
        EXPECT_EQ (copy.get (parameter->getName (100)), source.get (parameter->getName (100)));
}

TEST (State, isATreeAppendedToWhatTheBlockHolds)
{
    test::ProcessorFixture host;
    juce::MemoryBlock block ("abc", 3);
    host.processor.getStateInformation (block);

    EXPECT_EQ (std::string (block.begin(), 3), "abc");
    // Skips the three bytes put there first. Had getStateInformation replaced the block instead of
    // appending, the tree would not start here.
    const auto tree = juce::ValueTree::readFromData (block.begin() + 3, block.getSize() - 3);
    EXPECT_EQ (tree.getType().toString(), "Parameters");
    EXPECT_EQ (tree["version"].toString(), "1.0.0");
    EXPECT_TRUE (tree["presetName"].isString());
    EXPECT_EQ (tree.getNumChildren(), 92);
}

TEST (State, ofAnyTypeAndVersionIsTakenWithDefaultsForWhatIsMissingOrNotFinite)
{
    // Covers not-a-number as text and as a double, infinity as text, a usable value and one out of
    // range. Widths not listed here stand for missing parameters.
    const std::pair<const char*, juce::var> stored[] { { "WidthLow", "nan" },
                                                       { "WidthdMid",
                                                         std::numeric_limits<double>::quiet_NaN() },
                                                       { "WidthMidHigh", "-inf" },
                                                       { "Gain_In", 3.0 },
                                                       { "Gain_Out", 500 } };
    juce::ValueTree tree ("Other",
                          { { "version", "9" }, { "more", juce::Array<juce::var> { 1, true, "x" } } });
    for (const auto& [id, value] : stored)
        tree.appendChild ({ "PARAM", { { "id", id }, { "value", value } } }, nullptr);

    // Moves the widths off their default of 100, so that a restore which merely skipped them would
    // leave 150 and fail.
    test::ProcessorFixture host;
    for (const auto width : family::width)
        host.set (parameterId (width), 150);
    restore (host, streamed (tree));

    for (const auto width : family::width)
        EXPECT_EQ (host.get (parameterId (width)), 100) << parameterId (width);
    // The value passes through the range from 0 to 1 as a float, so 3 may come back slightly
    // rounded. The 500 below ends at 12, the top of its range.
    EXPECT_NEAR (host.get ("Gain_In"), 3, 1e-5);
    EXPECT_EQ (host.get ("Gain_Out"), 12);
}

TEST (State, thatIsNotOneWholeTreeChangesNothing)
{
    test::ProcessorFixture host;
    // Saved before WidthLow changes, so a cut copy that was taken after all would show by moving
    // it away from 150.
    const auto fresh = stateOf (host);
    host.set ("WidthLow", 150);
    const auto before = stateOf (host);

    // Starts with no bytes at all and stops one short of the whole state, which would rightly be
    // accepted.
    for (std::size_t length = 0; length < fresh.size(); ++length)
    {
        restore (host, std::string_view (fresh).substr (0, length));
        ASSERT_EQ (host.get ("WidthLow"), 150) << "cut at " << length;
    }

    // The suffix s keeps the zero bytes: made from a plain literal, a std::string would end at the
    // first of them.
    const std::string foreign[] {
        "Just a text",
        "RIFF\0\0\0\0WAVEfmt "s,
        "X\0\x04\xFF\xFF\xFF\x7F"s,                  // properties without end
        "X\0\0\x04\xFF\xFF\xFF\x7F"s,                // children
        "X\0\0\x81\x01"s,                            // minus one child
        "X\0\1\1p\0\x04\xFF\xFF\xFF\x7F\x08\0"s,     // 2 GB of binary data
        "X\0\1\1p\0\1\6\7\x04\xFF\xFF\xFF\x7F\0"s,   // an array without end
        "X\0\1\1p\0\1\2\5\xF0\0"s,                   // a text cut within a character
        repeated ("X\0\0\1\1"s, 40000) + "X\0\0\0"s, // whole, but deeper than a stack
    };
    for (const auto& bytes : foreign)
    {
        restore (host, bytes);
        // Compares the whole state, as a partly read tree could change anything in it. Only 20
        // bytes are printed, because the nested case is 40000 times 5 bytes plus 4, or 200004.
        ASSERT_EQ (stateOf (host), before) << testing::PrintToString (bytes.substr (0, 20));
    }
}

TEST (State, howeverDamagedLeavesFiniteValuesAndCanBeStoredAgain)
{
    test::ProcessorFixture host, copy;
    // A short seed with an array and a single parameter, where a random change hits the structure
    // more often than in a full state.
    const auto small = streamed ({ "P",
                                   { { "a", juce::Array<juce::var> { 1, 2.5 } } },
                                   { { "PARAM", { { "id", "Gain_In" }, { "value", 1.5 } } } } });

    // The same two fixtures serve all rounds, so each input meets whatever values the earlier ones
    // left.
    test::fuzz ({ .seeds = { stateOf (host), small },
                  .tokens = { "\xF8\x7F", "\4\xFF\xFF\xFF\x7F" },
                  .rounds = 1500 },
                [&] (const std::string& bytes)
                {
                    restore (host, bytes);
                    for (const auto* parameter : host.processor.getParameters())
                        ASSERT_TRUE (std::isfinite (parameter->getValue()));

                    // What the host now saves must be readable again: if the copy refused it, its
                    // Gain_In would stay behind once the host's had changed.
                    restore (copy, stateOf (host));
                    ASSERT_EQ (copy.get ("Gain_In"), host.get ("Gain_In"));
                });
}

// The audio thread's block falls between two of the restored parameters.
struct BlockAfterEveryChange : juce::AudioProcessorListener
{
    explicit BlockAfterEveryChange (test::ProcessorFixture& fixture) : host (fixture)
    {
        host.processor.addListener (this);
    }
    ~BlockAfterEveryChange() override { host.processor.removeListener (this); }

    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override {}
    void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override
    {
        // Runs inside the restoring call, on the same thread, so the block falls at the same
        // points on every run. Its 16 samples fit into one block of the prepared size.
        host.render (test::constant (16, 0, 0));
    }

    test::ProcessorFixture& host;
};

TEST (State, restoredDuringPlaybackKeepsItsCrossovers)
{
    test::ProcessorFixture source, host;
    source.set ("LowMid_CrossoverFreq", 2000);
    source.set ("MidHigh_CrossoverFreq", 6000);
    // The listener renders as soon as a parameter changes, so the host must be prepared before the
    // restore.
    host.start();

    // Declared after host, and so destroyed before it: the destructor still needs the processor to
    // remove itself from.
    const BlockAfterEveryChange playback (host);
    restore (host, stateOf (source));

    // Blocks during the restore may see one new crossover beside one old one. Whatever processing
    // makes of such a pair must not end up in the parameters.
    EXPECT_EQ (host.get ("LowMid_CrossoverFreq"), 2000);
    EXPECT_EQ (host.get ("MidHigh_CrossoverFreq"), 6000);
}
} // namespace
} // namespace orvanthelium
