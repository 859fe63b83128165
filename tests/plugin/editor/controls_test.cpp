// Knobs, faders and buttons, worked by mouse and by automation.
#include "tests/plugin/editor/support/editor_fixture.h"

#include <gtest/gtest.h>

namespace
{
using namespace orvanthelium;
using juce::KeyPress;
using Screen = test::SimulatedScreen;

constexpr int leftWithCtrl = Screen::left | juce::ModifierKeys::ctrlModifier;
const std::array<juce::String, 4> bandNames { "Low", "Mid", "MidHigh", "High" };

// Writes down what a host would hear: "<" and ">" around a gesture, "v" for a value.
struct HostEars : juce::AudioProcessorListener
{
    explicit HostEars (juce::AudioProcessor& heardFrom) : processor (heardFrom)
    {
        processor.addListener (this);
    }
    ~HostEars() override { processor.removeListener (this); }

    void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override { heard += "v"; }
    void audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int) override { heard += "<"; }
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int) override { heard += ">"; }
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override {}

    juce::AudioProcessor& processor;
    juce::String heard;
};

struct Controls : testing::Test, test::EditorFixture
{
    void enableEverything()
    {
        setBandCount (4);
        for (const auto& band : bandNames)
        {
            set ("GainOn" + band, 1);
            set ("Limit" + band, 1);
        }
        tick();
    }

    // The parameters that the action changes, with their new values, in the host's order.
    juce::String changesBy (const std::function<void()>& action)
    {
        const auto values = [this]
        {
            juce::StringArray texts;
            for (auto* parameter : processor.getParameters())
                texts.add (parameter->getName (99) + "=" + parameter->getCurrentValueAsText());
            return texts;
        };

        const auto before = values();
        action();
        test::runWaitingMessages();

        auto changed = values();
        for (const auto& unchanged : before)
            changed.removeString (unchanged);
        return changed.joinIntoString (" ");
    }

    juce::String clicking (juce::Button& button)
    {
        return changesBy ([&] { screen.click (button); });
    }

    juce::String dragging (juce::Slider& slider, int right, int up)
    {
        return changesBy (
            [&] {
                screen.drag (screen.centreOf (slider) + Screen::Point (9, 9), { right, -up });
            });
    }

    void typeInto (juce::Slider& knob, const juce::String& text)
    {
        screen.doubleClick (knob);
        screen.type (text);
        screen.pressKey (KeyPress::returnKey);
    }

    static juce::Label* valueBoxOf (juce::Slider& knob)
    {
        return dynamic_cast<juce::Label*> (knob.getChildComponent (0));
    }
};

TEST_F (Controls, eachGlobalControlMovesItsOwnParameter)
{
    auto& left = editor->leftSide;
    auto& right = editor->rightSide;
    EXPECT_EQ (clicking (left.sideViewButton), "Side_View=On");
    EXPECT_EQ (clicking (left.msViewButton), "MS_View=Off");
    EXPECT_EQ (clicking (editor->bottomBar.linearPhaseButton), "LinearPhase=On");
    EXPECT_EQ (clicking (editor->bottomBar.truePhaseButton), "True_Phase=On");
    EXPECT_EQ (dragging (left.inputGainKnob, 0, 25), "Gain_In=2.4");
    EXPECT_EQ (dragging (right.outputGainKnob, -25, 0), "Gain_Out=-2.4");

    EXPECT_EQ (clicking (left.preAmpButton), "PreAmp_On=On");
    EXPECT_EQ (clicking (left.preAmpHQButton), "PreAmp_On=Off PreAmpHQ_On=On");
    EXPECT_EQ (clicking (left.preAmpHQButton), "PreAmpHQ_On=Off");
    EXPECT_EQ (clicking (right.sideSoloButton), "Side_Solo=On");
    EXPECT_EQ (clicking (right.midSoloButton), "Mid_Solo=On Side_Solo=Off");
    EXPECT_EQ (clicking (right.midSoloButton), "Mid_Solo=Off");
}

