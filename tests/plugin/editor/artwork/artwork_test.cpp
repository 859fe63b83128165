// The embedded pictures and typefaces are what the drawing code takes them for.
#include "plugin/editor/artwork/artwork.h"

#include <gtest/gtest.h>
#include <juce_events/juce_events.h>

// Fontconfig holds its settings by offsets, which the address sanitizer's leak check can't follow.
extern "C" __attribute__ ((visibility ("default"))) const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig";
}

namespace orvanthelium::artwork
{
namespace
{
using enum Picture;

struct Artwork : testing::Test
{
    juce::ScopedJuceInitialiser_GUI juce;
};

// How much light a part of a picture adds to a dark ground, in the accent's channel.
double lightIn (const juce::Image& image, juce::Rectangle<int> area)
{
    auto sum = 0.0;
    for (int y = area.getY(); y < area.getBottom(); ++y)
        for (int x = area.getX(); x < area.getRight(); ++x)
            sum += image.getPixelAt (x, y).getFloatBlue() * image.getPixelAt (x, y).getFloatAlpha();
    return sum;
}

TEST_F (Artwork, everyPictureHasTheSizeThatTheLayoutCountsOn)
{
    struct Case
    {
        std::vector<Picture> pictures;
        int width, height;
    };
    const Case cases[] = { { { backgroundOn, backgroundOff, noticeBackground }, 985, 826 },
                           { { gainGlow }, 117, 117 },
                           { { gainStrip }, 117, 76 * 117 },
                           { { smallGlow, smallBody }, 51, 51 },
                           { { smallStrip }, 51, 101 * 51 },
                           { { faderTrack }, 14, 114 },
                           { { faderStrip }, 14, 102 * 114 },
                           { { litS, litM, litBottom }, 68, 62 },
                           { { gainMatch }, 48, 48 },
                           { { gainOnOff, gainOnOn }, 52, 58 },
                           { { mode1Off, mode1On }, 51, 18 },
                           { { mode2Off, mode2On }, 52, 22 },
                           { { mode3Off, mode3On }, 52, 18 },
                           { { times1Off, times1On }, 51, 28 },
                           { { times2Off, times2On }, 51, 30 },
                           { { safeOff, safeOn, continuousOff, continuousOn }, 50, 17 },
                           { { limitOff, limitOn }, 50, 22 },
                           { { iconX, iconS, iconM, iconPlus }, 21, 21 } };

    for (const auto& c : cases)
        for (const auto which : c.pictures)
            EXPECT_EQ (picture (which).getBounds().toString(), juce::Rectangle (c.width, c.height).toString())
                << int (which);
}

TEST_F (Artwork, aSwitchGivesAtLeastTwiceTheLightWhenItIsOn)
{
    const std::pair<Picture, Picture> switches[] = {
        { gainOnOff, gainOnOn }, { mode1Off, mode1On },   { mode2Off, mode2On },
        { mode3Off, mode3On },   { times1Off, times1On }, { times2Off, times2On },
        { safeOff, safeOn },     { limitOff, limitOn },   { continuousOff, continuousOn }
    };
    for (const auto& [off, on] : switches)
    {
        const auto whole = picture (on).getBounds();
        EXPECT_GT (lightIn (picture (on), whole), 2.0 * lightIn (picture (off), whole)) << int (on);
    }
}

TEST_F (Artwork, theStripsLightUpFromTheFirstFrameToTheLast)
{
    for (const auto& [which, frames] :
         { std::pair { gainStrip, 76 }, { smallStrip, 101 }, { faderStrip, 102 } })
    {
        const auto strip = picture (which);
        const auto frame = strip.getBounds().withHeight (strip.getHeight() / frames);
        for (int index = 10; index < frames; index += 5)
            EXPECT_GT (lightIn (strip, frame.withY (index * frame.getHeight())),
                       lightIn (strip, frame.withY ((index - 10) * frame.getHeight())))
                << int (which) << " " << index;
    }
}

TEST_F (Artwork, theSmallBodyLeavesTheNumberUncovered)
{
    EXPECT_EQ (lightIn (picture (smallBody), { 5, 20, 41, 11 }), 0.0);
}

TEST_F (Artwork, aFontKeepsItsFaceAndHasTheSameSizeOnEverySystem)
{
    struct Case
    {
        Face which;
        const char* style;
        float stemWidth;
    };
    for (const auto& c : { Case { Face::regular, "Regular", 9.7f }, { Face::light, "Light", 7.2f } })
    {
        const auto face = typeface (c.which);
        juce::Font font (face);
        font.setSizeAndStyle (120.0f, c.style, 1.0f, 0.0f); // an em of 100 px
        ASSERT_EQ (font.getTypefacePtr().get(), face.get()) << c.style;
        EXPECT_NEAR (font.getStringWidthFloat ("20.00"), 255.5f, 0.5f) << c.style;

        juce::GlyphArrangement letter;
        letter.addLineOfText (font, "I", 0.0f, 0.0f);
        juce::Path outline;
        letter.createPath (outline);
        EXPECT_NEAR (outline.getBounds().getHeight(), 71.2f, 1.0f) << c.style;
        EXPECT_NEAR (outline.getBounds().getWidth(), c.stemWidth, 0.5f) << c.style;
    }
}

TEST_F (Artwork, lettersThatATypefaceLacksComeFromTheSystemsFonts)
{
#if JUCE_WINDOWS // where the search begins with Segoe UI, which Wine lacks
    juce::WindowsRegistry::setValue (R"(HKEY_CURRENT_USER\Software\Wine\Fonts\Replacements\Segoe UI)",
                                     "DejaVu Sans");
#endif
    const juce::Font font (typeface (Face::regular));
    const auto outlineOf = [&] (const char* text)
    {
        juce::GlyphArrangement glyphs;
        glyphs.addLineOfText (font, juce::String::fromUTF8 (text), 0, 0);
        juce::Path outline;
        glyphs.createPath (outline);
        return outline;
    };

    for (const auto& [one, other] : { std::pair ("א", "ב"), { "𝔸I", "𝔸L" } })
        EXPECT_FALSE (outlineOf (one) == outlineOf (other)) << one;
    for (const auto* privateLetter : { "\uE123", "\U000F0123" })
        EXPECT_FALSE (outlineOf (privateLetter).isEmpty()) << "no box for a letter that no font has";
}
} // namespace
} // namespace orvanthelium::artwork
