// Units, status texts and some labels. Most other texts of a page stand in its own file, below pages/.
#pragma once

#include <string_view>

// Units, with the blank that stands between number and unit.
namespace vorlan::unit_text
{
inline constexpr std::string_view milliseconds = " ms";
inline constexpr std::string_view seconds = " s";
inline constexpr std::string_view hertz = " Hz";
inline constexpr std::string_view times = " times";
inline constexpr std::string_view decibels = " dB";
inline constexpr std::string_view degrees = " dg";
inline constexpr std::string_view percent = " %";
} // namespace vorlan::unit_text

// The panel sends these with a batch, whose status messages begin with them.
namespace vorlan::status_text
{
inline constexpr std::string_view loaded = "LOADED:";
inline constexpr std::string_view loading = "LOADING:";
inline constexpr std::string_view saving = "SAVING...";
inline constexpr std::string_view bankCleared = "BANK CLEARED";
inline constexpr std::string_view bankSaved = "BANK SAVED:";
inline constexpr std::string_view hybridLoading = "HYBRID LOADING...";
inline constexpr std::string_view monoLoading = "MONO LOADING...";
inline constexpr std::string_view moved = "MOVED:";
inline constexpr std::string_view deleted = "DELETED:";
} // namespace vorlan::status_text

namespace vorlan::display_text
{
// The page buttons that scroll their group.
inline constexpr std::string_view earlierButtons = "  <More ";
inline constexpr std::string_view laterButtons = "  More> ";

inline constexpr std::string_view emptyLocation = "<empty>";
inline constexpr std::string_view joinedLevel = "JOIN";
inline constexpr std::string_view undefinedPrm = "UNDEFINED";
} // namespace vorlan::display_text
