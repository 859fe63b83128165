// DirectWrite chooses the font, and reads the letter.
#include "platform/system_fonts.h"

#include <d2d1.h>
#include <dwrite.h>
#include <span>
#include <utility>
#include <wrl/client.h>

using Microsoft::WRL::ComPtr;

namespace platform
{
namespace
{
// An object that DirectWrite uses only during the call that it is given to.
template <typename Interface>
struct Callbacks : Interface
{
    HRESULT STDMETHODCALLTYPE QueryInterface (REFIID, void** result) override
    {
        *result = nullptr;
        return E_NOINTERFACE;
    }

    ULONG STDMETHODCALLTYPE AddRef() override { return 1; }
    ULONG STDMETHODCALLTYPE Release() override { return 1; }
};

struct OutlineReader : Callbacks<IDWriteGeometrySink>
{
    explicit OutlineReader (float unitsPerEm) : em (unitsPerEm) {}

    void STDMETHODCALLTYPE BeginFigure (D2D1_POINT_2F start, D2D1_FIGURE_BEGIN) override
    {
        glyph.startAt (at (start));
    }

    void STDMETHODCALLTYPE AddLines (const D2D1_POINT_2F* ends, UINT count) override
    {
        for (const auto& end : std::span (ends, count))
            glyph.addLine (at (end));
    }

    void STDMETHODCALLTYPE AddBeziers (const D2D1_BEZIER_SEGMENT* curves, UINT count) override
    {
        for (const auto& curve : std::span (curves, count))
            glyph.addCurve (at (curve.point1), at (curve.point2), at (curve.point3));
    }

    void STDMETHODCALLTYPE EndFigure (D2D1_FIGURE_END) override {}
    void STDMETHODCALLTYPE SetFillMode (D2D1_FILL_MODE) override {}
    void STDMETHODCALLTYPE SetSegmentFlags (D2D1_PATH_SEGMENT) override {}
    HRESULT STDMETHODCALLTYPE Close() override { return S_OK; }

    Glyph::Point at (D2D1_POINT_2F point) const { return { point.x / em, point.y / em }; }

    const float em;
    Glyph glyph;
};

std::optional<Glyph> readGlyph (IDWriteFontFace& font, UINT32 letter)
{
    UINT16 index = 0;
    DWRITE_FONT_METRICS fontSizes {};
    DWRITE_GLYPH_METRICS sizes {};
    font.GetMetrics (&fontSizes);
    if (FAILED (font.GetGlyphIndices (&letter, 1, &index)) || index == 0
        || FAILED (font.GetDesignGlyphMetrics (&index, 1, &sizes, FALSE)))
        return {};

    const float em = fontSizes.designUnitsPerEm;
    OutlineReader reader (em);
    font.GetGlyphRunOutline (em, &index, nullptr, nullptr, 1, FALSE, FALSE, &reader);
    reader.glyph.width = float (sizes.advanceWidth) / em;
    return std::move (reader.glyph);
}

// Notes in which font DirectWrite draws a text.
struct FontFinder : Callbacks<IDWriteTextRenderer>
{
    HRESULT STDMETHODCALLTYPE DrawGlyphRun (void*, FLOAT, FLOAT, DWRITE_MEASURING_MODE,
                                            const DWRITE_GLYPH_RUN* run, const DWRITE_GLYPH_RUN_DESCRIPTION*,
                                            IUnknown*) override
    {
        font = run->fontFace;
        return S_OK;
    }

    HRESULT STDMETHODCALLTYPE DrawUnderline (void*, FLOAT, FLOAT, const DWRITE_UNDERLINE*, IUnknown*) override
    {
        return S_OK;
    }

    HRESULT STDMETHODCALLTYPE DrawStrikethrough (void*, FLOAT, FLOAT, const DWRITE_STRIKETHROUGH*,
                                                 IUnknown*) override
    {
        return S_OK;
    }

    HRESULT STDMETHODCALLTYPE DrawInlineObject (void*, FLOAT, FLOAT, IDWriteInlineObject*, BOOL, BOOL,
                                                IUnknown*) override
    {
        return S_OK;
    }

    HRESULT STDMETHODCALLTYPE IsPixelSnappingDisabled (void*, BOOL* isDisabled) override
    {
        *isDisabled = TRUE;
        return S_OK;
    }

    HRESULT STDMETHODCALLTYPE GetCurrentTransform (void*, DWRITE_MATRIX* transform) override
    {
        *transform = { 1, 0, 0, 1, 0, 0 };
        return S_OK;
    }

    HRESULT STDMETHODCALLTYPE GetPixelsPerDip (void*, FLOAT* pixels) override
    {
        *pixels = 1;
        return S_OK;
    }

    ComPtr<IDWriteFontFace> font;
};
} // namespace

struct SystemFonts::Native
{
    Native()
    {
        // The same Chinese letter looks different in Chinese, Japanese and Korean.
        WCHAR language[LOCALE_NAME_MAX_LENGTH] = L"";
        GetUserDefaultLocaleName (language, LOCALE_NAME_MAX_LENGTH);

        if (SUCCEEDED (DWriteCreateFactory (DWRITE_FACTORY_TYPE_SHARED, __uuidof(IDWriteFactory),
                                            reinterpret_cast<IUnknown**> (factory.GetAddressOf()))))
            factory->CreateTextFormat (L"Segoe UI", nullptr, DWRITE_FONT_WEIGHT_NORMAL,
                                       DWRITE_FONT_STYLE_NORMAL, DWRITE_FONT_STRETCH_NORMAL, 12, language,
                                       format.GetAddressOf());
    }

    ComPtr<IDWriteFactory> factory;
    ComPtr<IDWriteTextFormat> format;
    ComPtr<IDWriteFontFace> lastFont; // stays open for the next letter
};

SystemFonts::SystemFonts() : native (std::make_unique<Native>()) {}
SystemFonts::~SystemFonts() = default;

std::optional<Glyph> SystemFonts::find (char32_t letter)
{
    if (native->format == nullptr)
        return {};

    const bool isPair = letter > 0xffff;
    const WCHAR text[] = { WCHAR (isPair ? 0xd7c0 + (letter >> 10) : letter),
                           WCHAR (0xdc00 + (letter & 0x3ff)) };

    // DirectWrite tells only by drawing which font it takes; before Windows 8.1 there is no other way.
    FontFinder finder;
    ComPtr<IDWriteTextLayout> layout;
    if (SUCCEEDED (native->factory->CreateTextLayout (text, isPair ? 2 : 1, native->format.Get(), 100, 100,
                                                      layout.GetAddressOf())))
        layout->Draw (nullptr, &finder, 0, 0);
    if (finder.font == nullptr)
        return {};

    native->lastFont = finder.font;
    return readGlyph (*finder.font.Get(), letter);
}
} // namespace platform
