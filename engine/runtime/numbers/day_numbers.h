// Times as day numbers: days since the midnight that began 30 December 1899, the time of day as the fraction.
#pragma once

#include <string_view>

namespace vorlan
{
// When the file was last written, shifted by the offset from UTC that holds today, whichever held then.
// 0 when it cannot be opened for reading.
double fileModifiedDay (std::string_view path);

// The date in UTC, a whole number.
double todayAsDayNumber();

// A steady clock in steps of a millisecond. Only differences mean anything.
double nowInDays();
} // namespace vorlan
