// Pictures the window in each of its states. Name a folder in EDITOR_PICTURES to keep them as PNG files.
#include "tests/plugin/editor/support/editor_fixture.h"

#include <gtest/gtest.h>

namespace
{
using namespace orvanthelium;
using juce::KeyPress;

void keep (const juce::Image& picture, const juce::String& name)
{
    const auto folder = juce::SystemStats::getEnvironmentVariable ("EDITOR_PICTURES", {});
    if (folder.isEmpty())
        return;

    const auto file =
        juce::File::getCurrentWorkingDirectory().getChildFile (folder).getChildFile (name + ".png");
    ASSERT_TRUE (file.deleteFile() && file.create().wasOk()) << file.getFullPathName();
    juce::FileOutputStream stream (file);
    EXPECT_TRUE (juce::PNGImageFormat().writeImageToStream (picture, stream));
}

// Menus and dialogs are windows of their own: this lays the open ones over the picture, the first at `place`.
juce::Image withOpenWindows (const juce::Image& picture, juce::Point<int> place)
{
    auto result = picture.createCopy();
    juce::Graphics g (result);

    for (int i = juce::Component::getNumCurrentlyModalComponents(); --i >= 0;)
    {
        auto& window = *juce::Component::getCurrentlyModalComponent (i);
        g.drawImageAt (window.createComponentSnapshot (window.getLocalBounds()), place.x, place.y);
        place += { window.getWidth(), 70 };
    }
    return result;
}

struct Pictures : testing::Test, test::EditorFixture
{
    // Keeps the picture, which must not look like the one before.
    void see (const juce::String& name, const juce::Image& picture)
    {
        EXPECT_GT (test::difference (picture, last, picture.getBounds()), 100) << name;
        last = picture.createCopy();
        keep (picture, name);
    }

    void see (const juce::String& name) { see (name, screen.picture()); }

    void startWork()
    {
        start();
        for (const auto& [id, value] :
             std::initializer_list<std::pair<const char*, float>> { { "Bands", 3 },
                                                                    { "LinearPhase", 1 },
                                                                    { "PreAmp_On", 1 },
                                                                    { "Gain_In", -1.5f },
                                                                    { "Gain_Out", 2.3f },
                                                                    { "LowMid_CrossoverFreq", 120 },
                                                                    { "High_CrossoverFreq", 6000 },
                                                                    { "WidthLow", 35 },
                                                                    { "WidthdMid", 104 },
                                                                    { "WidthMidHigh", 130 },
                                                                    { "WidthHigh", 165 },
                                                                    { "GainOnMid", 1 },
                                                                    { "GainMid", -0.8f },
                                                                    { "GainOnHigh", 1 },
                                                                    { "GainHigh", 1.2f },
                                                                    { "SpreadHigh", 12.5f },
                                                                    { "DryWetSpread_High", 35 },
                                                                    { "Mode2_High", 0 },
                                                                    { "Mode3_High", 1 },
                                                                    { "DepthMidHigh", 40 },
                                                                    { "LimitLow", 1 },
                                                                    { "LimitHigh", 1 },
                                                                    { "ModeS_High", 0 },
                                                                    { "ModeC_High", 1 },
                                                                    { "CorrelationTarget_High", 72 } })
            set (id, value);
        playAndWatch (12);
    }

    juce::Image last { juce::Image::RGB, 985, 826, true };
};

TEST_F (Pictures, atRestAtWorkAndSwitchedOff)
{
    tick();
    see ("at_rest");

    startWork();
    see ("with_sound");

    set ("Side_View", 1);
    set ("Bypass_Mid", 1);
    screen.moveTo ({ 500, 290 });
    playAndWatch (3);
    see ("side_view");

    screen.moveTo (screen.centreOf (editor->leftTouch[2].mode1Button));
    see ("mouse_over_button");

    screen.click (editor->rightSide.powerButton);
    playAndWatch (3);
    see ("power_off");
}

TEST_F (Pictures, valueBoxesAndTooltip)
{
    startWork();

    set ("Gain_In", -10.8f);
    screen.doubleClick (editor->leftSide.inputGainKnob);
    see ("value_box_gain");

    screen.doubleClick (editor->leftTouch[3].spreadKnob);
    screen.type ("+20.00");
    see ("value_box_spread");
    screen.pressKey (KeyPress::escapeKey);

    auto& tooltip = dynamic_cast<juce::TooltipWindow&> (*editor->getChildren().getLast());
    tooltip.displayTip ({ 480, 300 }, editor->visualiser.bandButtons[0].solo.getTooltip());
    see ("tooltip");
}

TEST_F (Pictures, presetMenuAndMessageBoxes)
{
    processor.presetManager.loadPreset ("Factory presets Wide Top");
    start();
    playAndWatch (8);

    openPresetMenu();
    ASSERT_NE (test::modalWindow(), nullptr);
    for (const int key : { KeyPress::downKey, KeyPress::downKey, KeyPress::rightKey })
        test::modalWindow()->keyPressed (KeyPress (key));
    see ("preset_menu", withOpenWindows (screen.picture(), { 560, 200 }));
    juce::PopupMenu::dismissAllActiveMenus();

    if (! juce::FileChooser::isPlatformDialogAvailable())
    {
        editor->rightSide.presetMenu.handleResult (PresetMenuItems::saveAs);
        see ("save_dialog", withOpenWindows (screen.picture(), { 190, 160 }));
        test::modalWindow()->exitModalState (0);
        test::runWaitingMessages();
    }

    folder.makeFolder ("user/Taken.orvanpreset");
    for (const auto& [name, picture] : { std::pair ("Save", "save_refused"),
                                         { "Taken", "save_failed" },
                                         { "Master", "saved_in_user_folder" },
                                         { "Master", "replace_question" },
                                         { nullptr, "delete_question" } })
    {
        if (name != nullptr)
            editor->rightSide.presetMenu.handleSaveDialogResult (juce::File (folder.path (name)));
        else
            editor->rightSide.presetMenu.handleResult (PresetMenuItems::deleteCurrent);
        ASSERT_NE (test::modalWindow(), nullptr);
        see (picture, withOpenWindows (screen.picture(), { 280, 300 }));
        test::modalWindow()->exitModalState (0);
        test::runWaitingMessages();
    }
}

TEST_F (Pictures, notices)
{
    processor.setPlayConfigDetails (1, 1, 48000, 512);
    tick();
    see ("notice_mono");

    test::EditorFixture broken (test::removeConfiguration);
    broken.tick();
    see ("notice_reinstall", broken.screen.picture());
}
} // namespace
