// Number conversions, against the C library in the C locale and against stated values.
#include "platform/number_text.h"

#include "tests/support/mutation_fuzzer.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <limits>

namespace platform
{
constexpr double infinity = std::numeric_limits<double>::infinity();

TEST (NumberText, printsAsPrintfDoes)
{
    for (const char* format : { "%G", "%g", "%.0G", "%.2f", "%.0f", "%020.10f", "%10.10f", "%4.1f dB",
                                "%-9.1f|", "%+.3E", "% lf%%" })
        for (const double value :
             { 0.0, -0.0, 0.5, 2.5, -3.14159, 0.0001, 0.00001234, 999999.4, 1234567.0, 1e20, 5e-324, -1e300 })
        {
            char expected[400];
            std::snprintf (expected, sizeof (expected), format, value);
            EXPECT_EQ (formatDouble (format, value), expected) << format;
        }

    EXPECT_EQ (formatDouble ("%G", 1e20), "1E+20");
    EXPECT_EQ (formatDouble ("%06G", -infinity), "  -INF");
    EXPECT_EQ (formatDouble ("%s %n %", 1), "%s %n %");
}

TEST (NumberText, readsDoublesAsStrtodDoes)
{
    const std::string manyZeros (400, '0');
    struct Case
    {
        std::string text;
        double value;
    };
    for (auto& c : std::vector<Case> { { "1.5", 1.5 },
                                       { " \t\r\n+1.5x", 1.5 },
                                       { "-.5e1", -5 },
                                       { "1,5", 1 },
                                       { "1e", 1 },
                                       { "", 0 },
                                       { "-", 0 },
                                       { "-0", -0.0 },
                                       { "+-1", 0 },
                                       { "--1", 0 },
                                       { "- 1", 0 },
                                       { "0x1.8p1", 3 },
                                       { "0x-1", 0 },
                                       { "-Infinity", -infinity },
                                       { "1e-310", 1e-310 },
                                       { "1e999", infinity },
                                       { "-1e99999999999", -infinity },
                                       { "1e-999", 0 },
                                       { "1" + manyZeros + "e-1", infinity },
                                       { "0." + manyZeros + "1e1", 0 } })
        EXPECT_EQ (std::bit_cast<std::uint64_t> (parseDouble (c.text)),
                   std::bit_cast<std::uint64_t> (c.value))
            << c.text;

    EXPECT_TRUE (std::isnan (parseDouble ("NAN")));
    EXPECT_EQ (parseDouble (std::string_view ("1234", 2)), 12);
}

TEST (NumberText, agreesWithStrtodOnDamagedDecimals)
{
    test::fuzz (
        { { " -12.5e-3", "+.001E300", "179769313486231570000.0e288" }, { "e", ".", "-", "+", "000", "99" } },
        [] (const std::string& text)
        {
            const double value = parseDouble (text);
            if (text.find_first_of ("xXnN") == text.npos) // where C libraries differ
            {
                EXPECT_DOUBLE_EQ (value, std::strtod (text.c_str(), nullptr));
            }
        });
}

TEST (NumberText, clampsIntegersTo32Bits)
{
    struct Case
    {
        const char* text;
        std::int32_t value;
    };
    for (auto& c : { Case { " +42x", 42 },
                     { "-7.9", -7 },
                     { "", 0 },
                     { "x1", 0 },
                     { "+-1", 0 },
                     { "2147483647", INT32_MAX },
                     { "2147483648", INT32_MAX },
                     { "4294967297", INT32_MAX },
                     { "-2147483648", INT32_MIN },
                     { "-99999999999999999999999", INT32_MIN } })
        EXPECT_EQ (parseInt (c.text), c.value) << c.text;
}

TEST (NumberText, truncatesWhatDoesNotFitToTheLowestInteger)
{
    EXPECT_EQ (truncateToInt (-2.9), -2);
    EXPECT_EQ (truncateToInt (2147483647.9), INT32_MAX);
    for (const double value : { 2147483648.0, -3e9, infinity, std::nan ("") })
        EXPECT_EQ (truncateToInt (value), INT32_MIN) << value;
}
} // namespace platform
