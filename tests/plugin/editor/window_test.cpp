// The window as a whole: layout, notices, power, the bands' panels, the meters.
#include "tests/plugin/editor/support/editor_fixture.h"

#include <gtest/gtest.h>

namespace
{
using namespace orvanthelium;
using Area = juce::Rectangle<int>;

struct Window : testing::Test, test::EditorFixture
{
    // One letter for each band from Low to High: "x" when both its panels are enabled, "-" when neither is.
    std::string enabledBands() const
    {
        std::string letters;
        for (size_t band = 0; band < 4; ++band)
            letters += "-?x"[editor->leftTouch[band].isEnabled() + editor->rightTouch[band].isEnabled()];
        return letters;
    }

    // Of the face-plate, where no control lies.
    bool showsBackground (artwork::Picture background)
    {
        return test::difference (screen.picture(), artwork::picture (background), { 0, 0, 985, 100 }) == 0;
    }

    void expectOnlyANotice (juce::Range<int> textWidths)
    {
        const auto background = artwork::picture (artwork::Picture::noticeBackground);
        const auto differenceIn = [&] (Area area)
        { return test::difference (screen.picture(), background, area); };
        const auto all = editor->getLocalBounds();

        EXPECT_EQ (editor->getNumChildComponents(), 0);
        EXPECT_EQ (differenceIn (all.withSizeKeepingCentre (textWidths.getEnd(), 24)), differenceIn (all));
        EXPECT_LT (differenceIn (all.withSizeKeepingCentre (textWidths.getStart(), 24)), differenceIn (all));
    }

