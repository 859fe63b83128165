// Times as day numbers.
#include "engine/runtime/numbers/day_numbers.h"

#include "platform/clock.h"
#include "platform/user_environment.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <ctime>
#include <utime.h>

namespace vorlan
{
namespace
{
// The second number is midnight UTC on the first of January 2000, which is day 36526.
constexpr std::time_t kSecondsPerDay = 86400, kStartOf2000 = 946'684'800;

// The day is read before the folder goes out of scope and takes the file with it.
double dayOfFileWrittenAt (std::time_t seconds)
{
    const test::TemporaryFolder folder;
    const auto path = folder.write ("file", "");
    utimbuf times { seconds, seconds };
    utime (path.c_str(), &times);
    return fileModifiedDay (path);
}

TEST (DayNumbers, ofAFileCountLocalDaysSince1899)
{
    // Taking off the local offset makes this noon by local time, hence the half day.
    EXPECT_EQ (dayOfFileWrittenAt (kStartOf2000 + kSecondsPerDay / 2 - platform::secondsAheadOfUtc()),
               36526.5);
    // A file that cannot be found counts as day 0.
    EXPECT_EQ (fileModifiedDay ("/no/such/file"), 0.0);
}

#ifndef _WIN32
TEST (DayNumbers, ofFilesFromWinterAndSummerShareTodaysOffset)
{
    // Six hours ahead in winter and twelve in summer.
    setenv ("TZ", "WIN-6SUM-12,M3.5.0,M10.5.0", 1);
    // The new zone takes effect for the C library here, and both days must be read before it is
    // dropped again.
    tzset();
    const auto january = dayOfFileWrittenAt (kStartOf2000),
               july = dayOfFileWrittenAt (kStartOf2000 + 182 * kSecondsPerDay);
    unsetenv ("TZ");
    tzset();

    // Six hours are a quarter of a day and twelve a half; which one applies depends on the season
    // in which the test runs.
    EXPECT_TRUE (january == 36526.25 || january == 36526.5) << january;
    // With an offset for each file's own season this would be 182.25.
    EXPECT_EQ (july - january, 182.0);
}
#endif

TEST (DayNumbers, todayIsAWholeDayInUtc)
{
    const auto day = [] { return double (36526 + (std::time (nullptr) - kStartOf2000) / kSecondsPerDay); };
    // Read on both sides, in case midnight passes in between.
    const auto before = day(), today = todayAsDayNumber(), after = day();
    EXPECT_TRUE (today == before || today == after) << today;
}

TEST (DayNumbers, theSteadyClockRunsInDays)
{
    const auto before = platform::millisecondClock();
    // Rounded, because the division into days leaves a fraction that truncation could turn into
    // one millisecond less.
    const auto milliseconds = std::llround (nowInDays() * kSecondsPerDay * 1000);
    EXPECT_GE (milliseconds, before);
    EXPECT_LE (milliseconds, platform::millisecondClock());
}
} // namespace
} // namespace vorlan
