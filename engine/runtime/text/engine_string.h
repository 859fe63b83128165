// The engine's string value: names, paths, labels and opaque byte payloads.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vorlan
{
// Holds text (which ends at the first zero byte) or counted bytes (which may hold zeros). Positions are
// 1-based. A failed allocation throws CoreAnsx. Functions that only read a text take a std::string_view,
// to which a CoreString converts by itself.
class CoreString
{
public:
    // The bufferless empty form: it reads as "", and its length() is -1.
    CoreString() = default;

    // Text, up to the first zero byte; null is the empty text.
    CoreString (const char* text);
    CoreString (std::string_view text);
    CoreString (const std::string& text);

    static CoreString constructCounted (std::string_view bytes);
    static CoreString constructFromChar (char character);
    static CoreString constructFromInt (std::int32_t value);
    static CoreString constructFromLong (std::int32_t value);
    static CoreString constructFromDouble (double value); // as "%G"
    static CoreString constructFixed (double value, int decimals);

    CoreString& append (const CoreString& other);
    static CoreString concat (const CoreString& first, const CoreString& second);

    const char* text() const noexcept { return bytes.c_str(); }
    std::string_view view() const noexcept { return bytes; }
    operator std::string_view() const noexcept { return bytes; }
    int length() const noexcept;
    bool isEmpty() const noexcept { return bytes.empty(); }

    // The mode of the string asked decides how far the two are compared.
    bool equals (std::string_view other) const noexcept;
    bool differs (std::string_view other) const noexcept { return ! equals (other); }
    bool less (std::string_view other) const noexcept;
    bool lessOrEqual (std::string_view other) const noexcept;
    bool operator== (std::string_view other) const noexcept { return equals (other); }

    // 0 when absent.
    int find (std::string_view other) const noexcept;

    double toDouble() const noexcept;
    std::int32_t toInt() const noexcept;

    CoreString toUpper() const;
    CoreString toLower() const;
    CoreString mid (int start, int count) const;
    CoreString trimmed() const;

private:
    std::string bytes;
};
} // namespace vorlan
