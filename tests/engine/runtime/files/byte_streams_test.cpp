// Open files, byte writers and base64.
#include "engine/runtime/files/base64.h"
#include "engine/runtime/files/byte_writer.h"
#include "engine/runtime/files/open_file.h"

#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

namespace vorlan
{
using namespace std::string_view_literals;

TEST (OpenFile, readsWhatIsThereAndKeepsItsPlaceWhenAskedItsSize)
{
    const test::TemporaryFolder folder;
    OpenFile file (folder.write ("digits", "0123456789"), "rb");
    char bytes[8] {};

    EXPECT_TRUE (file.seek (-3, SEEK_END));
    EXPECT_EQ (file.size(), 10);
    EXPECT_EQ (file.tell(), 7);
    EXPECT_EQ (file.read (bytes, -1), 0);
    EXPECT_EQ (file.read (bytes, 7), 3);
    EXPECT_STREQ (bytes, "789");
    EXPECT_FALSE (file.seek (-1));

    EXPECT_TRUE (file.close());
    EXPECT_EQ (file.read (bytes, 1), 0);
    EXPECT_EQ (file.size(), -1);
    EXPECT_FALSE (file.seek (0) || file.write (bytes, 1) || file.flush() || file.close());
}

TEST (ByteWriter, collectsInMemoryUntilClosed)
{
    ByteWriter writer;
    EXPECT_EQ (writer.write ("a\0c", 3), 1);
    EXPECT_EQ (writer.write ("de"), 1);
    EXPECT_EQ (writer.bytes(), "a\0cde"sv);

    EXPECT_TRUE (writer.close());
    EXPECT_EQ (writer.write ("f"), -1);
    EXPECT_EQ (writer.size(), 0u);
}

TEST (ByteWriter, writesToAFileThatItMayShare)
{
    const test::TemporaryFolder folder;
    const auto file = CoreRef<OpenFile>::make (folder.path ("out"), "wb");
    ByteWriter writer (file);

    EXPECT_EQ (writer.write ("a\n\0"sv), 1);
    EXPECT_TRUE (writer.close());
    EXPECT_EQ (folder.read ("out"), "a\n\0"sv);
    EXPECT_TRUE (file->isOpen());
}

TEST (ByteWriter, reportsAFileThatTakesNothing)
{
    const test::TemporaryFolder folder;
    ByteWriter writer (CoreRef<OpenFile>::make (folder.write ("in", "old"), "rb"));
    EXPECT_EQ (writer.write ("new"), 0);

#ifndef _WIN32
    ByteWriter toFullDisk (CoreRef<OpenFile>::make ("/dev/full", "wb"));
    EXPECT_EQ (toFullDisk.write ("only buffered so far"), 1);
    EXPECT_FALSE (toFullDisk.close());
#endif
}

TEST (Base64, decodesUpToTheFirstForeignCharacter)
{
    const std::pair<std::string_view, std::string_view> cases[] {
        { "TWFu", "Man" },
        { "TWE=", "Ma" },
        { "TQ==TWFu", "M" },
        { "TWFu\r\nTWFu", "Man" },
        { "TWFuT", "Man" },
        { "TWE\xe9TWFu", "Ma" },
        { "+/8AAHo5", "\xfb\xff\0\0z9"sv },
        { "", "" },
    };
    for (const auto& [characters, bytes] : cases)
    {
        const auto input = CoreRef<ByteWriter>::make();
        input->write (characters);
        EXPECT_EQ (decodeBase64Bytes (input)->bytes(), bytes) << characters;
    }
}
} // namespace vorlan
