// Reading the values of a RAW vector from CSV lists and audio files.
#include "engine/stages/vectors/raw_vector_file.h"
#include "tests/support/mutation_fuzzer.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

#include <cmath>

namespace vorlan
{
namespace
{
using Values = std::vector<double>;

struct RawVectorFiles : testing::Test
{
    Values load (std::string_view name)
    {
        const auto count = file.load (name);
        EXPECT_EQ (count, std::ssize (file.values()));
        return { file.values().begin(), file.values().end() };
    }

    test::TemporaryFolder folder;
    CoreRef<CorePool> pool = CoreRef<CorePool>::make();
    RawVectorFile file { pool, CoreRef<CoreFsys>::make (pool, folder.path()) };
};

TEST_F (RawVectorFiles, readNumbersThatEndWithASemicolon)
{
    // Under one name: a file that has been edited is read as it is now.
    for (auto& [text, values] : { std::pair ("0.5;1;\n-0.25;0;\n", Values { 0.5, 1, -0.25, 0 }),
                                  { "1;2;3", { 1, 2 } },
                                  { "1,5;\r\n 2\n5;;x;", { 1, 25, 0, 0 } },
                                  { "inf;nan;1e999;4;", { 0, 0, 0, 4 } },
                                  { "", {} } })
    {
        folder.write ("list.Csv", text);
        EXPECT_EQ (load ("list.Csv"), values) << text;
    }
    EXPECT_EQ (load ("missing.csv"), Values());
}

TEST_F (RawVectorFiles, readTheSecondChannelOfAnAudioFileAsItIs)
{
    using namespace std::string_view_literals;
    folder.write ("two frames at 8 kHz.wav", "RIFF\x2c\0\0\0WAVE"
                                             "fmt \x10\0\0\0\1\0\2\0\x40\x1f\0\0\0\x7d\0\0\4\0\x10\0"
                                             "data\x08\0\0\0\0\x10\0\x40\0\x10\0\xe0"sv);
    EXPECT_EQ (load ("two frames at 8 kHz.wav"), (Values { 0.5, -0.25 }));

    EXPECT_THROW (file.load ("missing.wav"), CoreAnsx);
    EXPECT_EQ (file.count(), 0);
}

TEST (Fuzz, csvListsGiveAFiniteValueForEachSemicolon)
{
    const auto pool = CoreRef<CorePool>::make();
    test::fuzz (
        { { "0.5;1;\n-0.25;0;", "1e-3;\r\n 2,5;;7" }, { ";", "\n", "inf", "nan(", "e308", "0x1p", "-" } },
        [&] (const std::string& text)
        {
            const auto values = readCsvValues (text, pool);
            EXPECT_EQ (values.size(), std::ranges::count (text, ';'));
            for (const auto value : values.all())
                EXPECT_TRUE (std::isfinite (value));
        });
}
} // namespace
} // namespace vorlan
