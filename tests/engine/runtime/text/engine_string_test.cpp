// The engine string: its two modes, its positions and its numbers.
#include "engine/runtime/text/engine_string.h"

#include "engine/runtime/engine_error.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cstdlib>

namespace vorlan
{
using namespace std::literals;

TEST (CoreString, onlyTheBufferlessFormHasLengthMinusOne)
{
    CoreString bufferless, assigned ("x"), moved ("x");
    // Copying or moving the bufferless form into a string that has a buffer makes it empty, with
    // length 0.
    assigned = bufferless;
    moved = CoreString();
    EXPECT_EQ (bufferless.length(), -1);
    EXPECT_STREQ (bufferless.text(), "");

    // The list holds copies, so the two assigned strings are asked again by themselves below.
    for (auto& empty : { CoreString (bufferless), assigned, moved,
                         CoreString (static_cast<const char*> (nullptr)), CoreString::constructFromChar (0) })
        EXPECT_EQ (empty.length(), 0);
    EXPECT_EQ (assigned.length(), 0);
    EXPECT_EQ (moved.length(), 0);
    // The -1 must not enter the sum, or this would be 1.
    EXPECT_EQ (bufferless.append ("ab").length(), 2);
}

TEST (CoreString, assignTextCountsTheTerminator)
{
    struct Case
    {
        int position, count;
        std::string_view expected;
    };
    // A count of 3 takes two characters and leaves one for the terminator; a negative or too large
    // one takes the whole text. Position 2 overwrites from the second character, 3 continues
    // behind "ab", and 9 is drawn back to there.
    for (auto& c : { Case { 0, 3, "he" },
                     { 0, -1, "hello" },
                     { 0, 6, "hello" },
                     { 0, 99, "hello" },
                     { 0, 0, "" },
                     { 3, -1, "abhello" },
                     { 2, 3, "ahe" },
                     { 9, 2, "abh" } })
    {
        CoreString string ("ab");
        EXPECT_EQ (string.assignText ("hello", c.position, c.count), c.expected);
        EXPECT_EQ (string.view(), c.expected);
    }

    CoreString string;
    // The last of the four bytes is given up to the terminator in this mode too.
    string.assignText ("a\0bc", 0, 4, CoreString::Mode::counted);
    EXPECT_EQ (string.view(), "a\0b"sv);
}

TEST (CoreString, countedBytesKeepTheirZerosAndTheirMode)
{
    auto joined =
        CoreString::concat (CoreString::constructCounted ("A"), CoreString::constructCounted ("\0\1"sv));
    EXPECT_EQ (joined.view(), "A\0\1"sv);
    EXPECT_EQ (joined.length(), 3);
    // A terminator follows the counted bytes as well.
    EXPECT_EQ (joined.text()[3], 0);

    CoreString assigned ("text");
    assigned = joined;
    // Counting spreads and stays: a plain string takes it on from what it is given, and a counted
    // one keeps it when given plain text.
    EXPECT_TRUE (assigned.isCounted());
    EXPECT_TRUE (CoreString ("text").append (joined).isCounted());
    EXPECT_TRUE ((joined = "text").isCounted());

    // Built the plain way, the string ends at the first zero byte. toLower also gives a plain one.
    EXPECT_EQ (CoreString ("A\0B"sv).view(), "A");
    EXPECT_EQ (assigned.toLower().view(), "a");
    EXPECT_FALSE (assigned.toLower().isCounted());
}

TEST (CoreString, canBeWrittenFromItself)
{
    CoreString string ("0123456789");
    std::string expected = string.text();
    for (int i = 0; i < 5; ++i)
    {
        // Growing may replace the buffer that the argument still refers to. Five doublings of 10
        // characters make 320.
        string.append (string);
        expected += expected;
    }
    EXPECT_EQ (string.view(), expected);

    // Source and target overlap in one buffer, shifted by three.
    string.assignText (string.text() + 3);
    string.assign (string);
    EXPECT_EQ (string.view(), expected.substr (3));
}

TEST (CoreString, theModeOfTheStringAskedDecidesAComparison)
{
    const auto counted = CoreString::constructCounted;
    struct Case
    {
        CoreString asked, other;
        int order;
    };
    // A plain string on the left reads both sides up to the first zero, so "A" equals the counted
    // "A\0C"; the other way round the lengths count and it is greater. Bytes compare as unsigned,
    // which puts "z" before 0xE9.
    for (auto& c : { Case { "A", counted ("A\0C"sv), 0 },
                     { counted ("A\0C"sv), "A", 1 },
                     { counted ("A"), counted ("A\0C"sv), -1 },
                     { counted ("A\0B"sv), counted ("A\0C"sv), -1 },
                     { counted ("ab"), counted ("abc"), -1 },
                     { counted ("ab"), "ab", 0 },
                     { "AB", counted ("A\0C"sv), 1 },
                     { "ab", "abc", -1 },
                     { "b", "ab", 1 },
                     { "z", "\xE9", -1 },
                     { "a", "A", 1 },
                     { {}, "", 0 } })
    {
        SCOPED_TRACE (c.asked.text() + " against "s + c.other.text());
        EXPECT_EQ (c.asked == c.other, c.order == 0);
        EXPECT_EQ (c.asked.differs (c.other), c.order != 0);
        EXPECT_EQ (c.asked.less (c.other), c.order < 0);
        EXPECT_EQ (c.asked.lessOrEqual (c.other), c.order <= 0);
    }
}

TEST (CoreString, positionsStartAtOne)
{
    const CoreString string ("abcdef");
    struct Case
    {
        int start, count;
        std::string_view expected;
    };
    // Position 0 means the same as 1. A negative or too large count takes the rest.
    for (auto& c : { Case { 0, 3, "abc" },
                     { 1, 3, "abc" },
                     { 3, -2, "cdef" },
                     { 3, 99, "cdef" },
                     { 4, 0, "" },
                     { 6, 1, "f" } })
    {
        EXPECT_EQ (string.mid (c.start, c.count).view(), c.expected);
        EXPECT_EQ (string.mid (c.start, c.count).length(), int (c.expected.size()));
    }
    // Starting past the end gives the bufferless form, unlike the count of 0 above, which gives an
    // empty string.
    EXPECT_EQ (string.mid (7, 1).length(), -1);

    EXPECT_EQ (string.find ("cd"), 3);
    // 0 means not found, which leaves 1 for the first character, where the empty text is found.
    EXPECT_EQ (string.find ("x"), 0);
    EXPECT_EQ (string.find (""), 1);
    // The search stops at a zero byte, even in a counted string.
    EXPECT_EQ (CoreString::constructCounted ("a\0b"sv).find ("b"), 0);
}

TEST (CoreString, knowsOnlyAsciiLettersAndWhiteSpace)
{
    // The signs next to the letters in ASCII, such as ` and {, catch a range that is off by one.
    EXPECT_EQ (CoreString ("`az{\xE9@AZ[").toUpper().view(), "`AZ{\xE9@AZ[");
    EXPECT_EQ (CoreString ("`az{\xC9@AZ[").toLower().view(), "`az{\xC9@az[");
    // The byte 0xA0 is a space in some character sets, but it stays.
    EXPECT_EQ (CoreString (" \t\r\na b\xA0\v\f ").trimmed().view(), "a b\xA0");
    EXPECT_EQ (CoreString ("   ").trimmed().length(), 0);
}

TEST (CoreString, printsNumbersOfAnyLength)
{
    EXPECT_EQ (CoreString::constructFromInt (INT32_MIN).view(), "-2147483648");
    EXPECT_EQ (CoreString::constructFromDouble (1e20).view(), "1E+20");
    EXPECT_EQ (CoreString::constructFixed (3.14159, 2).view(), "3.14");
    // 301 digits, the point and two decimals.
    EXPECT_EQ (CoreString::constructFixed (1e300, 2).length(), 304);
    EXPECT_EQ (CoreString::constructFixed (1e300, 2).toDouble(), 1e300);
    EXPECT_EQ (CoreString ("3000000000").toInt(), INT32_MAX);
}

TEST (CoreString, numbersIgnoreACommaLocale)
{
#ifdef _WIN32
    ASSERT_NE (std::setlocale (LC_NUMERIC, "German"), nullptr);
#else
    // The locale comes from the test's own folder, so it need not be installed. The variable is
    // dropped once the locale is loaded.
    setenv ("LOCPATH", LOCALE_FOLDER, 1);
    ASSERT_NE (std::setlocale (LC_NUMERIC, "de_DE.UTF-8"), nullptr);
    unsetenv ("LOCPATH");
#endif
    // Without a comma in force the checks below would prove nothing.
    EXPECT_STREQ (std::localeconv()->decimal_point, ",");

    EXPECT_EQ (CoreString::constructFromDouble (0.5).view(), "0.5");
    EXPECT_EQ (CoreString::constructFixed (1234.5, 1).view(), "1234.5");
    // The width of 20 is filled with zeros, and the old text is replaced.
    EXPECT_EQ (CoreString ("old").formatDouble ("%020.10f", 1.5).view(), "000000001.5000000000");
    for (const char* text : { "1.5", " 1.5", "+1.5" })
        EXPECT_EQ (CoreString (text).toDouble(), 1.5) << text;

    // The locale belongs to the whole process, so later tests would otherwise inherit the comma.
    std::setlocale (LC_NUMERIC, "C");
}

TEST (CoreString, reusesItsBuffer)
{
    CoreString string (std::string (100, 'x'));
    const CoreString other (std::string (40, 'y'));
    // 40 and 40 characters still fit the room of the first 100.
    EXPECT_EQ (test::allocationsDuring ([&] { (string = other).append (other).assignText ("short"); }), 0);
}

TEST (CoreString, reportsALackOfMemoryAsAnEngineErrorWithoutNeedingAny)
{
    CoreString string ("kept");
    // The text claims far more bytes than it has, so the failure must come before any of them are
    // read.
    const auto appendTooMuch = [&]
    { string.assignText (string.text(), 5, INT32_MAX, CoreString::Mode::counted); };
    // Throwing may itself allocate, so the yardstick is a plain throw. The engine error may add
    // nothing to that.
    EXPECT_EQ (test::allocationsDuring ([&] { EXPECT_THROW (appendTooMuch(), CoreAnsx); }),
               test::allocationsDuring ([] { EXPECT_THROW (throw 0, int); }));
    EXPECT_EQ (string.view(), "kept");
}

#if ! defined(__SANITIZE_ADDRESS__) && ! defined(__SANITIZE_THREAD__) // their heaps end the program instead
TEST (EngineAllocator, triesTenTimesAndThenThrowsAnEngineError)
{
    // The delete is reached just when the request succeeds after all.
    const auto askTooMuch = [] { EXPECT_THROW (operator delete (allocateOrThrow (PTRDIFF_MAX)), CoreAnsx); };
    // Ten attempts are counted, plus whatever a plain throw costs.
    EXPECT_EQ (test::allocationsDuring (askTooMuch),
               10 + test::allocationsDuring ([] { EXPECT_THROW (throw 0, int); }));
}
#endif
} // namespace vorlan
