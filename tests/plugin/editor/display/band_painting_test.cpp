// What the band display shows.
#include "tests/plugin/editor/display/display_fixture.h"

namespace orvanthelium
{
namespace
{
// Paints the band display into an image and checks single pixels of it: lines, outlines, limiter
// shading, spectra and warnings. Most tests set parameters or write straight into the display's
// analysers and shades, then paint and probe a few chosen columns and rows. One sends audio
// through the processor's side feed instead and measures the resulting path. The picture is
// mirrored about x 108.5, and the rows 440, 320, 150 and 45 each lie in a different band when
// there are four. A paint can advance the warning's fade, so the number of paints matters there.
bool isReddish (juce::Colour colour)
{
    return colour.getAlpha() > 60 && colour.getRed() > colour.getGreen() + 30;
}

// The right and bottom edges of the area are not part of it, as usual for a juce::Rectangle.
bool differs (const juce::Image& a, const juce::Image& b, juce::Rectangle<int> area)
{
    for (int y = area.getY(); y < area.getBottom(); ++y)
        for (int x = area.getX(); x < area.getRight(); ++x)
            if (a.getPixelAt (x, y) != b.getPixelAt (x, y))
                return true;
    return false;
}

struct BandPainting : BandDisplay
{
    // The middle of each magenta line, to half a pixel.
    std::vector<float> crossoverLines()
    {
        const auto image = paint();
        std::vector<float> lines;
        for (int y = 0; y < image.getHeight(); ++y)
        {
            // The run covers the rows from top up to but not including y. Rows 240 to 242 give
            // (240 + 243) / 2 = 241.5, and rows 360 and 361 give 361. A run at the bottom edge
            // ends too, because getPixelAt() returns a transparent colour outside the image.
            const auto top = y;
            while (isReddish (image.getPixelAt (45, y)) && image.getPixelAt (45, y).getRed() > 120)
                ++y;
            if (y > top)
                lines.push_back (float (top + y) / 2.0f);
        }
        return lines;
    }

    // A spectrum of one level: straight edges at this distance from the centre.
    static void flatten (SpectrumAnalyser& analyser, float extent)
    {
        // Each path starts and ends on the centre line, just past the bottom and the top of the
        // image, so that the slanted ends stay out of the rows that the tests probe.
        for (const auto& [path, x] :
             { std::pair { &analyser.rightPath, 108.5f + extent }, { &analyser.leftPath, 108.5f - extent } })
        {
            path->clear();
            path->startNewSubPath (108.5f, 541.0f);
            for (auto y = 540.0f; y > -20.0f; y -= 10.0f)
                path->lineTo (x, y);
            path->lineTo (108.5f, -20.0f);
        }
    }

