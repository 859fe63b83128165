// Times as day numbers: days since the midnight that began 30 December 1899, the time of day as the fraction.
#pragma once

#include <string_view>

namespace vorlan
{
// The local time at which the file was last written. It uses today's offset from UTC, also for a date on the
// other side of a daylight-saving change. 0 when the file cannot be opened for reading.
double fileModifiedDay (std::string_view path);

// The date in UTC, a whole number.
double todayAsDayNumber();

// A steady clock in steps of a millisecond. Only differences mean anything.
double nowInDays();
} // namespace vorlan
