// Closing the window at awkward moments. JUCE shuts down with each test's last fixture, as it does when a
// host unloads the module.
#include "tests/plugin/editor/support/editor_fixture.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <thread>

namespace
{
using namespace orvanthelium;
using Fixture = test::EditorFixture;

struct Interruption
{
    const char* name;
    void (*begin) (Fixture&);
};

void saveAs (Fixture& fixture, const char* name)
{
    fixture.editor->rightSide.presetMenu.handleSaveDialogResult (
        juce::File (fixture.folder.path ("user/") + name));
}

void loadBrokenDefault (Fixture& fixture)
{
    fixture.folder.write ("user/Default.orvanpreset", "");
    fixture.editor->rightSide.presetMenu.listItems();
    fixture.editor->rightSide.presetMenu.handleResult (PresetMenuItems::loadDefaults);
}

// clang-format off
const Interruption interruptions[] {
    { "menu", [] (Fixture& f) { f.openPresetMenu(); } },
    { "valueBox", [] (Fixture& f) { f.screen.doubleClick (f.editor->leftSide.inputGainKnob); } },
    { "saveDialog", [] (Fixture& f) { f.editor->rightSide.presetMenu.handleResult (PresetMenuItems::saveAs); } },
    { "refusal", [] (Fixture& f) { saveAs (f, "Save"); } },
    { "question", [] (Fixture& f) { saveAs (f, "Twice"); saveAs (f, "Twice"); } },
    { "failure", [] (Fixture& f) { f.folder.makeFolder ("user/Taken.orvanpreset"); saveAs (f, "Taken"); } },
    { "brokenPreset", loadBrokenDefault } };
// clang-format on

struct Closing : testing::TestWithParam<Interruption>
{
};

TEST_P (Closing, leavesNothingOpenThatWouldBlockAnotherInstance)
{
    Fixture other, closed;
    const int before = test::numSystemWindows();
    GetParam().begin (closed);
    if (test::modalWindow() == nullptr)
    {
        ASSERT_STREQ (GetParam().name, "saveDialog");
        ASSERT_TRUE (juce::FileChooser::isPlatformDialogAvailable()) << "which on Linux is another program";
    }

    closed.closeWindow();
    test::runWaitingMessages();

    EXPECT_EQ (test::numSystemWindows(), before);
    other.screen.click (other.editor->bottomBar.truePhaseButton);
    EXPECT_EQ (other.get ("True_Phase"), 1);

    EXPECT_EQ (&juce::LookAndFeel::getDefaultLookAndFeel(), &other.editor->getLookAndFeel());
}

TEST_P (Closing, andUnloadingBeforeAnotherMessageRunsIsSafe)
{
    {
        Fixture closed;
        GetParam().begin (closed);
    }
    ASSERT_EQ (juce::MessageManager::getInstanceWithoutCreating(), nullptr);

    Fixture loadedAgain;
    EXPECT_EQ (test::modalWindow(), nullptr);
}

INSTANTIATE_TEST_SUITE_P (During, Closing, testing::ValuesIn (interruptions),
                          [] (const auto& row) { return row.param.name; });

// Moves knobs, switches and the power, also switches that a click would turn off.
void automateBlock (test::ProcessorFixture& fixture, int block)
{
    fixture.set ("WidthLow", float (block % 200));
    fixture.set ("Gain_In", float (block % 7) - 3);
    fixture.set ("SpreadMid", float (block % 40));
    fixture.set ("LowMid_CrossoverFreq", float (100 + block % 100));
    fixture.set ("LimitMid", float (block / 3 % 2));
    fixture.set ("Mode1_Mid", float (block / 4 % 2));
    fixture.set ("Bypass_MidHigh", float (block / 5 % 2));
    fixture.set ("Power_On", block % 50 != 49);
}

struct Playing : testing::Test, test::EditorFixture
{
};

TEST_F (Playing, opensAndCloses200TimesWithoutTouchingTheSound)
{
    test::ProcessorFixture windowless;
    windowless.start();
    start();

    const int systemWindows = test::numSystemWindows();
    std::atomic<int> blocks = 0;
    int differentBlocks = 0;
    long allocations = 0;
    std::jthread audioThread (
        [&] (std::stop_token stop)
        {
            for (; ! stop.stop_requested(); ++blocks)
            {
                auto heard = test::music (blocks * 512, 512), expected = heard;
                automateBlock (*this, blocks);
                automateBlock (windowless, blocks);
                allocations += test::allocationsDuring ([&] { process (heard); });
                windowless.process (expected);

                for (const int channel : { 0, 1 })
                    differentBlocks +=
                        ! std::equal (heard.getReadPointer (channel), heard.getReadPointer (channel) + 512,
                                      expected.getReadPointer (channel));
                std::this_thread::sleep_for (std::chrono::milliseconds (2));
            }
        });

    for (int opening = 0; opening < 200; ++opening)
    {
        openWindow();
        test::runMessagesUntil ([&, before = blocks.load()] { return blocks > before; });
        tick();
        if (opening % 20 == 0)
            screen.picture();

        if (opening % 2 == 0)
        {
            openPresetMenu();
            ASSERT_NE (test::modalWindow(), nullptr);
        }
        else if (opening % 4 == 1)
            screen.doubleClick (editor->rightTouch[1].widthKnob);

        closeWindow();
        ASSERT_EQ (test::modalWindow(), nullptr);
    }

    audioThread = {};
    test::runWaitingMessages();
    EXPECT_EQ (test::numSystemWindows(), systemWindows);
    EXPECT_EQ (differentBlocks, 0);
    EXPECT_EQ (allocations, 0);
}
} // namespace
