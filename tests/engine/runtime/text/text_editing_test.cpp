// Replacing, cutting, padding and formatting texts.
#include "engine/runtime/text/text_editing.h"

#include "tests/engine/runtime/text/text_table.h"

#include <cmath>

namespace vorlan
{
namespace
{
using namespace std::string_view_literals;

TEST (TextEditing, replacesInOnePassFromTheLeft)
{
    expectAll ({ { replaceAll ("aaa", "aa", "b"), "ba" },
                 { replaceAll ("abc", "cd", "x"), "abc" },
                 { replaceAll ("aabb", "ab", ""), "ab" },
                 { replaceAll ("abc", "", "x"), "abc" },
                 { replaceAll ("a\0b-"sv, "-", "\0!"sv), "ab\0!"sv },
                 { replaceChar ("a\\b\\", '\\', '/'), "a/b/" },
                 { replaceChar ("a-b\0c"sv, '-', '\0'), "abc" } });
}

TEST (TextEditing, rescansOnlyWhereThatMustEnd)
{
    expectAll ({ { replaceAllRescan ("xaaabbby", "ab", ""), "xy" },
                 { replaceAllRescan ("ababcc", "abc", ""), "" },
                 { replaceAllRescan ("aaaaa", "aa", "a"), "a" },
                 { replaceAllRescan ("a", "a", "aa"), "aa" },
                 { replaceAllRescan ("aab", "ab", "bbaa"), "abbaa" },
                 { replaceAllRescan ("aab", "ab", "ba"), "aba" },
                 { replaceAllRescan ("abc", "", ""), "abc" } });
}

TEST (TextEditing, cutsAndPadsWithOneBlankForNothing)
{
    expectAll ({ { midText ("", -3, 2), " " },
                 { midText ("abc", 4, 1), " " },
                 { midText ("abc", 0, 2), "ab" },
                 { midText ("abc", 3, 5), "c" },
                 { midText ("abc", 2, 0), "bc" },
                 { midText ("abc", -5, -1), "abc" },
                 { padLeft ("7", 2, '0'), "07" },
                 { padLeft ("123", 2, '0'), "12" },
                 { padLeft ("", 3, '0'), "00 " },
                 { padLeft ("ab", 4, '\0'), "ab" },
                 { padRight ("ab", 4, ' '), "ab  " },
                 { padRight ("ab", 0, ' '), "ab" } });
}

TEST (TextEditing, fitsLabelsToThePanel)
{
    expectAll ({ { centreIn8 ("ab"), "   ab   " },
                 { centreIn8 ("abc"), "   abc  " },
                 { centreIn8 ("0123456789"), "01234567" },
                 { centreIn8 (""), "        " },
                 { centreIn5 ("ab"), " ab" },
                 { centreIn5 ("1234567"), "1234567" },
                 { centreIn5 ("   "), "     " },
                 { abbreviateLabel ("FREQUENCY"), "FREQN" },
                 { abbreviateLabel ("OUTPUT GAIN"), "OUTPT" },
                 { abbreviateLabel ("Gain Left"), "Gain " },
                 { abbreviateLabel ("DELAY"), "DELAY" },
                 { abbreviateLabel ("ABCAEIOU"), "ABC " },
                 { abbreviateLabel ("frequency"), "frequ" } });
}

TEST (TextEditing, takesAFixedFieldForTextOnlyWhenItEndsInZero)
{
    using namespace std::string_literals;
    for (const auto& [field, expected] :
         { std::pair { "ab\0cd\0"s, "ab"s }, { "ab\0cd"s, "ab\0cd"s }, { ""s, ""s } })
        EXPECT_EQ (stringFromFixedField (field).view(), expected);
}

TEST (TextEditing, takesOnlyTheBareZeroForNone)
{
    expectAll ({ { orNullKeyword ("0"), "NULL" },
                 { orNullKeyword (" \t"), "NULL" },
                 { orNullKeyword (" 0"), " 0" },
                 { zeroBlankIfEmpty (""), "0 " },
                 { zeroBlankIfEmpty ("0"), "0 " },
                 { zeroBlankIfEmpty ("00"), "00" },
                 { normalizeName (" ab c "), "AB C" },
                 { normalizeName ("0"), "" },
                 { normalizeName (" 0"), "0" } });
}

TEST (TextEditing, formatsSizesAndSortKeys)
{
    expectAll ({ { formatByteSize (1023.96), "1024.0 B" },
                 { formatByteSize (1536), "1.5 kB" },
                 { formatByteSize (1048576), "1.0 MB" },
                 { formatByteSize (std::pow (1024.0, 7)), "1024.0 EB" },
                 { formatByteSize (INFINITY), "inf EB" },
                 { numberKey (1, 0.5), "000000001.5000000000" },
                 { numberKey (-1.5, 0), "-00000001.5000000000" } });
}

TEST (TextEditing, narrowsOnlyBehindAByteOrderMark)
{
    expectAll ({ { narrowUtf16Text (CoreString::constructCounted ("\xff\xfeX\0Y\0"sv)), "XY" },
                 { narrowUtf16Text ("\xff\xfeXY"), "XY" },
                 { narrowUtf16Text (CoreString::constructCounted ("X\0Y\0"sv)), "X\0Y\0"sv } });
}

TEST (TextEditing, findsTheFirstEqualOrNearestEntry)
{
    const CoreString names[] { "Sine", " saw ", "SAW" }, numbers[] { "1", "2", " 4.5 dB" };

    EXPECT_EQ (indexInList ("Saw  ", names), 1);
    EXPECT_EQ (indexInList ("sa", names), 0);
    EXPECT_EQ (indexInList ("sa", names, false, true), -1);
    EXPECT_EQ (indexInList ("3.25", numbers, true), 1);
    EXPECT_EQ (indexInList ("3.3", numbers, true), 2);
    EXPECT_EQ (indexInList ("3", {}, true, true), -1);
}
} // namespace
} // namespace vorlan
