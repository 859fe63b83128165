// The letters of a typeface, with those that it lacks taken from the system's fonts.
#include "plugin/editor/artwork/complete_face.h"

#include <vector>

namespace orvanthelium::artwork
{
namespace
{
constexpr juce::juce_wchar noLetter = 0xffff; // nor will it ever be one

// Foreign letters are numbered above the typeface's own glyphs, whose numbers are their letters' on Linux.
constexpr int firstForeignGlyph = 0x110000;

// Joiners, direction marks and variation selectors, for which many fonts have signs.
constexpr bool isInvisible (juce::juce_wchar letter)
{
    return (letter >= 0x200b && letter <= 0x200f) || (letter >= 0x202a && letter <= 0x202e)
           || (letter >= 0x2060 && letter <= 0x206f) || (letter >= 0xfe00 && letter <= 0xfe0f)
           || letter == 0xfeff || (letter >= 0xe0000 && letter <= 0xe0fff);
}
} // namespace

CompleteFace::CompleteFace (juce::Typeface::Ptr typeface, float zeroWidthEm)
    : own (std::move (typeface)), em (own->getStringWidth ("0") / zeroWidthEm)
{
}

float CompleteFace::getStringWidth (const juce::String& text)
{
    juce::Array<int> glyphs;
    juce::Array<float> offsets;
    getGlyphPositions (text, glyphs, offsets);
    return offsets.getLast();
}

void CompleteFace::getGlyphPositions (const juce::String& text, juce::Array<int>& glyphs,
                                      juce::Array<float>& offsets)
{
    // One sign for each foreign letter: on Windows the framework takes a letter above U+FFFF for two.
    std::vector<juce::juce_wchar> ownText;
    for (auto t = text.getCharPointer(); ! t.isEmpty(); ++t)
        ownText.push_back (findForeign (*t) != nullptr ? noLetter : *t);
    ownText.push_back (0);
    own->getGlyphPositions (juce::CharPointer_UTF32 (ownText.data()), glyphs, offsets);

    float wider = 0; // what the foreign letters so far add to their signs
    auto t = text.getCharPointer();
    for (int i = 0; i < glyphs.size(); ++i, ++t)
    {
        if (const auto* letter = findForeign (*t))
        {
            glyphs.set (i, firstForeignGlyph + int (*t));
            wider = offsets[i] + letter->width - offsets[i + 1];
        }
        offsets.getReference (i + 1) += wider;
    }
}

bool CompleteFace::getOutlineForGlyph (int glyph, juce::Path& outline)
{
    if (glyph < firstForeignGlyph)
        return own->getOutlineForGlyph (glyph, outline);

    if (const auto* letter = findForeign (juce::juce_wchar (glyph - firstForeignGlyph)))
        outline = letter->outline;
    return true;
}

const CompleteFace::Letter* CompleteFace::findForeign (juce::juce_wchar letter)
{
    if (letter < 0xa0) // ASCII and control characters
        return nullptr;

    const auto [entry, isNew] = foreign.try_emplace (letter);
    auto& found = entry->second;
    if (isNew && isInvisible (letter))
        found.emplace();
    else if (isNew && isLacking (letter))
        found = takeFromSystem (letter);
    return found ? &*found : nullptr;
}

// The framework doesn't tell, but draws everything that a typeface lacks alike.
bool CompleteFace::isLacking (juce::juce_wchar letter) const
{
    const auto drawn = [this] (juce::juce_wchar character)
    {
        juce::Array<int> glyphs;
        juce::Array<float> offsets;
        juce::Path outline;
        own->getGlyphPositions (juce::String::charToString (character), glyphs, offsets);
        own->getOutlineForGlyph (glyphs[0], outline);
        return std::pair (offsets[1], outline);
    };
    return drawn (letter) == drawn (noLetter);
}

CompleteFace::Letter CompleteFace::takeFromSystem (juce::juce_wchar letter)
{
    if (systemFonts == nullptr)
        systemFonts = std::make_unique<platform::SystemFonts>();
    if (const auto glyph = systemFonts->find (letter))
        return { outlineOf (*glyph), em * glyph->width };

    Letter box; // glyph 0 on Windows, and any letter that is lacking on Linux
    for (const int glyph : { 0, int (noLetter) })
        if (box.outline.isEmpty())
            own->getOutlineForGlyph (glyph, box.outline);
    box.width = box.outline.getBounds().getX() + box.outline.getBounds().getRight();
    return box;
}

juce::Path CompleteFace::outlineOf (const platform::Glyph& glyph) const
{
    const auto at = [this] (auto point) { return juce::Point (em * point.x, em * point.y); };

    juce::Path outline;
    for (const auto& contour : glyph.contours)
    {
        outline.startNewSubPath (at (contour[0]));
        for (std::size_t i = 1; i < contour.size(); i += 3)
            outline.cubicTo (at (contour[i]), at (contour[i + 1]), at (contour[i + 2]));
        outline.closeSubPath();
    }
    return outline;
}
} // namespace orvanthelium::artwork
