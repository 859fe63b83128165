// The screen's four fonts: how large their characters are, and where each lies in the skin's strip of glyphs.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace vorlan
{
enum class Font : std::uint8_t
{
    normal,
    inverse, // headers, buttons, and whatever is selected
    large,
    blank
};

// The character codes that are symbols.
namespace symbol
{
inline constexpr char scrollBar = 7, scrollUp = 8, scrollDown = 9;
inline constexpr char fullBar = 20; // the next five are filled to 5/6 down to 1/6
} // namespace symbol

// The character of each glyph. Every code that is not here shows as glyph 0.
inline constexpr std::string_view kGlyphCharacters =
    " ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz1234567890"
    "*+-:.<>;|^/\xA7()\"_'!#,`&?@%"
    "\x19\x18\x17\x16\x15\x14"
    "\x06\x07\x08\x09\x0A\x0B\x0C\x0D\x0E\x0F\x10\x11\x12\x13";

struct ScreenFont
{
    // A font has the first so many of the glyphs.
    constexpr ScreenFont (int size, int glyphs) : cellSize (size), glyphCount (glyphs)
    {
        for (std::size_t glyph = 0; glyph < std::size_t (glyphCount); ++glyph)
            glyphOf[std::uint8_t (kGlyphCharacters[glyph])] = std::uint8_t (glyph);
    }

    int cellSize; // a character is that many cells wide and high
    int glyphCount;
    std::array<std::uint8_t, 256> glyphOf {};
};

inline constexpr std::array<ScreenFont, 4> kScreenFonts { { { 1, 108 }, { 1, 94 }, { 2, 108 }, { 1, 1 } } };

constexpr const ScreenFont& screenFont (Font font)
{
    return kScreenFonts[std::size_t (font)];
}
} // namespace vorlan
