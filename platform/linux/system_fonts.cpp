// Fontconfig chooses the font, and FreeType reads the letter.
#include "platform/system_fonts.h"

#include <dlfcn.h>
#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include <map>
#include <span>
#include <utility>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace platform
{
namespace
{
// Loaded when it is needed, since a server that only renders may lack Fontconfig. It stays loaded, because it
// never frees the list of fonts that it keeps for the whole process.
struct Fontconfig
{
    void* const library = dlopen ("libfontconfig.so.1", RTLD_LAZY);

#define FUNCTION(name)                                                                                       \
    decltype (&::name) const name = reinterpret_cast<decltype (&::name)> (dlsym (library, #name))
    FUNCTION (FcCharSetHasChar);
    FUNCTION (FcConfigSubstitute);
    FUNCTION (FcDefaultSubstitute);
    FUNCTION (FcFontSetDestroy);
    FUNCTION (FcFontSort);
    FUNCTION (FcNameParse);
    FUNCTION (FcPatternDestroy);
    FUNCTION (FcPatternGetCharSet);
    FUNCTION (FcPatternGetInteger);
    FUNCTION (FcPatternGetString);
#undef FUNCTION
};

const Fontconfig& fontconfig()
{
    static const Fontconfig loaded;
    return loaded;
}

// The system's fonts in its order of preference, without those that add no letter.
FcFontSet* sortedFonts()
{
    const auto& fc = fontconfig();
    if (fc.library == nullptr)
        return nullptr;

    auto* wanted = fc.FcNameParse (reinterpret_cast<const FcChar8*> ("sans-serif:scalable=true:color=false"));
    fc.FcConfigSubstitute (nullptr, wanted, FcMatchPattern);
    fc.FcDefaultSubstitute (wanted);

    FcResult result {};
    auto* fonts = fc.FcFontSort (nullptr, wanted, FcTrue, nullptr, &result);
    fc.FcPatternDestroy (wanted);
    return fonts;
}

// What FreeType tells an outline to, in steps that return 0 to go on.
struct OutlineReader
{
    static int startContour (const FT_Vector* start, void* address)
    {
        auto& reader = at (address);
        reader.glyph.startAt (reader.inEms (start));
        return 0;
    }

    static int addLine (const FT_Vector* end, void* address)
    {
        auto& reader = at (address);
        reader.glyph.addLine (reader.inEms (end));
        return 0;
    }

    static int addQuadraticCurve (const FT_Vector* middle, const FT_Vector* last, void* address)
    {
        auto& reader = at (address);
        const auto start = reader.glyph.contours.back().back();
        const auto control = reader.inEms (middle), end = reader.inEms (last);
        reader.glyph.addCurve ({ (start.x + 2 * control.x) / 3, (start.y + 2 * control.y) / 3 },
                               { (end.x + 2 * control.x) / 3, (end.y + 2 * control.y) / 3 }, end);
        return 0;
    }

    static int addCurve (const FT_Vector* first, const FT_Vector* second, const FT_Vector* end, void* address)
    {
        auto& reader = at (address);
        reader.glyph.addCurve (reader.inEms (first), reader.inEms (second), reader.inEms (end));
        return 0;
    }

    static OutlineReader& at (void* address) { return *static_cast<OutlineReader*> (address); }

    Glyph::Point inEms (const FT_Vector* point) const
    {
        return { float (point->x) / em, float (-point->y) / em };
    }

    const float em;
    Glyph glyph {};
};

std::optional<Glyph> readGlyph (FT_Face face, char32_t letter)
{
    // The outlines in a font with colours are often empty.
    if (FT_HAS_COLOR (face) || FT_Load_Char (face, letter, FT_LOAD_NO_SCALE) != 0
        || face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return {};

    using Reader = OutlineReader;
    const FT_Outline_Funcs steps {
        Reader::startContour, Reader::addLine, Reader::addQuadraticCurve, Reader::addCurve, 0, 0
    };
    Reader reader { float (face->units_per_EM) };
    FT_Outline_Decompose (&face->glyph->outline, &steps, &reader);
    reader.glyph.width = float (face->glyph->metrics.horiAdvance) / reader.em;
    return std::move (reader.glyph);
}
} // namespace

struct SystemFonts::Native
{
    Native() { FT_Init_FreeType (&library); }

    ~Native()
    {
        FT_Done_FreeType (library); // with its faces
        if (fonts != nullptr)
            fontconfig().FcFontSetDestroy (fonts);
    }

    // Null if the font's file can't be opened.
    FT_Face faceOf (FcPattern* font)
    {
        auto& face = faces[font];
        FcChar8* file = nullptr;
        int index = 0; // in a collection, and that of a variable font's style
        const auto& fc = fontconfig();
        if (face == nullptr && fc.FcPatternGetString (font, FC_FILE, 0, &file) == FcResultMatch
            && fc.FcPatternGetInteger (font, FC_INDEX, 0, &index) == FcResultMatch)
            FT_New_Face (library, reinterpret_cast<const char*> (file), index, &face);
        return face;
    }

    FT_Library library = nullptr;
    FcFontSet* const fonts = sortedFonts();
    std::map<FcPattern*, FT_Face> faces;
};

SystemFonts::SystemFonts() : native (std::make_unique<Native>()) {}
SystemFonts::~SystemFonts() = default;

std::optional<Glyph> SystemFonts::find (char32_t letter)
{
    if (native->fonts == nullptr)
        return {};

    const auto& fc = fontconfig();
    for (auto* font : std::span (native->fonts->fonts, std::size_t (native->fonts->nfont)))
    {
        FcCharSet* letters = nullptr;
        if (fc.FcPatternGetCharSet (font, FC_CHARSET, 0, &letters) != FcResultMatch
            || ! fc.FcCharSetHasChar (letters, letter))
            continue;

        if (auto* face = native->faceOf (font))
            if (auto glyph = readGlyph (face, letter))
                return glyph;
    }
    return {};
}
} // namespace platform