TEST_F (Controls, eachControlOfABandMovesItsOwnParameter)
{
    enableEverything();
    for (size_t band = 0; band < 4; ++band)
    {
        auto& left = editor->leftTouch[band];
        auto& right = editor->rightTouch[band];
        const auto named = [&] (juce::String text)
        { return text.replace ("#", bandNames[band]).replace ("WidthMid=", "WidthdMid="); };

        EXPECT_EQ (dragging (left.gainKnob, 0, 15), named ("Gain#=1.2"));
        EXPECT_EQ (dragging (left.spreadKnob, 15, 15), named ("Spread#=8.00"));
        EXPECT_EQ (dragging (left.dryWetSlider, 15, -30), named ("DryWetSpread_#=90.0"));
        EXPECT_EQ (dragging (right.widthKnob, 0, -15), named ("Width#=80"));
        EXPECT_EQ (dragging (right.depthSlider, 0, 60), named ("Depth#=20.0"));
        EXPECT_EQ (dragging (right.limiterKnob, 30, 0), named ("CorrelationTarget_#=70.0"));

        EXPECT_EQ (clicking (left.mode1Button), named ("Mode1_#=On Mode2_#=Off"));
        EXPECT_EQ (clicking (left.mode3Button), named ("Mode1_#=Off Mode3_#=On"));
        EXPECT_EQ (clicking (left.mode3Button), "");
        EXPECT_EQ (clicking (right.times2Button), named ("Multiply#=On OffMultiply#=Off"));
        EXPECT_EQ (clicking (right.times1Button), named ("Multiply#=Off OffMultiply#=On"));
        EXPECT_EQ (clicking (right.continuousButton), named ("ModeS_#=Off ModeC_#=On"));
        EXPECT_EQ (clicking (left.gainOnButton), named ("GainOn#=Off"));
        EXPECT_EQ (clicking (right.limitButton), named ("Limit#=Off"));
    }
}

TEST_F (Controls, aClickMakesNoKnobOrFaderJump)
{
    for (auto* slider : { &editor->leftSide.inputGainKnob, &editor->rightTouch[0].widthKnob,
                          &editor->leftTouch[0].dryWetSlider, &editor->rightTouch[0].depthSlider })
        EXPECT_EQ (dragging (*slider, 0, 0), "");
}

TEST_F (Controls, ctrlMakesADragSevenTimesFinerAtAnySpeed)
{
    for (auto* slider : { &editor->leftSide.inputGainKnob, &editor->rightTouch[0].widthKnob,
                          &editor->rightTouch[0].depthSlider })
    {
        const auto from = screen.centreOf (*slider);
        const auto before = slider->getValue();
        screen.drag (from, { 0, -15 });
        const auto expected = slider->getValue();
        EXPECT_GT (expected, before);

        for (const int step : { 1, 35 })
        {
            slider->setValue (before);
            screen.press (from, leftWithCtrl);
            for (int moved = 0; moved <= 70; moved += step)
                screen.dragTo (from.translated (0, -moved), leftWithCtrl);
            screen.dragTo (from.translated (0, -75)); // the last 5 pixels without Ctrl
            screen.release (from.translated (0, -75));
            EXPECT_EQ (slider->getValue(), expected) << slider->getName() << " in steps of " << step;
        }
    }
}

TEST_F (Controls, ctrlTurnsBackAtOnceFromPastAnEndOfTheRange)
{
    for (auto* slider : { &editor->leftSide.inputGainKnob, &editor->rightTouch[0].depthSlider })
        for (const int down : { 1, -1 })
        {
            const auto from = screen.centreOf (*slider);
            screen.drag (from, { 0, 400 * down });
            screen.drag (from, { 0, -5 * down });
            const auto expected = slider->getValue();

            screen.press (from);
            screen.dragTo (from.translated (0, 400 * down));
            screen.dragTo (from.translated (0, 365 * down), leftWithCtrl);
            screen.release (from);
            EXPECT_EQ (slider->getValue(), expected) << slider->getName();
        }
}