    void play (float amplitude)
    {
        // Channel 1 repeats amplitude, 0, -amplitude, 0, which is a sine at a quarter of the
        // sample rate. 4096 samples hold exactly 1024 of its cycles, and one more sample is pushed
        // than the size given to prepare().
        auto tone = test::constant (4097, 0, 0);
        for (int i = 0; i < tone.getNumSamples(); i += 2)
            tone.setSample (1, i, i % 4 == 0 ? amplitude : -amplitude);
        processor.sideFeed.prepare (4096);
        processor.sideFeed.pushBuffer (tone);
        tick();
    }
};

TEST_F (BandPainting, linesLieAtTheCrossoversThatTheBandCountUses)
{
    // The lines come from the top down, so the highest crossover is first.
    EXPECT_EQ (crossoverLines(), (std::vector { 241.5f, 361.0f }));
    setBandCount (4);
    EXPECT_EQ (crossoverLines(), (std::vector { 70.5f, 241.5f, 361.0f }));
    set ("LowMid_CrossoverFreq", 100.0f);
    setBandCount (2);
    // Half the frequency is 51.5 pixels further down: 361 + 51.5 = 412.5.
    EXPECT_EQ (crossoverLines(), (std::vector { 412.5f }));
    setBandCount (1);
    EXPECT_TRUE (crossoverLines().empty());
}

TEST_F (BandPainting, aLineLiesWhereItsCrossoverIsHeardWhenItsNeighbourPushesIt)
{
    set ("MidHigh_CrossoverFreq", 150.0f);
    // 150 Hz is below the lower crossover's 200 Hz. The upper line goes to its own place at 382.5
    // and pushes the lower one down to 415.
    EXPECT_EQ (crossoverLines(), (std::vector { 382.5f, 415.0f }));
    set ("MidHigh_CrossoverFreq", 1000.0f);
    // The lower line returns to 361, so the push affected the drawing and not the stored 200 Hz.
    EXPECT_EQ (crossoverLines(), (std::vector { 241.5f, 361.0f }));
}

TEST_F (BandPainting, theMarkerShowsWhereAClickWouldAddABand)
{
    struct Case
    {
        int bands, y;
        bool shown;
    };
    for (const auto& c : { Case { 3, 100, true },
                           { 3, 215, false },
                           { 3, 45, false },
                           { 2, 300, true },
                           { 1, 490, true },
                           { 4, 150, false } })
    {
        showBands (c.bands);
        hover (0, 0);
        const auto without = paint();
        hover (108, c.y);
        // Compares the ten rows just above the mouse: for y 100 these are 89 to 98. The buttons
        // that hovering also brings up stand on the band's lower edge, clear of this area.
        EXPECT_EQ (differs (paint(), without, { 98, c.y - 11, 21, 10 }), c.shown)
            << c.bands << " bands, at " << c.y;
    }
}

TEST_F (BandPainting, aBandsOutlineLiesAtItsWidthAndTheLimitersShareIsShaded)
{
    showBands (4);
    // Paints anew for each pixel, so a change of a parameter or of the levels shows in the next
    // call.
    const auto drawnAt = [this] (int x, int y) { return paint().getPixelAt (x, y).getAlpha() > 0; };

    const std::pair<const char*, int> bands[] = {
        { "WidthLow", 440 }, { "WidthdMid", 320 }, { "WidthMidHigh", 150 }, { "WidthHigh", 45 }
    };
    for (int band = 0; band < 4; ++band)
    {
        const auto [width, y] = bands[band];
        SCOPED_TRACE (width);
        set (width, 150.0f);
        // The levels come in pairs, one per band, and a reduction is a fall from the first to the
        // second. From -20 to -10 is a rise, so nothing may be shaded at 160.
        tick ({ -20, -10, -20, -10, -20, -10, -20, -10 }); // a rise is no reduction
        EXPECT_TRUE (drawnAt (165, y));
        EXPECT_FALSE (drawnAt (168, y));
        EXPECT_FALSE (drawnAt (160, y));

        std::array<float, 8> levelsDb {};
        // For band 2 this is index 5: its pair becomes 0 and -25, while the other bands stay at 0
        // and 0.
        levelsDb[2 * band + 1] = -25.0f;
        tick (levelsDb); // half way to the centre
        // The shade reaches from the outline near 166 half way to the centre at 108.5, which is
        // about 137. So 138 is inside and 134 is not.
        EXPECT_TRUE (drawnAt (160, y));
        EXPECT_TRUE (drawnAt (138, y));
        EXPECT_FALSE (drawnAt (134, y));

        // 56 mirrors 160 about the centre. The left half shows the shade only while Side_View is
        // on.
        EXPECT_FALSE (drawnAt (56, y));
        set ("Side_View", 1.0f);
        EXPECT_TRUE (drawnAt (56, y));
        set ("Side_View", 0.0f);

        display->active = false;
        EXPECT_FALSE (drawnAt (165, y));
        display->active = true;
    }
}

TEST_F (BandPainting, theViewsChooseWhichSpectrumShowsOnWhichSide)
{
    // The mid now spans x 48.5 to 168.5 and the side 88.5 to 128.5. Columns 55 and 162 can
    // therefore meet only the mid, and 95 and 122 can meet both.
    flatten (display->midAnalyser, 60.0f);
    flatten (display->sideAnalyser, 20.0f);

    // The mid's fill has the alpha 102 and the side's 76; both together have 148.
    struct Case
    {
        bool ms, side;
        std::array<int, 4> alphas;
    };
    // MS_View alone puts the mid on the left and the side on the right, and with Side_View too
    // both spectra fill both halves. Where they overlap, the alpha is 102 + 76 * (1 - 102 / 255),
    // about 148.
    for (const auto& c : { Case { false, false, { 0, 0, 0, 0 } },
                           { true, false, { 102, 102, 76, 0 } },
                           { false, true, { 0, 76, 76, 0 } },
                           { true, true, { 102, 148, 148, 102 } } })
    {
        set ("MS_View", c.ms);
        set ("Side_View", c.side);
        const auto image = paint();
        const int columns[] = { 55, 95, 122, 162 };
        for (int i = 0; i < 4; ++i)
            EXPECT_NEAR (image.getPixelAt (columns[i], 440).getAlpha(), c.alphas[i], 2)
                << c.ms << c.side << " at " << columns[i];
        EXPECT_EQ (image.getPixelAt (122, 536).getAlpha(), 0) << "below the grid";
    }
}

TEST_F (BandPainting, theWarningReddensTheSideCurveOverItsOwnBandOnly)
{
    flatten (display->sideAnalyser, 60.0f);
    const int rows[] = { 440, 320, 150, 45 };

    for (int count = 1; count <= 4; ++count)
    {
        setBandCount (count);
        for (int warned = 0; warned < 4; ++warned)
        {
            // Sets the shade without a ramp, so that painting does not change it.
            for (int band = 0; band < 4; ++band)
                display->bandShade[band].setCurrentAndTargetValue (band == warned ? 0.6f : 0.0f);

            const auto image = paint();
            // The top band in use takes in the rows above it: with 2 bands, the rows 1 to 3 belong
            // to band 1. A warning in band 2 or 3 then reddens nothing.
            for (int row = 0; row < 4; ++row)
                EXPECT_EQ (isReddish (image.getPixelAt (168, rows[row])), std::min (row, count - 1) == warned)
                    << count << " bands, warning in " << warned << ", row " << row;
        }
    }
}

TEST_F (BandPainting, eachPaintOfASpectrumTakesTwoOfTheWarningsNineSteps)
{
    for (auto& shade : display->bandShade)
        shade.setTargetValue (0.9f);

    paint();
    // With no view on, the second paint draws no spectrum and must not advance the fade.
    set ("MS_View", 0.0f);
    paint();

    // Nine steps to 0.9 are 0.1 each, so one paint reaches 0.2. The fourth band is not in use and
    // stays at 0.
    for (int band = 0; band < 4; ++band)
        EXPECT_NEAR (display->bandShade[band].getCurrentValue(), band < 3 ? 0.2f : 0.0f, 1e-6f) << band;
}

TEST_F (BandPainting, theAnalysersRunOnlyForAViewAndKeepTheirFloorWhenThereIsNoRoom)
{
    processor.setRateAndBufferSizeDetails (48000.0, 4096);
    set ("MS_View", 0.0f);
    play (0.01f);
    EXPECT_TRUE (display->sideAnalyser.rightPath.isEmpty());

    set ("Side_View", 1.0f);
    // 519 is the full height of 541 less 22, so the heights 22 and 5 would leave nothing or less
    // to divide by. The expected edge is the same for each height: an amplitude of 0.01 is -40 dB,
    // which gives about 135.26.
    const auto floorDb = -60.0f - 360.0f / 519.0f;
    for (const auto height : { 541, 22, 5 })
    {
        display->setSize (217, height);
        play (0.01f);
        paint();
        EXPECT_NEAR (display->sideAnalyser.rightPath.getBounds().getRight(),
                     108.5f + 78.5f * (1.0f + 40.0f / floorDb), 0.01f)
            << height;
    }
    // MS_View has been off throughout, and Side_View alone does not need the mid.
    EXPECT_TRUE (display->midAnalyser.rightPath.isEmpty());
}

TEST_F (BandDisplay, looksTheSameAfterAHostHasShrunkItForAMoment)
{
    const auto expected = paint();

    display = std::make_unique<OrvanVisualizer> (processor);
    // Settling at this size lets the display lay itself out with almost no room. Anything it kept
    // from that would show in the comparison below.
    display->setSize (1, 1);
    settle();
    display->setSize (expected.getWidth(), expected.getHeight());
    settle();

    const auto shown = paint();
    // ASSERT ends the test at the first pixel that differs, instead of reporting thousands.
    for (int y = 0; y < shown.getHeight(); ++y)
        for (int x = 0; x < shown.getWidth(); ++x)
            ASSERT_EQ (shown.getPixelAt (x, y), expected.getPixelAt (x, y)) << x << ", " << y;
}
} // namespace
} // namespace orvanthelium