    void expectPower (bool on)
    {
        auto& left = editor->leftSide;
        auto& right = editor->rightSide;
        EXPECT_TRUE (showsBackground (on ? artwork::Picture::backgroundOn : artwork::Picture::backgroundOff));

        for (auto* button : { &left.sideViewButton, &left.msViewButton, &left.preAmpButton,
                              &left.preAmpHQButton, &right.midSoloButton, &right.sideSoloButton })
            EXPECT_EQ (button->isEnabled(), on) << button->getTitle();
        EXPECT_EQ (left.inputGainKnob.isVisible(), on);
        EXPECT_EQ (right.outputGainKnob.isVisible(), on);
        EXPECT_EQ (right.presetMenuButton.isVisible(), on);
        EXPECT_TRUE (right.gainMatchButton.isEnabled() && right.gainMatchButton.isVisible());

        EXPECT_EQ (editor->visualiser.active, on);
        EXPECT_EQ (editor->getComponentAt (492, 300) == &editor->visualiser, on);
        EXPECT_EQ (enabledBands(), on ? "xxx-" : "----");
    }
};

constexpr juce::Range<int> reinstallWidth { 230, 280 }, monoWidth { 280, 330 };

TEST_F (Window, putsEveryControlWhereTheBackgroundExpectsIt)
{
    EXPECT_EQ (editor->getLocalBounds(), Area (985, 826));
    EXPECT_FALSE (editor->isResizable());

    auto& left = editor->leftSide;
    auto& right = editor->rightSide;
    auto& bottom = editor->bottomBar;
    auto& gains = editor->leftTouch[0];
    auto& widths = editor->rightTouch[0];

    const std::pair<juce::Component*, Area> places[] {
        { &left, { 0, 0, 180, 826 } },
        { &right, { 805, 0, 180, 826 } },
        { &bottom, { 180, 733, 625, 93 } },
        { &editor->visualiser, { 384, 119, 217, 541 } },
        { &editor->correlationMeter, { 417, 660, 151, 73 } },
        { &gains, { 193, 563, 205, 151 } },
        { &widths, { 587, 563, 205, 151 } },
        { &editor->leftTouch[1], { 193, 412, 205, 151 } },
        { &editor->rightTouch[3], { 587, 110, 205, 151 } },
        { &left.sideViewButton, { 45, 111, 91, 60 } },
        { &right.powerButton, { 45, 111, 91, 60 } },
        { &left.msViewButton, { 47, 175, 89, 55 } },
        { &right.presetMenuButton, { 47, 175, 89, 55 } },
        { &left.inputGainKnob, { 0, 339, 179, 162 } },
        { &right.outputGainKnob, { 1, 339, 179, 162 } },
        { &left.preAmpButton, { 45, 591, 91, 60 } },
        { &right.midSoloButton, { 45, 591, 91, 60 } },
        { &left.preAmpHQButton, { 47, 654, 89, 60 } },
        { &right.sideSoloButton, { 47, 654, 89, 60 } },
        { &right.gainMatchButton, { 71, 314, 37, 43 } },
        { &bottom.linearPhaseButton, { 144, 12, 59, 69 } },
        { &bottom.truePhaseButton, { 422, 12, 59, 69 } },
        { &gains.gainKnob, { 15, 19, 62, 62 } },
        { &widths.widthKnob, { 15, 19, 62, 62 } },
        { &gains.dryWetSlider, { 81, 18, 42, 128 } },
        { &widths.depthSlider, { 81, 18, 42, 128 } },
        { &gains.spreadKnob, { 131, 19, 69, 62 } },
        { &widths.limiterKnob, { 131, 19, 69, 62 } },
        { &gains.gainOnButton, { 15, 84, 59, 67 } },
        { &widths.times1Button, { 15, 86, 59, 32 } },
        { &widths.times2Button, { 15, 118, 59, 26 } },
        { &gains.mode1Button, { 131, 88, 60, 19 } },
        { &widths.safeButton, { 131, 88, 58, 19 } },
        { &gains.mode2Button, { 131, 107, 60, 20 } },
        { &widths.limitButton, { 131, 107, 58, 20 } },
        { &gains.mode3Button, { 131, 127, 60, 21 } },
        { &widths.continuousButton, { 131, 127, 58, 20 } },
    };

    for (const auto& [component, place] : places)
        EXPECT_EQ (component->getBounds().toString(), place.toString());
}

TEST_F (Window, showsOnlyTheReinstallNoticeWithinTwoTicksWithoutTheConfiguration)
{
    test::EditorFixture broken (test::removeConfiguration);
    const auto window = makeEditorWindow (broken.processor);
    EXPECT_EQ (dynamic_cast<juce::Timer&> (*window).getTimerInterval(), 50);
    EXPECT_TRUE (test::runMessagesUntil ([&] { return window->getNumChildComponents() == 0; }));

    processor.engineConfigured = false;
    processor.statusKnown = true;
    screen.picture();
    tick();
    expectOnlyANotice (reinstallWidth);
}

TEST_F (Window, waitsFourSecondsForTheProcessorsReport)
{
    tick (100);
    EXPECT_TRUE (editor->leftSide.isShowing()) << "a silent engine is no reason for a notice";

    processor.engineConfigured = false;
    openWindow();
    tick (79);
    EXPECT_TRUE (editor->leftSide.isShowing());
    tick();
    expectOnlyANotice (reinstallWidth);
}

TEST_F (Window, keepsTheMonoNoticeUntilItIsOpenedAgain)
{
    for (const int outputs : { 0, 1 })
    {
        screen.picture();
        processor.setPlayConfigDetails (outputs, outputs, 48000, 512);
        tick();
        processor.setPlayConfigDetails (2, 2, 48000, 512);
        tick();
        expectOnlyANotice (monoWidth);
        EXPECT_EQ (editor->getComponentAt (400, 400), nullptr);

        openWindow();
        tick();
        expectPower (true);
    }
}

TEST_F (Window, followsThePowerByMouseByAutomationAndWhenOpenedAfterwards)
{
    for (const auto way : test::allWays)
        for (const bool on : { false, true })
        {
            SCOPED_TRACE (testing::Message() << "way " << int (way) << ", on " << on);
            screen.picture();
            toggle (way, editor->rightSide.powerButton, "Power_On");
            if (way != test::Way::whileClosed)
                tick();
            EXPECT_EQ (get ("Power_On"), on);
            expectPower (on);
        }
}

TEST_F (Window, enablesThePanelsOfTheBandsThatAreInUseAndNotBypassed)
{
    struct Case
    {
        int bands;
        const char *bypass, *expected;
    };

    for (const auto& c : { Case { 1, "Bypass_High", "x---" },
                           { 2, "Bypass_Low", "-x--" },
                           { 2, "Bypass_High", "xx--" },
                           { 3, "Bypass_Mid", "x-x-" },
                           { 4, "Bypass_MidHigh", "xx-x" },
                           { 4, "Bypass_High", "xxx-" } })
    {
        setBandCount (c.bands);
        automate (c.bypass, 1);
        tick();
        EXPECT_EQ (enabledBands(), c.expected) << c.bypass;

        openWindow();
        EXPECT_EQ (enabledBands(), c.expected) << c.bypass << ", opened afterwards";
        set (c.bypass, 0);
    }
}

TEST_F (Window, keepsSoloMuteAndBypassOfBandsThatAreNotInUseButHidesTheirButtons)
{
    const std::array bands { "Low", "Mid", "MidHigh", "High" };
    const std::array kinds { "Bypass_", "Solo_", "Mute_" };
    for (const juce::String kind : kinds)
        for (const auto* band : bands)
            set (kind + band, 1);

    for (int count = 1; count <= 4; ++count)
    {
        setBandCount (count);
        screen.moveTo ({ 492, 250 });
        playAndWatch (2);
        for (int band = 0; band < 4; ++band)
            for (size_t i = 0; i < 3; ++i)
            {
                EXPECT_EQ (get (juce::String (kinds[i]) + bands[size_t (band)]), 1)
                    << kinds[i] << band << count;
                EXPECT_EQ (editor->visualiser.bandButtons[size_t (band)].all()[i]->isVisible(), band < count)
                    << kinds[i] << band << count;
            }
    }
}

TEST_F (Window, aMuteStaysInReachWhenOnlyItsBandIsLeft)
{
    auto& mute = editor->visualiser.bandButtons[0].mute;
    set ("Mute_Low", 1);
    setBandCount (1);
    playAndWatch (2);
    screen.click (mute);
    EXPECT_EQ (get ("Mute_Low"), 0);
}

TEST_F (Window, soloMuteAndBypassAnswerToTheMouseAndShowInAWindowOpenedAfterwards)
{
    const auto midHigh = [&]() -> auto&
    {
        return editor->visualiser.bandButtons[2];
    };
    for (size_t i = 0; const auto* id : { "Bypass_MidHigh", "Solo_MidHigh", "Mute_MidHigh" })
    {
        playAndWatch (2);
        screen.moveTo ({ 492, 250 });
        screen.click (*midHigh().all()[i]);
        EXPECT_EQ (get (id), 1) << id;

        openWindow();
        playAndWatch (2);
        EXPECT_TRUE (midHigh().all()[i]->isShowing() && midHigh().all()[i]->getToggleState()) << id;
        ++i;
    }
    EXPECT_EQ (enabledBands(), "xx--");
}

TEST_F (Window, aBandsButtonsHideWhenTheMouseLeavesTheDisplayFromOneOfThem)
{
    auto& mute = editor->visualiser.bandButtons[2].mute;
    playAndWatch (2);
    screen.moveTo ({ 492, 250 });
    screen.moveTo (screen.centreOf (mute));
    EXPECT_TRUE (mute.isVisible());

    screen.moveTo ({ 40, 40 });
    EXPECT_FALSE (mute.isVisible());
}

TEST_F (Window, aDraggedCrossoverStaysInHandWhileTheMouseStraysBeyondItsNeighbour)
{
    const auto lowestLine = editor->visualiser.getPosition() + juce::Point (108, 361);
    playAndWatch (2);
    screen.moveTo (lowestLine);
    playAndWatch (1);
    screen.press (lowestLine);

    for (const auto& [down, hertz] : { std::pair (-200, 200), { 139, 30 } })
    {
        screen.dragTo (lowestLine.translated (0, down));
        test::runWaitingMessages();
        playAndWatch (1);
        EXPECT_NEAR (get ("LowMid_CrossoverFreq"), hertz, 0.01) << down;
    }
    screen.release (lowestLine);
}

TEST_F (Window, theSpectrumMovesWithTheSound)
{
    start();
    playAndWatch (6);
    const auto before = screen.picture().createCopy();
    playAndWatch (1);
    EXPECT_GT (test::difference (screen.picture(), before, editor->visualiser.getBounds()), 500);
}

TEST_F (Window, clearsAllSolosWhenAClickSolosTheLastBandButNeverByItself)
{
    const auto solos = [this] { return get ("Solo_Low") + get ("Solo_Mid") + get ("Solo_MidHigh"); };
    for (const auto* id : { "Solo_Low", "Solo_Mid", "Solo_MidHigh" })
        automate (id, 1);
    playAndWatch (2);
    EXPECT_EQ (solos(), 3);

    auto& solo = editor->visualiser.bandButtons[2].solo;
    screen.moveTo ({ 492, 250 });
    screen.click (solo);
    EXPECT_EQ (solos(), 2);
    screen.click (solo);
    EXPECT_EQ (solos(), 0);
}

TEST_F (Window, drawsTheCorrelationFromTheCentreOutwards)
{
    const auto background = artwork::picture (artwork::Picture::backgroundOn);
    for (const auto& [correlation, bar] : { std::pair (-1.0f, Area (417, 675, 76, 17)),
                                            { 1.0f, Area (492, 675, 76, 17) },
                                            { 0.5f, Area (492, 675, 39, 17) },
                                            { 0.0f, Area() } })
    {
        processor.outputCorrelationSmoothed = correlation;
        tick();
        const auto& picture = screen.picture();
        const int inside = test::difference (picture, background, bar);
        EXPECT_EQ (inside, bar.getWidth() * bar.getHeight()) << correlation;
        EXPECT_EQ (test::difference (picture, background, editor->correlationMeter.getBounds()), inside);
    }
}

TEST_F (Window, warnsOfEveryBandWhoseCorrelationIsNotPositive)
{
    const float correlations[] { 0.01f, 0.0f, -1.0f, 1.0f }, shades[] { 0, 0.6f, 0.6f, 0 };
    for (size_t band = 0; band < 4; ++band)
        processor.bandProcessors[band].correlation = correlations[band];
    tick();

    for (size_t band = 0; band < 4; ++band)
        EXPECT_EQ (editor->visualiser.bandShade[band].getTargetValue(), shades[band]) << band;
}

TEST_F (Window, handsTheBandDisplayItsLevels)
{
    const std::array<float, 8> levelsDb { -10, -15, -20, -35, -30, -55, -40, -40 };
    for (size_t band = 0; band < 4; ++band)
    {
        processor.bandProcessors[band].sideLevelInDb = levelsDb[2 * band];
        processor.bandProcessors[band].sideLevelOutDb = levelsDb[2 * band + 1];
        processor.bandProcessors[band].correlation = 1;
    }
    tick();

    test::EditorFixture byHand;
    byHand.editor->visualiser.refresh (levelsDb);
    EXPECT_EQ (test::difference (screen.picture(), byHand.screen.picture(), editor->visualiser.getBounds()),
               0);
}

TEST_F (Window, clearsTheTypefaceCacheOnce)
{
    const auto cached = []
    { return juce::Font (juce::Font::getDefaultSerifFontName(), 12, 0).getTypefacePtr(); };

    const auto first = cached();
    tick (35);
    EXPECT_EQ (cached(), first);
    tick();
    const auto second = cached();
    EXPECT_NE (second, first);
    tick (2);
    EXPECT_EQ (cached(), second);
}

TEST_F (Window, explainsItsControls)
{
    const std::pair<juce::TooltipClient*, const char*> tips[] {
        { &editor->leftSide.inputGainKnob, "-12dB to +12dB" },
        { &editor->rightSide.outputGainKnob, "-12dB to +12dB" },
        { &editor->rightSide.gainMatchButton, "Gain-matches" },
        { &editor->leftTouch[0].gainKnob, "-6dB to +6dB" },
        { &editor->leftTouch[1].spreadKnob, "Spread Section" },
        { &editor->rightTouch[2].widthKnob, "Width Knob" },
        { &editor->rightTouch[3].depthSlider, "Depth:" },
        { &editor->rightTouch[3].limiterKnob, "Phase limiter Section" },
        { &editor->bottomBar.linearPhaseButton, "switch to linear Phase" },
        { &editor->bottomBar.truePhaseButton, "phase distortions" },
        { &editor->visualiser.bandButtons[3].mute, "Central Section" },
    };
    for (const auto& [control, words] : tips)
        EXPECT_TRUE (control->getTooltip().contains (words)) << words;
}
} // namespace
