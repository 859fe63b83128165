// The letters of a typeface, with those that it lacks taken from the system's fonts.
#pragma once

#include "platform/system_fonts.h"

#include <juce_graphics/juce_graphics.h>

#include <memory>
#include <optional>
#include <unordered_map>

namespace orvanthelium::artwork
{
class CompleteFace
{
public:
    // The width of a 0 in ems tells how large the typeface is.
    CompleteFace (juce::Typeface::Ptr, float zeroWidthEm);

    // As those of juce::Typeface.
    float getStringWidth (const juce::String& text);
    void getGlyphPositions (const juce::String& text, juce::Array<int>& glyphs, juce::Array<float>& offsets);
    bool getOutlineForGlyph (int glyph, juce::Path& outline);

private:
    struct Letter
    {
        juce::Path outline;
        float width = 0;
    };

    const Letter* findForeign (juce::juce_wchar); // null for the typeface's own
    bool isLacking (juce::juce_wchar) const;
    Letter takeFromSystem (juce::juce_wchar);
    juce::Path outlineOf (const platform::Glyph&) const;

    const juce::Typeface::Ptr own;
    const float em;
    std::unique_ptr<platform::SystemFonts> systemFonts; // since the first foreign letter
    std::unordered_map<juce::juce_wchar, std::optional<Letter>> foreign;
};
} // namespace orvanthelium::artwork
