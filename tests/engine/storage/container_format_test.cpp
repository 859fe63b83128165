// The bytes of a container: what is written, what is read, and what is refused.
#include "engine/storage/container_tools.h"
#include "tests/engine/documents/dialect_spelling.h"
#include "tests/engine/runtime/numbers/bitwise_checksum.h"
#include "tests/engine/storage/container_fixture.h"

namespace vorlan
{
namespace
{
using namespace test;
using namespace std::string_literals;
using ContainerFormat = ContainerFixture;

// Pins the stored form of a container byte by byte and shows what a reader turns away. Images come
// from imageOf, which writes real ones, or from handMadeImage, which joins given data to a given
// table so that the table can lie. They are loaded from a file or from memory and their items
// compared. A bad header or table fails at loading, whereas a bad record shows only when its item
// is read.
const Contents kFortyLetters { { "A.TXT", std::string (40, 'a') } };
const auto kFortyLettersCompressed = "\x28\x00\x61\x9A\x01\x00"s;
// The header takes 24 bytes, then come a four-byte checksum and the 6 compressed bytes. The table
// therefore starts at 24 + 4 + 6 = 34, which is 0x22, and its 106 characters are the 0x6A after
// that.
const auto kKnownImage = "Vorlan2 \x22\0\0\0\0\0\0\0\x6A\0\0\0\xE9\x98\xE3\xE8\xCC\x9E\x3D\xF7"s
                         + kFortyLettersCompressed
                         + "<TOC><ITEM><ENTRY> A.TXT </ENTRY><ADDRESS> 24 </ADDRESS><DIM> 40 </DIM><COMPDIM> "
                           "6 </COMPDIM></ITEM></TOC>";

// Puts new bytes over a header field and makes the checksum at 40 agree, so that a refusal must
// come from the field itself. This suits only the 44-byte headers, and the field must lie wholly
// below 40.
std::string withHeaderField (std::string image, std::size_t offset, const std::string& bytes)
{
    image.replace (offset, bytes.size(), bytes);
    return image.replace (40, 4, littleEndian (bitwiseChecksum (image.substr (0, 40)), 4));
}
} // namespace

TEST_F (ContainerFormat, theKnownImageIsWrittenAndReadsBack)
{
    ASSERT_EQ (kKnownImage.size(), 140u);
    EXPECT_EQ (imageOf (kFortyLetters), kKnownImage);
    EXPECT_EQ (contentsOfFile (store (kKnownImage)), kFortyLetters);
}

TEST_F (ContainerFormat, noChangedByteAndNoCutGoesUnnoticed)
{
    // Loading alone would not do, because damage to a record comes to light only when the item is
    // read. A new reader for each image keeps earlier items from answering.
    const auto readsAnItem = [this] (std::string_view image)
    {
        CoreFsys reader (pool);
        return loadImage (reader, pool, image) && reader.readItemText (reader.itemName (0));
    };

    for (const auto type : kAllTypes)
    {
        const auto good = imageOf (kFortyLetters, type);
        ASSERT_TRUE (readsAnItem (good));
        for (std::size_t at = 0; at < good.size(); ++at)
        {
            EXPECT_FALSE (readsAnItem (good.substr (0, at))) << "type " << int (type) << " cut at " << at;
            // For type1 all 255 changes of a byte are tried, for the others eight: 1, 33, 65 and
            // so on to 225. Zero is left out, as it would change nothing.
            for (int change = 1; change < 256; change += type == ContainerType::type1 ? 1 : 32)
            {
                auto changed = good;
                changed[at] ^= char (change);
                ASSERT_FALSE (readsAnItem (changed))
                    << "type " << int (type) << " byte " << at << " ^ " << change;
            }
        }
    }
}

TEST_F (ContainerFormat, everyTypeCarriesAnyData)
{
    const Contents contents { { "z/Noise.wav", noise (70000) },
                              { "empty", "" },
                              { "Zeros", std::string (200000, '\0') },
                              { "gr\xC3\xBC\xC3\x9F \"&\" \\ 1", "x" } };

    for (const auto type : kAllTypes)
    {
        const auto image = imageOf (contents, type);
        EXPECT_LT (image.size(), 70000u + 11000u);
        EXPECT_EQ (contentsOfFile (store (image)), contents) << int (type);
        EXPECT_EQ (contentsOfFile (store (imageOf ({}, type))), Contents()) << int (type);
    }
}

// Only its size marks a record as compressed, and one of these compresses to exactly its own size.
TEST_F (ContainerFormat, dataThatCompressionNeitherShrinksNorGrowsComesBack)
{
    Contents contents;
    // Items grow from 20 to 39 bytes, one letter at a time, so the gain from the run rises in
    // small steps. If the writer kept a compressed form of equal size, the reader would take it
    // for plain data.
    for (std::size_t run = 0; run < 20; ++run)
        contents.emplace_back ("run of " + std::to_string (run), std::string (run, 'a') + noise (20));
    EXPECT_EQ (contentsOfFile (store (imageOf (contents))), contents);
}

TEST_F (ContainerFormat, theLongerHeadersHaveTheirFieldsInPlace)
{
    struct Case
    {
        ContainerType type;
        std::string signature;
        std::size_t size;
    };
    for (const auto& c : { Case { ContainerType::type2, "V4ffsng ", 28 },
                           { ContainerType::type3, "Vorlan4 ", 44 },
                           { ContainerType::type4, "Vor4__2 ", 44 } })
    {
        const auto image = imageOf ({ { "A", "x" }, { "B", "y" } }, c.type);
        const auto plainTable = "<TOC><ITEM><ENTRY> A </ENTRY><ADDRESS> nn </ADDRESS><DIM> 1 </DIM></ITEM>"
                                "<ITEM><ENTRY> B </ENTRY><ADDRESS> nn </ADDRESS><DIM> 1 </DIM></ITEM></TOC>"s;
        // Each record is a four-byte checksum and one letter, so the two take 10 bytes. The table
        // starts at 38 or 54 and runs to the end of the image.
        const auto table = image.substr (c.size + 10);
        EXPECT_LT (table.size(), plainTable.size());

        auto expected = c.signature + littleEndian (c.size + 10, 8) + littleEndian (table.size(), 4)
                        + littleEndian (bitwiseChecksum (table), 4) + littleEndian (plainTable.size(), 4);
        if (c.size == 44)
        {
            // Up to here expected holds 28 bytes. The image size and the item count bring it to
            // 40, exactly what the checksum added next has to cover.
            expected += littleEndian (image.size(), 8) + littleEndian (2, 4);
            expected += littleEndian (bitwiseChecksum (expected), 4);
        }
        expected += littleEndian (bitwiseChecksum ("x"), 4) + "x";
        EXPECT_EQ (image.substr (0, expected.size()), expected) << c.signature;
    }
}

TEST_F (ContainerFormat, totalsThatAreWrongAreRefusedThoughTheirChecksumIsRight)
{
    const auto good = imageOf (kFortyLetters, ContainerType::type3);
    EXPECT_FALSE (files.loadFile (store (withHeaderField (good, 28, littleEndian (good.size() + 1, 8)))));
    EXPECT_FALSE (files.loadFile (store (withHeaderField (good, 28, littleEndian (good.size() - 1, 8)))));
    EXPECT_FALSE (files.loadFile (store (withHeaderField (good, 36, littleEndian (2, 4)))));
    // Start plus length wraps around here: a table of 100 bytes would seem to end at 91, well
    // inside the image.
    EXPECT_FALSE (files.loadFile (store (withHeaderField (good, 8, littleEndian (UINT64_MAX - 8, 8)))));
    // Bytes after the stated end are allowed. This also shows that withHeaderField by itself does
    // not make an image unreadable.
    EXPECT_TRUE (files.loadFile (store (withHeaderField (good, 36, littleEndian (1, 4)) + "padding")));
}

TEST_F (ContainerFormat, aTableThatPointsOutsideOrIsNoTableLeavesTheObjectAsItWas)
{
    put ("A", "before");
    const auto goodItemThenBad = "<TOC><ITEM><ENTRY>A</ENTRY><ADDRESS>24</ADDRESS><DIM>4</DIM></ITEM>"
                                 "<ITEM><ADDRESS>24</ADDRESS><DIM>4</DIM></ITEM></TOC>"s;

    // Some numbers would look right after narrowing or wrapping. 4294967300 is 2^32 + 4 and
    // becomes 4 in 32 bits, and 18446744073709551612 plus the 4 checksum bytes wraps to 0. In
    // goodItemThenBad the sound first item must not be taken over either.
    for (const auto& table : { tableWith (""), tableWith ("<DIM>-1</DIM>"), tableWith ("<DIM>4x</DIM>"),
                               tableWith ("<DIM>999</DIM>"), tableWith ("<DIM>4294967300</DIM>"),
                               tableWith ("<DIM>4</DIM><COMPDIM>999</COMPDIM>"),
                               tableWith ("<DIM>2147483648</DIM><COMPDIM>4</COMPDIM>"),
                               tableWith ("<DIM>4</DIM><ADDRESS>18446744073709551612</ADDRESS>"),
                               goodItemThenBad, "<OTHER></OTHER>"s, "</TOC>"s, "0"s, "$091@0"s })
    {
        EXPECT_FALSE (files.loadFile (store (handMadeImage ("data", table)))) << table;
        EXPECT_EQ (contentsOf (files), (Contents { { "A", "before" } })) << table;
    }
}

TEST_F (ContainerFormat, aRecordThatLiesAboutItsSizeIsMissingAndTakesNoMemory)
{
    struct Case
    {
        std::string stored;
        const char* keys;
    };
    // The known 6 bytes give 40 letters, so a DIM of 41 or 39 is one off either way. The last case
    // claims 2^30 bytes from 6, which must not be requested from the pool on trust.
    for (const auto& c : { Case { kFortyLettersCompressed, "<DIM>41</DIM><COMPDIM>6</COMPDIM>" },
                           { kFortyLettersCompressed, "<DIM>39</DIM><COMPDIM>6</COMPDIM>" },
                           { "\x29\x00\x61\x9A\x01\x00"s, "<DIM>41</DIM><COMPDIM>6</COMPDIM>" },
                           { "\x80\x80\x80\x80\x04\x00"s, "<DIM>1073741824</DIM><COMPDIM>6</COMPDIM>" } })
    {
        ASSERT_TRUE (files.loadFile (store (handMadeImage (c.stored, tableWith (c.keys)))));
        EXPECT_EQ (textOf (files, "A"), kMissing) << c.keys;
    }
    EXPECT_LT (pool->peakRequest(), 1000);
}

TEST_F (ContainerFormat, anEncipheredItemIsMissingAndIsNeverSavedAway)
{
    const auto image = handMadeImage ("data", tableWith ("<DIM>4</DIM><CRYPTED>1</CRYPTED><KEY>7</KEY>"));
    const auto path = store (image);
    EXPECT_FALSE (files.load (path, "A"));
    ASSERT_TRUE (files.loadFile (path));
    EXPECT_FALSE (files.hasItem ("A"));
    EXPECT_EQ (textOf (files, "A"), kMissing);

    CoreNodeList<CoreString> listed;
    listContainerItemsOfType (pool, path, "", listed);
    EXPECT_EQ (textsIn (listed), Texts());

    // The item cannot be read, so saving over its own file would lose it. The save has to fail
    // before the file is touched.
    EXPECT_FALSE (files.save (path));
    EXPECT_EQ (folder.read ("stored.v2s"), image);

    ASSERT_TRUE (
        files.load (store (handMadeImage ("data", tableWith ("<DIM>4</DIM><CRYPTED>0</CRYPTED>"))), "A"));
    EXPECT_EQ (textOf (files, "A"), "data");
}

TEST_F (ContainerFormat, aTableInAScrambledDialectIsRead)
{
    // End tags carry no name here, and the last three close DIM, ITEM and TOC. The prefix is
    // joined on afterwards, so inDialect does not rewrite it.
    const auto table = inDialect (2, "<TOC><ITEM><ENTRY>A<<><ADDRESS>24<<><DIM>4<<><<><<>");
    EXPECT_EQ (contentsOfFile (store (handMadeImage ("data", "$020@" + table))),
               (Contents { { "A", "data" } }));
}

TEST_F (ContainerFormat, anImageIsAppendedToWhatItsWriterHolds)
{
    put ("A.TXT", kFortyLetters[0].second);

    ByteWriter writer;
    writer.write ("before");
    ASSERT_TRUE (files.save (writer));
    // Addresses count from the start of the image, not of the writer: the record stays at 24 and
    // the table at 34, though six bytes stand before them.
    EXPECT_EQ (writer.bytes(), "before" + kKnownImage);
}

TEST_F (ContainerFormat, anAnnouncementFitsADatagramAndComesBackWhole)
{
    const std::pair<std::string, std::string> keys[] = {
        { "V4DISCOVERYSERVERNAME", "Studio-Rack" }, { "V4DISCOVERYSERVERNAMESUFFIX", "_17" },
        { "V4SERVERADDRESS", "192.168.10.204" },    { "V4SERVERPORT", "43071" },
        { "PAYLOAD", "x9Qf7Lk2Zp0Wm4c" },           { "ALIVE", "-1" }
    };
    CoreXml_ document;
    std::size_t characters = 0;
    for (const auto& [key, value] : keys)
    {
        document.setAtPath ({ "ROOT", key }, CoreNode::fromText (value), true);
        characters += value.size();
    }
    ASSERT_EQ (characters, 50u);
    // The closing zero belongs to the data and is counted in the size that unpacking returns.
    const auto announcement = document.toText (false, false).text() + "\0"s;

    ByteWriter image;
    ASSERT_TRUE (packContainerImage (pool, announcement, image, "ROOT"));
    EXPECT_LT (image.size(), 400u);

    std::string_view data;
    CoreString name;
    EXPECT_EQ (files.unpackContainerImage (image.bytes(), data, name), std::ssize (announcement));
    EXPECT_EQ (data, announcement);
    EXPECT_EQ (name, "ROOT");

    for (const auto& unreadable :
         { ""s, "hello"s, imageOf ({}), std::string (image.bytes()).replace (30, 1, "!") })
        EXPECT_LE (files.unpackContainerImage (unreadable, data, name), 0);
}

TEST_F (ContainerFormat, anImageGivesItsFirstItemWhichOutlivesIt)
{
    // One is stored as it is, one compressed.
    for (const auto& first : { noise (50), std::string (50, 'a') })
    {
        auto image = imageOf ({ { "A", first }, { "B", "second" } });
        std::string_view data;
        CoreString name;
        EXPECT_EQ (files.unpackContainerImage (image, data, name), 50);

        // Overwriting the image shows that data does not point into it. The noise matters most,
        // since it is stored as it is and could have been handed out in place.
        std::ranges::fill (image, '?');
        EXPECT_EQ (data, first);
        EXPECT_EQ (contentsOf (files), (Contents { { "A", first } }));
    }
}
} // namespace vorlan