TEST_F (Controls, whatAutomationLeavesOnTogetherStaysOnAndIsLit)
{
    auto& left = editor->leftSide;
    auto& right = editor->rightSide;
    auto& spread = editor->leftTouch[1];
    auto& limiter = editor->rightTouch[1];

    struct Switch
    {
        const char* id;
        juce::Button& button;
    };
    const std::array<Switch, 2> pairs[] {
        { { { "PreAmp_On", left.preAmpButton }, { "PreAmpHQ_On", left.preAmpHQButton } } },
        { { { "Mid_Solo", right.midSoloButton }, { "Side_Solo", right.sideSoloButton } } },
        { { { "Mode1_Mid", spread.mode1Button }, { "Mode2_Mid", spread.mode2Button } } },
        { { { "ModeS_Mid", limiter.safeButton }, { "ModeC_Mid", limiter.continuousButton } } }
    };

    for (const auto& pair : pairs)
        for (const auto& [first, second] : { std::pair (pair[0], pair[1]), { pair[1], pair[0] } })
        {
            SCOPED_TRACE (first.id);
            for (const auto* id : { first.id, second.id })
                set (id, 0);

            automate (first.id, 1);
            set (second.id, 1); // on the message thread
            for (const auto& [id, button] : pair)
            {
                EXPECT_EQ (get (id), 1) << id;
                EXPECT_TRUE (button.getToggleState()) << id;
            }
        }
}

TEST_F (Controls, oneOf1xAnd2xIsLitWhateverAHostDoesAndItsParametersAreLeftAlone)
{
    const auto expect2xLit = [this] (bool lit)
    {
        tick();
        EXPECT_EQ (editor->rightTouch[0].times2Button.getToggleState(), lit);
        EXPECT_EQ (editor->rightTouch[0].times1Button.getToggleState(), ! lit);
    };

    EXPECT_EQ (changesBy ([this] { automate ("MultiplyLow", 1); }), "MultiplyLow=On");
    expect2xLit (true);
    EXPECT_EQ (changesBy ([this] { openWindow(); }), "");
    expect2xLit (true);

    automate ("OffMultiplyLow", 0);
    automate ("MultiplyLow", 0);
    expect2xLit (false);
}

TEST_F (Controls, modesThatAHostHasLeftOnTogetherStayOnUntilOneIsClicked)
{
    closeWindow();
    for (const auto* id : { "Mode1_Low", "Mode3_Low", "ModeC_Low", "LimitLow" })
        set (id, 1);

    EXPECT_EQ (changesBy ([this] { openWindow(); }), "");
    EXPECT_EQ (clicking (editor->leftTouch[0].mode1Button), "Mode2_Low=Off Mode3_Low=Off");
    EXPECT_EQ (clicking (editor->rightTouch[0].safeButton), "ModeC_Low=Off");
}

TEST_F (Controls, closingTheWindowEndsTheGestureOfAKnobThatIsHeld)
{
    HostEars host (processor);
    screen.click (editor->leftSide.inputGainKnob);
    screen.press (screen.centreOf (editor->rightTouch[0].widthKnob));
    closeWindow();
    screen.release ({});
    EXPECT_EQ (host.heard, "<><>");
}

TEST_F (Controls, closingTheWindowTakesWhatIsStillBeingTyped)
{
    HostEars host (processor);
    screen.doubleClick (editor->leftTouch[0].spreadKnob);
    screen.type ("12");
    closeWindow();
    EXPECT_NEAR (get ("SpreadLow"), 12, 1e-4f);
    EXPECT_TRUE (host.heard.endsWith ("<v>")) << host.heard;
}

