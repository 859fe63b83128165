// The scrolling list of status lines.
#include "engine/runtime/log/message_lines.h"
#include "tests/engine/runtime/threads/on_threads.h"

#include <gtest/gtest.h>

#include <array>

namespace vorlan
{
// Two lines of at most four characters. The array starts out as "old" to show that copyLines also
// overwrites the entries that have no line yet.
TEST (MessageLines, scrollsWhenFullAndCutsInFrontOfTheLastCharacter)
{
    MessageLines messages (2, 4);
    std::array<CoreString, 2> copy { "old", "old" };

    messages.addLine ("one");
    messages.copyLines (copy);
    EXPECT_EQ (copy, (std::array<CoreString, 2> { "one", "" }));

    messages.addLine ("four");
    // Eight characters are too many: the last one is dropped and the four in front of it stay,
    // "defg". "four" fits and is kept whole.
    messages.addLine ("abcdefgh");
    messages.copyLines (copy);
    EXPECT_EQ (copy, (std::array<CoreString, 2> { "four", "defg" }));
    // An index past the last line gives an empty text.
    EXPECT_EQ (messages.line (2), "");

    messages.clear();
    messages.addLine ("new");
    EXPECT_EQ (messages.line (0), "new");
    EXPECT_EQ (messages.line (1), "");
}

TEST (MessageLines, aReaderSeesOnlyWholeLines)
{
    // The two differ in letter and length, so a half replaced line would match neither. Having
    // added a line itself, the thread may not see an empty one either.
    const std::string lines[] = { std::string (40, 'a'), std::string (60, 'b') };
    MessageLines messages (1, 256);
    test::onThreads (2,
                     [&] (int thread)
                     {
                         for (int round = 0; round < 2000; ++round)
                         {
                             messages.addLine (lines[thread]);
                             const auto seen = messages.line (0);
                             ASSERT_TRUE (seen == lines[0] || seen == lines[1]);
                         }
                     });
}
} // namespace vorlan
