// The pop-up menus in the form in which the host reads them.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace vorlan
{
struct MenuRecord
{
    std::uint8_t shown = 0;
    std::array<std::uint8_t, 3> padding {};
    std::int32_t itemCount = 0; // with heading and trailer
    std::array<std::int16_t, 4> anchor {};
    std::int16_t value = 0, endPadding = 0;
};

// A table holds the heading, then the menu's lines, each followed by its sub-menu, then the trailer.
struct MenuTableEntry
{
    static constexpr std::int32_t kTopLevel = -1;

    std::int32_t parent = 0; // an index into the same table; 0 for heading and trailer
    std::array<char, 128> text {};

    // Also safe for an entry that came from outside without its terminator.
    std::string_view textView() const
    {
        const std::string_view all (text.data(), text.size());
        return all.substr (0, all.find ('\0'));
    }
};

static_assert (sizeof (MenuRecord) == 20 && sizeof (MenuTableEntry) == 132);
} // namespace vorlan