TEST_F (Controls, aDraggedCrossoverAndAClickInTheBandsAreGestures)
{
    const auto display = editor->visualiser.getPosition();
    const auto line = display + Screen::Point (108, 361), free = display + Screen::Point (108, 100);
    playAndWatch (1);
    screen.moveTo (line);
    playAndWatch (2);

    HostEars host (processor);
    const auto heardDuring = [&] (const std::function<void()>& action)
    {
        host.heard.clear();
        action();
        test::runWaitingMessages();
        playAndWatch (1);
        return host.heard;
    };

    EXPECT_EQ (heardDuring ([&] { screen.press (line); }), "<");
    EXPECT_EQ (heardDuring ([&] { screen.dragTo (line.translated (0, 9)); }), "v");
    EXPECT_EQ (heardDuring ([&] { screen.dragTo (line.translated (0, 5)); }), "v");
    EXPECT_EQ (heardDuring ([&] { screen.release (line.translated (0, 5)); }), ">");

    screen.moveTo (free);
    playAndWatch (2);
    EXPECT_EQ (heardDuring ([&] { screen.click (free); }), "<v><v>");
    screen.moveTo (free.translated (0, 60));
    playAndWatch (2);
    EXPECT_EQ (heardDuring ([&] { screen.click (free.translated (0, 60), Screen::right); }), "<v>");

    screen.moveTo (line.translated (0, 5));
    playAndWatch (2);
    EXPECT_EQ (heardDuring ([&] { screen.press (line.translated (0, 5)); }), "<");
    EXPECT_EQ (heardDuring ([&] { openWindow(); }), ">") << "closed and opened again during the drag";
    screen.release ({});
}

TEST_F (Controls, gainOnAndLimitEnableTheirControlsByMouseByAutomationAndWhenOpenedAfterwards)
{
    for (const auto way : test::allWays)
        for (const bool on : { true, false })
        {
            SCOPED_TRACE (testing::Message() << "way " << int (way) << ", on " << on);
            toggle (way, editor->leftTouch[1].gainOnButton, "GainOnMid");
            toggle (way, editor->rightTouch[1].limitButton, "LimitMid");

            auto& right = editor->rightTouch[1];
            EXPECT_EQ (editor->leftTouch[1].gainKnob.isEnabled(), on);
            EXPECT_EQ (right.limiterKnob.isEnabled(), on);
            EXPECT_EQ (right.safeButton.isEnabled(), on);
            EXPECT_EQ (right.continuousButton.isEnabled(), on);
        }
}

TEST_F (Controls, gainMatchMakesUpForTheLostLevelWhereverItIsClicked)
{
    struct Case
    {
        float splitDb, outputDb;
        int y;
        float expectedDb;
    };

    // From y 339 down the button shares its place with the knob.
    for (const auto& c : { Case { -20, -23, 320, 3 },
                           { -20, -18.5f, 350, -1.5f },
                           { INFINITY, INFINITY, 350, -1.5f },
                           { -100, -100, 350, -1.5f },
                           { -20, -100, 350, -1.5f }, // all bands are muted
                           { -10, -40, 356, 12 } })
    {
        processor.splitLevelDb = c.splitDb;
        processor.outputLevelDb = c.outputDb;
        screen.click (Screen::Point (894, c.y));
        EXPECT_NEAR (get ("Gain_Out"), c.expectedDb, 1e-4f) << c.outputDb;
        EXPECT_FALSE (editor->rightSide.gainMatchButton.getToggleState());
    }

    set ("Power_On", 0);
    processor.outputLevelDb = -10;
    screen.click (Screen::Point (894, 350));
    EXPECT_EQ (get ("Gain_Out"), 12) << "the knob is hidden";
}

TEST_F (Controls, theWheelMovesInEqualSmallStepsToWhichATouchpadsPartsAddUp)
{
    struct Case
    {
        const char* what;
        std::vector<juce::Point<float>> turns; // a notch is 0.20 on Linux and 0.23 on Windows
        float expected;
    };

    const Case cases[] {
        { "two notches", { { 0, 0.24f }, { 0, 0.24f } }, 0.6f },
        { "a fast turn", { { 0, 5 } }, 0.9f },
        { "parts", { { 0, 0.08f }, { 0, 0.08f }, { 0, 0.08f } }, 1.2f },
        { "a part", { { 0, 0.16f } }, 1.2f },
        { "a part up, and a notch down", { { 0, 0.16f }, { 0, -0.24f } }, 0.9f },
        { "sideways", { { 5, 0 }, { -5, 0 } }, 0.9f },
        { "sideways, and a little up", { { 1, 0 }, { 0, 0.16f }, { 1, 0 }, { 0, 0.16f } }, 0.9f }
    };
    for (const auto& c : cases)
    {
        const auto place = screen.centreOf (editor->leftTouch[0].spreadKnob);
        screen.turnWheel (place, 0, 1); // after which a movement begins anew
        for (const auto& turn : c.turns)
            screen.turnWheel (place, turn.y, turn.x);
        EXPECT_NEAR (get ("SpreadLow"), c.expected, 1e-4f) << c.what;
    }
}

