// Finds the embedded bytes of each picture and typeface.
#include "plugin/editor/artwork/artwork.h"

#include "plugin/editor/artwork/complete_face.h"

#include <embedded_artwork.h>

#include <span>

namespace orvanthelium::artwork
{
namespace
{
// In the order of the enumeration. The build names a resource after its file.
constexpr const char* kPictureResources[] = {
    "background_on_png",  "background_off_png", "notice_background_png",
    "gain_glow_png",      "gain_strip_png",     "small_glow_png",
    "small_body_png",     "small_strip_png",    "fader_track_png",
    "fader_strip_png",    "lit_s_png",          "lit_m_png",
    "lit_bottom_png",     "gain_match_png",     "gain_on_off_png",
    "gain_on_on_png",     "mode1_off_png",      "mode1_on_png",
    "mode2_off_png",      "mode2_on_png",       "mode3_off_png",
    "mode3_on_png",       "times1_off_png",     "times1_on_png",
    "times2_off_png",     "times2_on_png",      "safe_off_png",
    "safe_on_png",        "limit_off_png",      "limit_on_png",
    "continuous_off_png", "continuous_on_png",  "icon_x_png",
    "icon_s_png",         "icon_m_png",         "icon_plus_png"
};
static_assert (std::size (kPictureResources) == std::size_t (Picture::iconPlus) + 1);

std::span<const char> bytesOf (const char* resource)
{
    int size = 0;
    const auto* data = embedded_artwork::getNamedResource (resource, size);
    return { data, std::size_t (size) };
}

// One face, alike on every system. Left to the framework, a face from memory has no style name on Windows,
// and is a fifth larger on Linux, where a font's height is taken from other figures in the file.
class EmbeddedTypeface : public juce::Typeface
{
public:
    EmbeddedTypeface (std::span<const char> file, const char* styleName, float thickeningEm)
        : Typeface ("Lato", styleName),
          source (createSystemTypefaceFor (file.data(), file.size()), kZeroWidthEm),
          thickening (thickeningEm / kHeightEm)
    {
        if (const auto zeroWidth = source.getStringWidth ("0"); zeroWidth > 0.0f)
            scale = kZeroWidthEm / kHeightEm / zeroWidth;
    }

    float getAscent() const override { return kAscentEm / kHeightEm; }
    float getDescent() const override { return 1.0f - getAscent(); }
    float getHeightToPointsFactor() const override { return 1.0f / kHeightEm; }
    float getStringWidth (const juce::String& text) override { return scale * source.getStringWidth (text); }

    void getGlyphPositions (const juce::String& text, juce::Array<int>& glyphs,
                            juce::Array<float>& offsets) override
    {
        source.getGlyphPositions (text, glyphs, offsets);
        for (auto& offset : offsets)
            offset *= scale;
    }

    bool getOutlineForGlyph (int glyph, juce::Path& outline) override
    {
        const auto found = source.getOutlineForGlyph (glyph, outline);
        outline.applyTransform (juce::AffineTransform::scale (scale));
        if (thickening > 0.0f)
            outline.addPath (juce::Path (outline), juce::AffineTransform::translation (thickening, 0.0f));
        return found;
    }

private:
    static constexpr float kHeightEm = 1.2f, kAscentEm = 0.987f, kZeroWidthEm = 0.58f; // Lato's own figures

    CompleteFace source;
    const float thickening;
    float scale = 1.0f;
};
} // namespace

juce::Image picture (Picture which)
{
    const auto bytes = bytesOf (kPictureResources[std::size_t (which)]);
    return juce::ImageCache::getFromMemory (bytes.data(), int (bytes.size()));
}

juce::Typeface::Ptr typeface (Face which)
{
    // At the size of a knob's number the light face's strokes are thinner than a pixel, and would look grey.
    auto face = which == Face::regular
                    ? std::make_unique<EmbeddedTypeface> (bytesOf ("LatoRegular_ttf"), "Regular", 0.0f)
                    : std::make_unique<EmbeddedTypeface> (bytesOf ("LatoLight_ttf"), "Light", 0.02f);
    return face.release();
}
} // namespace orvanthelium::artwork
