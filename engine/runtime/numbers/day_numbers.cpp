// Times as day numbers.
#include "engine/runtime/numbers/day_numbers.h"

#include "platform/clock.h"
#include "platform/files.h"
#include "platform/user_environment.h"

#include <chrono>

namespace vorlan
{
namespace
{
// Converts seconds and milliseconds to days, and shifts those that count from 1970 to the earlier
// day zero.
constexpr double kSecondsPerDay = 86400.0;
constexpr double kFirstDayOf1970 = 25569.0;
} // namespace

double fileModifiedDay (std::string_view path)
{
    const auto seconds = platform::fileModificationTime (path);
    // 43200 seconds with an offset of 3600 give 46800 / 86400 + 25569, about 25569.54.
    return seconds ? (*seconds + platform::secondsAheadOfUtc()) / kSecondsPerDay + kFirstDayOf1970 : 0.0;
}

double todayAsDayNumber()
{
    using namespace std::chrono;
    // floor drops the time of day.
    return double (floor<days> (system_clock::now()).time_since_epoch().count()) + kFirstDayOf1970;
}

double nowInDays()
{
    return double (platform::millisecondClock()) * 0.001 / kSecondsPerDay;
}
} // namespace vorlan
