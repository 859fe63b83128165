// Editing the bands by mouse, and the display's buttons.
#include "tests/plugin/editor/display/display_fixture.h"

namespace orvanthelium
{
namespace
{
// Plays the mouse on the band display and checks what reaches the parameters, the buttons and the
// cursor. The tests press, drag or hover at pixel positions, then read the processor's parameters
// or the visibility of the buttons. Height stands for frequency: 200 Hz lies at y 361, 1000 Hz at
// 241.5 and 10000 Hz at 70.5. A display of n bands uses the first n - 1 crossovers, and the rest
// keep their values unseen. Parameters carry over from one case of a table to the next, so each
// loop sets up what it relies on.
const char* const kCrossovers[] = { "LowMid_CrossoverFreq", "MidHigh_CrossoverFreq", "High_CrossoverFreq" };

struct BandEditing : BandDisplay
{
    void restoreDefaults (int bands)
    {
        // The loop takes the type of the list from its first element, so just that one has to name
        // std::pair.
        for (const auto& [crossover, hertz] : { std::pair { 0, 200.0f }, { 1, 1000.0f }, { 2, 10000.0f } })
            set (kCrossovers[crossover], hertz);
        showBands (bands);
    }

    // Reads the crossovers that are not in use as well, so that a test notices when one of them
    // changes.
    std::array<float, 3> crossovers() const
    {
        return { get (kCrossovers[0]), get (kCrossovers[1]), get (kCrossovers[2]) };
    }

    // Goes from press to release in one jump. A toY that the display refuses therefore leaves the
    // line where it started, while a slow drag would have taken it up to the limit.
    void drag (int fromY, int toY, int buttons = kLeft)
    {
        click (108, fromY, buttons);
        display->mouseDrag (eventAt (108, toY, buttons));
        display->mouseUp (eventAt (108, toY, buttons));
        settle();
    }