TEST_F (Controls, buttonsObeyTheLeftMouseButtonAlone)
{
    set ("Mute_Low", 1); // so that its button shows
    playAndWatch (1);
    const int windows = test::numSystemWindows();
    for (juce::Button* button : std::initializer_list<juce::Button*> {
             &editor->rightSide.powerButton, &editor->rightSide.presetMenuButton,
             &editor->leftTouch[0].mode1Button, &editor->visualiser.bandButtons[0].mute })
        for (const int other : { Screen::right, int (juce::ModifierKeys::middleButtonModifier) })
            EXPECT_EQ (changesBy ([&] { screen.click (screen.centreOf (*button), other); }), "")
                << button->getTitle() << " by " << other;
    EXPECT_EQ (test::numSystemWindows(), windows);
}

TEST_F (Controls, aRightDoubleClickRestoresTheDefault)
{
    set ("WidthLow", 30);
    HostEars host (processor);
    screen.doubleClick (editor->rightTouch[0].widthKnob, Screen::right);

    EXPECT_EQ (get ("WidthLow"), 100);
    EXPECT_TRUE (host.heard.endsWith ("<v>")) << host.heard;
    EXPECT_FALSE (editor->rightTouch[0].widthKnob.isValueBoxShown());
}

TEST_F (Controls, aDisabledKnobIgnoresTheMouse)
{
    auto& knob = editor->leftTouch[0].gainKnob;
    set ("GainLow", 2);
    screen.doubleClick (knob, Screen::right);
    screen.turnWheel (screen.centreOf (knob), 1);
    screen.doubleClick (knob);

    EXPECT_NEAR (get ("GainLow"), 2, 1e-4f);
    EXPECT_FALSE (knob.isValueBoxShown());
}

TEST_F (Controls, aDoubleClickOpensAValueBoxThatFitsTheKnob)
{
    enableEverything();
    for (const auto& [knob, bounds] : { std::pair (&editor->leftSide.inputGainKnob, "52 51 75 40"),
                                        { &editor->leftTouch[1].gainKnob, "0 18 58 17" },
                                        { &editor->leftTouch[2].spreadKnob, "0 18 58 17" },
                                        { &editor->rightTouch[1].widthKnob, "0 18 58 17" },
                                        { &editor->rightTouch[3].limiterKnob, "0 18 58 17" } })
    {
        screen.doubleClick (*knob);
        ASSERT_NE (valueBoxOf (*knob), nullptr) << knob->getName();
        EXPECT_EQ (valueBoxOf (*knob)->getBounds().toString(), bounds);
        ASSERT_TRUE (valueBoxOf (*knob)->isBeingEdited());

        screen.type ("+10.25");
        const auto& text = *valueBoxOf (*knob)->getCurrentTextEditor();
        EXPECT_TRUE (text.getLocalBounds().getHorizontalRange().contains (
            text.getTextBounds ({ 0, 6 }).getBounds().getHorizontalRange()));
    }

    screen.doubleClick (editor->rightTouch[0].depthSlider);
    EXPECT_EQ (valueBoxOf (editor->rightTouch[0].depthSlider), nullptr);
}

TEST_F (Controls, aTypedValueIsTakenAndClosesTheBox)
{
    auto& knob = editor->leftSide.inputGainKnob;
    for (const auto& [text, expected] : { std::pair ("-3.24", -3.2f),
                                          { "7 dB", 7.0f },
                                          { "1,5", 1.5f },
                                          { ",5", 0.5f },
                                          { "\u22122.5", -2.5f },
                                          { "- 3", -3.0f },
                                          { "+ 2", 2.0f },
                                          { "1e300", 12.0f } })
    {
        set ("Gain_In", 5);
        HostEars host (processor);
        typeInto (knob, juce::String::fromUTF8 (text));

        EXPECT_NEAR (get ("Gain_In"), expected, 1e-4f) << text;
        EXPECT_TRUE (host.heard.endsWith ("<v>")) << host.heard;
        EXPECT_EQ (valueBoxOf (knob), nullptr) << text;
    }
}

