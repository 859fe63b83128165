// The engine's string value: names, paths, labels and opaque byte payloads.
#pragma once

#include "engine/runtime/memory/engine_allocator.h"

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

namespace vorlan
{
// The text that some bytes begin with.
constexpr std::string_view upToZero (std::string_view bytes) noexcept
{
    return bytes.substr (0, bytes.find ('\0'));
}

// Holds text (which ends at the first zero byte) or counted bytes (which may hold zeros). Positions are
// 1-based. A failed allocation throws CoreAnsx. Functions that only read a text take a std::string_view,
// to which a CoreString converts by itself.
class CoreString
{
public:
    enum class Mode : std::uint8_t
    {
        text,
        counted
    };

    // The bufferless empty form: it reads as "", and its length() is -1. A copy of it is the ordinary "".
    CoreString() = default;

    // Text, up to the first zero byte; null is the empty text.
    CoreString (const char* text);
    CoreString (std::string_view text);
    CoreString (const std::string& text);

    CoreString (const CoreString& other) : bytes (other.bytes), mode (other.mode), bufferless (false) {}
    CoreString (CoreString&&) noexcept = default;

    // A string that has become counted stays so, whatever is assigned to it.
    CoreString& operator= (const CoreString& other);
    CoreString& operator= (CoreString&& other) noexcept;

    static CoreString constructCounted (std::string_view bytes);
    static CoreString constructFromChar (char character);
    static CoreString constructFromInt (std::int32_t value);
    static CoreString constructFromLong (std::int32_t value) { return constructFromInt (value); }
    static CoreString constructFromDouble (double value); // as "%G"
    static CoreString constructFixed (double value, int decimals);

    // Keeps what stands before the position and writes from there: 0 replaces, one past the end appends.
    // The count includes the terminator ("hello" with 3 is "he"); a negative one takes a whole text.
    const char* assignText (const char* source, int position = 0, int count = -1,
                            Mode sourceMode = Mode::text);
    const char* assign (const CoreString& other, int position = 0);

    // Replaces the content. The format is printf's, for one double, in the C locale.
    CoreString& formatDouble (std::string_view format, double value);

    CoreString& append (const CoreString& other);
    static CoreString concat (const CoreString& first, const CoreString& second);

    const char* text() const noexcept { return bytes.c_str(); }
    std::string_view view() const noexcept { return bytes; }
    operator std::string_view() const noexcept { return bytes; }
    int length() const noexcept { return bufferless ? -1 : int (bytes.size()); }
    bool isEmpty() const noexcept { return bytes.empty(); }
    bool isCounted() const noexcept { return mode == Mode::counted; }

    // Texts are compared up to the first zero byte, counted bytes as a whole. The mode of this string
    // decides.
    bool equals (std::string_view other) const noexcept
    {
        const auto size = bytes.size();
        const bool endsHere =
            other.size() == size || (other.size() > size && other[size] == 0 && ! isCounted());
        return endsHere && std::char_traits<char>::compare (bytes.data(), other.data(), size) == 0;
    }
    bool differs (std::string_view other) const noexcept { return ! equals (other); }
    bool less (std::string_view other) const noexcept { return view() < other && differs (other); }
    bool lessOrEqual (std::string_view other) const noexcept { return view() <= other; }

    template <std::convertible_to<std::string_view> Text>
    bool operator== (const Text& other) const noexcept
    {
        return equals (other);
    }

    // 0 when absent.
    int find (std::string_view other) const noexcept;

    double toDouble() const noexcept;
    std::int32_t toInt() const noexcept;

    // These give text, and know ASCII's letters and white space only.
    CoreString toUpper() const;
    CoreString toLower() const;
    CoreString trimmed() const;

    // A negative count takes the rest. A start past the end gives the bufferless form.
    CoreString mid (int start, int count) const;

private:
    void write (std::size_t keptBytes, std::string_view source, Mode sourceMode);
    void noteWritten (Mode sourceMode) noexcept;
    std::size_t bytesBefore (int position) const noexcept;
    CoreString mapped (char (*map) (char)) const;

    EngineBytes bytes; // no zeros while it is text
    Mode mode = Mode::text;
    bool bufferless = true;
};
} // namespace vorlan
