// Containers for tests.
#include "tests/engine/storage/container_fixture.h"

#include "tests/engine/runtime/numbers/bitwise_checksum.h"

#include <algorithm>
#include <random>

namespace test
{
using namespace vorlan;

// Makes containers for the storage tests and reads them back. imageOf lets the engine write one,
// while handMadeImage and tableWith put the bytes together themselves, so that a test can state
// things in the table that the engine might not write. An image is loaded from memory by loadImage
// or from disk through store, and contentsOf then lists names and data in stored order for
// comparison.
std::string noise (std::size_t size, unsigned seed)
{
    std::string bytes (size, '\0');
    std::ranges::generate (bytes, [random = std::mt19937 (seed)]() mutable { return char (random()); });
    return bytes;
}

std::string littleEndian (std::uint64_t number, int bytes)
{
    std::string result;
    // The shift is by 8 * i bits, so 300 in two bytes is 0x2C, 0x01. More than eight bytes would
    // shift beyond the number's width.
    for (int i = 0; i < bytes; ++i)
        result += char (number >> 8 * i);
    return result;
}

std::string imageOf (const Contents& contents, ContainerType type)
{
    CoreFsys files (CoreRef<CorePool>::make());
    for (const auto& [name, data] : contents)
        files.setItemData (name, data);

    ByteWriter writer;
    // A failed save is reported, but the helper goes on and returns what was written.
    EXPECT_TRUE (files.save (writer, type));
    return std::string (writer.bytes());
}

std::string handMadeImage (std::string_view storedBytes, std::string_view tableText)
{
    // The header takes 8 + 8 + 4 + 4 = 24 bytes, which is why the record lies at 24. The first
    // number is where the table begins: with five stored bytes and their checksum of four, that is
    // 33.
    const auto header = "Vorlan2 " + littleEndian (24 + 4 + storedBytes.size(), 8)
                        + littleEndian (tableText.size(), 4) + littleEndian (bitwiseChecksum (tableText), 4);
    return (header + littleEndian (bitwiseChecksum (storedBytes), 4)).append (storedBytes).append (tableText);
}

std::string tableWith (std::string_view furtherKeys)
{
    return "<TOC><ITEM><ENTRY>A</ENTRY><ADDRESS>24</ADDRESS>" + std::string (furtherKeys) + "</ITEM></TOC>";
}

bool loadImage (CoreFsys& files, const CoreRef<CorePool>& pool, std::string_view image)
{
    const auto parent = CoreFsys::constructBare (pool);
    parent->setItemData ("image", image);
    return files.load ("image", texts::none, false, parent);
}

std::string textOf (const CoreFsys& files, std::string_view name)
{
    return files.readItemText (name).value_or (kMissing).text();
}

Contents contentsOf (CoreFsys& files)
{
    Contents contents;
    for (int index = 0; index < files.itemCount(); ++index)
    {
        const auto name = files.itemName (index);
        const auto id = files.openItem (name);
        contents.emplace_back (name.text(),
                               files.loadItemFile (id) ? files.itemBytes (id) : std::string_view (kMissing));
    }
    return contents;
}

Texts textsIn (const CoreNodeList<CoreString>& list)
{
    Texts texts;
    list.forEach ([&] (const CoreString& text) { texts.push_back (text.text()); });
    return texts;
}

std::string ContainerFixture::store (std::string_view image) const
{
    // Some file systems flush a file to the disk when it was truncated and written again, which is slow. They
    // don't do that for a new file.
    platform::deleteFile (folder.path ("stored.v2s"));
    return folder.write ("stored.v2s", image);
}

ItemId ContainerFixture::put (std::string_view name, std::string_view data)
{
    EXPECT_TRUE (files.setItemBytes (name, data.data(), data.size()));
    return files.openItem (name);
}

std::string ContainerFixture::take (ItemId id, int count)
{
    std::string bytes (std::size_t (count), '?');
    // Cuts the buffer to the number of bytes that were read. If that number were too high,
    // question marks would remain in the result.
    bytes.resize (std::size_t (files.readItem (id, bytes.data(), count)));
    return bytes;
}

Contents ContainerFixture::contentsOfFile (std::string_view path) const
{
    // A new reader sees what is in the file, not what the fixture's own container still holds in
    // memory.
    CoreFsys reader (pool);
    EXPECT_TRUE (reader.loadFile (path)) << path;
    return contentsOf (reader);
}
} // namespace test