TEST_F (Controls, anEditThatChangesNothingClosesTheBoxAsWell)
{
    auto& knob = editor->leftSide.inputGainKnob;
    for (const int key : { KeyPress::escapeKey, KeyPress::returnKey })
    {
        set ("Gain_In", 5);
        screen.doubleClick (knob);
        screen.pressKey (key);
        EXPECT_EQ (valueBoxOf (knob), nullptr);

        typeInto (knob, "-7");
        EXPECT_NEAR (get ("Gain_In"), -7, 1e-4f);
    }

    for (const auto* noNumber : { " ", "s", "s1", "nan", "-inf", "--3", "0E6984", "-1e999", "1e307k" })
    {
        typeInto (knob, noNumber);
        EXPECT_NEAR (get ("Gain_In"), -7, 1e-4f) << noNumber;
        EXPECT_EQ (valueBoxOf (knob), nullptr) << noNumber;
    }
}

TEST_F (Controls, aKeyThatFollowsTheMouseSwitchesNothing)
{
    screen.drag (screen.centreOf (editor->rightSide.outputGainKnob), { 0, -20 });
    EXPECT_EQ (changesBy ([&] { screen.pressKey (KeyPress::returnKey); }), "");

    screen.click (editor->bottomBar.linearPhaseButton);
    EXPECT_EQ (changesBy ([&] { screen.pressKey (KeyPress::returnKey); }), "");
    EXPECT_EQ (juce::KeyboardFocusTraverser().getAllComponents (editor.get()).size(), 0u);
}

TEST_F (Controls, theValueBoxOutlastsEveryMoveOnItsKnobAndAClickIntoIt)
{
    auto& knob = editor->rightTouch[0].widthKnob;
    const auto centre = screen.centreOf (knob), rim = centre + Screen::Point (0, 20);

    screen.doubleClick (knob);
    screen.moveTo (centre);
    screen.click (centre + Screen::Point (15, -4)); // behind the last digit
    screen.moveTo (rim);
    screen.pressKey (KeyPress::backspaceKey);
    screen.pressKey (KeyPress::returnKey);
    EXPECT_EQ (get ("WidthLow"), 10);
}

TEST_F (Controls, theValueBoxClosesOnAClickElsewhereOrWhenTheMouseComesBack)
{
    auto& knob = editor->rightTouch[0].widthKnob;
    const Screen::Point elsewhere (40, 40); // in the left panel, but within the knob's bounds in its own

    screen.doubleClick (knob);
    screen.click (elsewhere);
    EXPECT_EQ (valueBoxOf (knob), nullptr);

    screen.doubleClick (knob);
    screen.moveTo (elsewhere);
    EXPECT_NE (valueBoxOf (knob), nullptr);
    screen.moveTo (screen.centreOf (knob) + Screen::Point (0, 20));
    EXPECT_EQ (valueBoxOf (knob), nullptr);
}

TEST_F (Controls, everyClickAndTheWheelConfirmWhatWasTyped)
{
    auto& knob = editor->leftTouch[0].spreadKnob;

    screen.doubleClick (knob);
    screen.type ("12");
    screen.click (Screen::Point (40, 40));
    EXPECT_NEAR (get ("SpreadLow"), 12, 1e-4f);

    screen.doubleClick (knob);
    screen.type ("20");
    screen.turnWheel (screen.centreOf (knob), 1);
    EXPECT_NEAR (get ("SpreadLow"), 20.3f, 1e-4f);
    EXPECT_EQ (valueBoxOf (knob), nullptr);

    const auto rim = screen.centreOf (knob) + Screen::Point (0, 20);
    for (const bool leavesFirst : { false, true })
    {
        set ("SpreadLow", 0);
        screen.doubleClick (knob);
        screen.type ("15");
        if (leavesFirst)
            screen.moveTo ({ 40, 40 });
        screen.click (rim);
        EXPECT_NEAR (get ("SpreadLow"), 15, 1e-4f) << leavesFirst;
        EXPECT_EQ (valueBoxOf (knob), nullptr);
    }
}