    // For example "1X 2S": band and name.
    juce::String visibleButtons() const
    {
        juce::StringArray names;
        for (int band = 0; band < 4; ++band)
            for (const auto* button : display->bandButtons[band].all())
                if (button->isVisible())
                    names.add (juce::String (band + 1) + button->getName());
        return names.joinIntoString (" ");
    }
};

TEST_F (BandEditing, aClickReachesTheParametersAtOnce)
{
    // y 215 is 26.5 pixels above the line at 241.5, which is too near for another band.
    click (108, 215, kLeft);
    EXPECT_EQ (bandCount(), 3);

    // No release and no tick follow this press, so the new band has to reach the parameters within
    // mouseDown().
    hover (108, 100);
    display->mouseDown (eventAt (108, 100, kLeft));
    EXPECT_FLOAT_EQ (get ("High_CrossoverFreq"), 6681.0f);
    EXPECT_EQ (processor.parameters.getParameter ("Bands")->getCurrentValueAsText(), "4.0");
}

// A new line needs about 30 pixels of room: above the line at 241.5, a click at 211 (30.5 away) is
// taken and one at 212 (29.5 away) is not. It must also lie between y 50 and y 500, both included.
TEST_F (BandEditing, aLeftClickAddsABandOnlyAboveTheHighestLineAndWithRoomForIt)
{
    struct Case
    {
        int bands, x, y;
        float newHertz;
    }; // 0: nothing happens
    for (const auto& c : { Case { 1, 108, 275, 625 },
                           { 1, 108, 50, 13145 },
                           { 1, 108, 49, 0 },
                           { 1, 108, 500, 30 },
                           { 1, 108, 501, 0 },
                           { 1, 32, 275, 0 },
                           { 2, 108, 330, 297 },
                           { 2, 108, 332, 0 },
                           { 2, 108, 450, 0 },
                           { 3, 108, 211, 1487 },
                           { 3, 108, 212, 0 },
                           { 3, 108, 240, 0 },
                           { 4, 108, 150, 0 } })
    {
        SCOPED_TRACE (testing::Message() << c.bands << " bands, at " << c.x << ", " << c.y);
        restoreDefaults (c.bands);
        auto expected = crossovers();
        // The new band starts at the first crossover that was not in use: going from 1 band to 2
        // sets index 0. Cases with 4 bands expect nothing, which keeps the index 3 out of the
        // array.
        if (c.newHertz > 0)
            expected[c.bands - 1] = c.newHertz;

        click (c.x, c.y, kLeft);
        EXPECT_EQ (bandCount(), c.bands + (c.newHertz > 0 ? 1 : 0));
        for (int crossover = 0; crossover < 3; ++crossover)
            EXPECT_NEAR (crossovers()[crossover], expected[crossover], 0.01f);
    }
}

// The place of the click does not choose the band: with 4 bands, y 500 lies in the lowest one and
// the top one goes. A click on a line, as at 360, removes nothing.
TEST_F (BandEditing, aRightClickRemovesTheTopBandAndKeepsItsCrossover)
{
    struct Case
    {
        int bands, x, y, expected;
    };
    for (const auto& c : { Case { 4, 108, 500, 3 },
                           { 2, 40, 30, 1 },
                           { 1, 108, 300, 1 },
                           { 3, 108, 360, 3 },
                           { 3, 31, 300, 3 } })
    {
        showBands (c.bands);
        const auto before = crossovers();
        click (c.x, c.y, kRight);
        EXPECT_EQ (bandCount(), c.expected) << c.bands << " bands, at " << c.x << ", " << c.y;
        // Compared exactly, since removing a band must not write to a crossover at all.
        EXPECT_EQ (crossovers(), before);
    }
}

// A line can be grabbed from further above than below: the one at 241.5 answers at 231 and 246,
// but not at 230 or 247. A target beyond the limits is ignored, not clamped. Crossovers that are
// not in use set no limit, so with 2 bands the first line may pass 1000 Hz.
TEST_F (BandEditing, aDraggedLineFollowsTheMouseButKeepsClearOfItsNeighbours)
{
    struct Case
    {
        int bands, fromY, toY;
        std::array<float, 3> hertz;
    };
    const std::array<float, 3> unmoved { 200, 1000, 10000 };
    for (const auto& c : { Case { 3, 361, 500, { 30, 1000, 10000 } },
                           { 3, 361, 501, unmoved },
                           { 3, 365, 272, { 651, 1000, 10000 } },
                           { 3, 361, 271, unmoved },
                           { 2, 361, 100, { 6681, 1000, 10000 } },
                           { 3, 231, 50, { 200, 13145, 10000 } },
                           { 3, 246, 330, { 200, 297, 10000 } },
                           { 3, 247, 330, unmoved },
                           { 3, 230, 300, unmoved },
                           { 3, 241, 332, unmoved },
                           { 4, 241, 100, unmoved },
                           { 4, 70, 100, { 200, 1000, 6681 } },
                           { 4, 70, 49, unmoved } })
    {
        SCOPED_TRACE (testing::Message() << c.bands << " bands, from " << c.fromY << " to " << c.toY);
        restoreDefaults (c.bands);
        drag (c.fromY, c.toY);
        // A press that misses the line, as at 230, must not add a band instead.
        EXPECT_EQ (bandCount(), c.bands);
        for (int crossover = 0; crossover < 3; ++crossover)
            EXPECT_NEAR (crossovers()[crossover], c.hertz[crossover], 0.01f);
    }
}

// The parameter holds 3000 Hz, but the neighbour at 1000 Hz holds the line down at 648 Hz. The
// press at 273 finds it only if the display looks for the drawn position and not for the stored
// value.
TEST_F (BandEditing, aLineThatItsNeighbourPushesIsDraggedFromWhereItIsDrawn)
{
    set (kCrossovers[0], 3000.0f);
    settle();
    drag (273, 330); // 648 Hz, as close to 1000 Hz as it may come
    EXPECT_NEAR (get (kCrossovers[0]), 297.0f, 0.01f);
    EXPECT_EQ (get (kCrossovers[1]), 1000.0f);
}

TEST_F (BandEditing, aSlowDragDoesNotPushTheNeighboursAlong)
{
    click (108, 241, kLeft);
    // Painting after each move gives the display the chance to lay out the lines anew, as it would
    // during a real drag.
    for (int y = 242; y < 400; ++y)
    {
        display->mouseDrag (eventAt (108, y, kLeft));
        paint();
    }
    // The line stops near y 330, about 30 pixels above its neighbour at 361. One pixel is about 4
    // Hz here, so the tolerance of 5 allows for stopping one pixel later.
    EXPECT_NEAR (get (kCrossovers[1]), 297.0f, 5.0f);
    EXPECT_EQ (get (kCrossovers[0]), 200.0f);
}

TEST_F (BandEditing, aDragFollowsPartsOfAPixelWhenTheHostHasEnlargedTheWindow)
{
    click (108, 241, kLeft);
    // The first reading comes from a drag as well, so that the two differ by the 0.4 pixels alone.
    display->mouseDrag (eventAt (108, 240, kLeft));
    const auto before = get (kCrossovers[1]);
    display->mouseDrag (eventAt (108, 240.4f, kLeft));
    // One pixel is about 13.5 Hz near 1000 Hz, so 0.4 of it lowers the frequency by about 5 Hz.
    // Whole pixels would give no change.
    EXPECT_NEAR (get (kCrossovers[1]), before - 5, 1);
}

TEST_F (BandEditing, aDragWithTheRightButtonDoesNotMoveTheLineThatWasDraggedLast)
{
    // Makes the line at 361 the one that was dragged last. The right button then goes down on the
    // other line, and neither may move.
    drag (361, 400);
    const auto before = crossovers();
    drag (241, 300, kRight);
    EXPECT_EQ (crossovers(), before);
}

TEST_F (BandEditing, eachButtonBelongsToItsBandsParameter)
{
    const char* const suffixes[] = { "Low", "Mid", "MidHigh", "High" };
    const char* const prefixes[] = { "Bypass_", "Solo_", "Mute_" };
    for (int band = 0; band < 4; ++band)
    {
        for (int kind = 0; kind < 3; ++kind)
        {
            const auto id = juce::String (prefixes[kind]) + suffixes[band];
            for (const float expected : { 1.0f, 0.0f })
            {
                // Runs the button's callback without a mouse. The first call has to switch the
                // parameter on and the second one off again, which leaves it off for the next
                // button.
                display->bandButtons[band].all()[kind]->onClick();
                EXPECT_EQ (get (id), expected) << id;
            }
        }
    }
}

TEST_F (BandEditing, buttonsShowForTheBandUnderTheMouseAndWhileTheyAreOn)
{
    // Stays on throughout the table, so "1M" is expected in each case, wherever the mouse is.
    set ("Mute_Low", 1.0f);

    struct Case
    {
        int bands, x, y;
        const char* visible;
        bool resizeCursor = false;
    };
    // Near a line that is in use, the resize cursor replaces the band's buttons. y 70 shows this:
    // with 3 bands it is an ordinary place in the third band, with 4 it is on a line.
    for (const auto& c : { Case { 3, 108, 450, "1X 1S 1M" },
                           { 3, 108, 300, "1M 2X 2S 2M" },
                           { 3, 30, 17, "1M 3X 3S 3M" },
                           { 3, 29, 300, "1M" },
                           { 3, 108, 358, "1M", true },
                           { 3, 108, 70, "1M 3X 3S 3M" },
                           { 4, 108, 70, "1M", true },
                           { 4, 108, 40, "1M 4X 4S 4M" },
                           { 2, 108, 100, "1M 2X 2S 2M" },
                           { 1, 108, 100, "1X 1M" }, // or there would be no way out of the silence
                           { 1, 10, 100, "1M" } })
    {
        SCOPED_TRACE (testing::Message() << c.bands << " bands, at " << c.x << ", " << c.y);
        showBands (c.bands);
        hover (c.x, c.y);
        EXPECT_EQ (visibleButtons(), c.visible);
        EXPECT_EQ (display->getMouseCursor() == juce::MouseCursor::UpDownResizeCursor, c.resizeCursor);
    }
}

TEST_F (BandEditing, aButtonThatIsSwitchedElsewhereShowsAndHidesWithoutTheMouse)
{
    set ("Solo_Mid", 1.0f);
    tick();
    EXPECT_EQ (visibleButtons(), "2S");

    // A display that opens while a solo is already on has to show it without seeing the parameter
    // change.
    display = std::make_unique<OrvanVisualizer> (processor);
    tick();
    EXPECT_EQ (visibleButtons(), "2S");

    set ("Solo_Mid", 0.0f);
    set ("Solo_High", 1.0f); // a band that is not in use
    tick();
    EXPECT_EQ (visibleButtons(), "");
}

TEST_F (BandEditing, hoveringEndsWhenTheMouseLeavesButNotWhenItGoesOntoAButton)
{
    hover (108, 450);
    // JUCE also reports an exit when the mouse moves onto a child component. y 520 is within the
    // lowest row of buttons, which spans about 507 to 532, so the band must stay hovered.
    display->mouseExit (eventAt (108, 520));
    EXPECT_EQ (visibleButtons(), "1X 1S 1M");

    display->mouseExit (eventAt (108, 560));
    EXPECT_EQ (visibleButtons(), "");
}

TEST_F (BandEditing, eachRowOfButtonsStandsOnItsBandsLowerEdge)
{
    // An octave is 51.5 pixels, so this moves the line from 241.5 to 190.
    set ("MidHigh_CrossoverFreq", 2000.0f);
    paint();

    // The top row is placed at 70 although the display has 3 bands and does not show it. The
    // lowest band has no crossover below it and stands at 532.
    const int edges[] = { 532, 361, 190, 70 };
    for (int band = 0; band < 4; ++band)
    {
        auto& buttons = display->bandButtons[band];
        EXPECT_NEAR (buttons.solo.getBottom(), edges[band], 1) << band;
        EXPECT_EQ (buttons.solo.getHeight(), 25) << band;
        EXPECT_NEAR (buttons.solo.getBounds().getCentreX(), 108, 1) << band;
        EXPECT_GE (buttons.solo.getWidth(), 21) << band;
        EXPECT_LE (buttons.bypass.getRight(), buttons.solo.getX()) << band;
        EXPECT_LE (buttons.solo.getRight(), buttons.mute.getX()) << band;
    }
}

TEST_F (BandEditing, theButtonsOfABandThatGoesHideWithTheNextFrame)
{
    hover (108, 100);
    EXPECT_EQ (visibleButtons(), "3X 3S 3M");
    setBandCount (2);
    tick();
    // Looks for the third band's buttons alone, because the mouse is now over the second band,
    // whose buttons may show.
    EXPECT_EQ (visibleButtons().indexOf ("3"), -1);
}
} // namespace
} // namespace orvanthelium