TEST_F (Controls, slidersShowTheirValueAsAFrameAndANumber)
{
    struct Case
    {
        RotarySliderWithLabels& slider;
        float value;
        int frame;
        const char* text;
    };

    auto& input = editor->leftSide.inputGainKnob;
    auto& left = editor->leftTouch[0];
    auto& right = editor->rightTouch[0];

    // clang-format off
    const Case cases[] {
        { input, -12, 0, "-12.0" }, { input, 0, 37, "0.0" }, { input, 12, 75, "12.0" },
        { left.gainKnob, -6, 0, "-6.0" }, { left.gainKnob, 0, 50, "0.0" }, { left.gainKnob, 6, 100, "6.0" },
        { right.widthKnob, 0, 0, "0" }, { right.widthKnob, 100, 49, "100" },
        { right.widthKnob, 200, 100, "200" },
        { right.depthSlider, 0, 0, "" }, { right.depthSlider, 50, 50, "" },
        { right.depthSlider, 100, 101, "" },
        { left.spreadKnob, 5, 11, "5.00" }, { left.spreadKnob, 40, 100, "40.00" },
        { right.limiterKnob, 99.9f, 99, "99.9" }, { right.limiterKnob, 100, 100, "100" } };
    // clang-format on

    for (const auto& c : cases)
    {
        set (parameterId (c.slider.parameter), c.value);
        EXPECT_EQ (stripFrameOf (c.slider), c.frame) << c.slider.getName() << c.value;
        if (kindOf (c.slider) != SliderKind::fader)
        {
            EXPECT_EQ (valueTextOf (c.slider), c.text);
        }
    }
}

TEST_F (Controls, slidersAreDrawnInTheirHollowsAndLitOnlyWhileEnabled)
{
    const auto background = artwork::picture (artwork::Picture::backgroundOn);
    enableEverything();

    for (const auto& [slider, hollow] :
         { std::pair (&editor->leftSide.inputGainKnob, juce::Rectangle (32, 358, 114, 114)),
           { &editor->leftTouch[3].gainKnob, { 211, 129, 52, 53 } },
           { &editor->rightTouch[0].limiterKnob, { 721, 582, 52, 53 } },
           { &editor->leftTouch[2].dryWetSlider, { 288, 279, 14, 114 } } })
    {
        SCOPED_TRACE (slider->getName());
        const auto bounds = editor->getLocalArea (slider, slider->getLocalBounds());
        const auto atRest = screen.picture().createCopy();
        EXPECT_EQ (test::difference (atRest, background, hollow),
                   test::difference (atRest, background, bounds));

        screen.moveTo (hollow.getCentre());
        EXPECT_GT (test::difference (screen.picture(), atRest, hollow), 20);
        screen.moveTo ({ 1, 1 });
        EXPECT_EQ (test::difference (screen.picture(), atRest, hollow), 0);

        slider->setEnabled (false);
        EXPECT_EQ (test::difference (screen.picture(), atRest, hollow) > 100,
                   kindOf (*slider) != SliderKind::bigKnob);
    }
}

TEST_F (Controls, aKnobLeavesItsNumberToTheValueBox)
{
    auto& knob = editor->leftSide.inputGainKnob;
    const juce::Rectangle number (72, 400, 34, 20);
    const auto brightest = [&]
    {
        float most = 0;
        for (int x = number.getX(); x < number.getRight(); ++x)
            most = std::max (most,
                             screen.picture().getPixelAt (x, number.getCentreY()).getPerceivedBrightness());
        return most;
    };

    EXPECT_GT (brightest(), 0.5f);
    screen.doubleClick (knob);
    valueBoxOf (knob)->getCurrentTextEditor()->setCaretVisible (false);
    screen.pressKey (KeyPress::backspaceKey);
    EXPECT_LT (brightest(), 0.3f);
}
} // namespace
