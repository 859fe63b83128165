// Saving and extracting, neither of which may destroy what was there.
#include "tests/engine/storage/container_fixture.h"

#include <filesystem>

namespace vorlan
{
namespace
{
using namespace test;
using namespace std::string_literals;
using Saving = ContainerFixture;
using Extracting = ContainerFixture;
} // namespace

TEST_F (Saving, oneChangedItemKeepsTheRestOfItsFile)
{
    Contents contents { { "Programs/a.xml", "short" },
                        { "b", std::string (500, 'b') },
                        { "c", noise (500) } };
    const auto path = store (imageOf (contents));
    ASSERT_TRUE (files.loadFile (path));
    files.openItem ("never filled");

    // The second time the unread entries lie elsewhere than when they were loaded.
    for (const auto type : { ContainerType::type3, ContainerType::type1 })
    {
        put ("programs/A.XML", contents[0].second += noise (100));
        ASSERT_TRUE (files.save (path, type));
        EXPECT_EQ (contentsOfFile (path), contents);
    }
    EXPECT_EQ (textOf (files, "b"), contents[1].second);
}

TEST_F (Saving, anObjectFollowsItsFileWhenAnotherHasSavedOverIt)
{
    const auto path = store (imageOf ({ { "a", "AAAA" }, { "b", "BBBB" }, { "c", "CCCC" } }));
    ASSERT_TRUE (files.loadFile (path));

    // At each old address there now is a sound record of another item.
    store (imageOf ({ { "b", "BBBB" }, { "a", "aaaa" }, { "d", "DDDD" } }));
    EXPECT_EQ (textOf (files, "a"), "aaaa");
    EXPECT_EQ (textOf (files, "b"), "BBBB");
    EXPECT_EQ (textOf (files, "c"), kMissing);
}

TEST_F (Saving, aDamagedEntryIsCopiedAsItIs)
{
    auto image = imageOf ({ { "damaged", "data" }, { "sound", "more" } });
    image[28] = 'D';
    ASSERT_TRUE (files.loadFile (store (image)));

    ByteWriter copy;
    ASSERT_TRUE (files.save (copy));
    EXPECT_EQ (copy.bytes(), image);
}

TEST_F (Saving, whatCannotBeSavedWholeIsNotSavedAtAll)
{
    const auto target = folder.write ("target", "as it was");
    for (const auto* name : { "a<b", "a>b" })
    {
        files.clear();
        put (name, "data");
        EXPECT_FALSE (files.save (target)) << name;
    }

    files.clear();
    const auto source = store (imageOf ({ { "A", "a" } }));
    ASSERT_TRUE (files.loadFile (source));
    EXPECT_FALSE (files.save (folder.path ("no such folder/target")));

    ByteWriter closed;
    closed.close();
    EXPECT_FALSE (files.save (closed));

    ASSERT_TRUE (std::filesystem::remove (source));
    EXPECT_FALSE (files.save (target));
    EXPECT_EQ (folder.read ("target"), "as it was");
}

TEST_F (Extracting, onlyItemsThatHoldDataAreWritten)
{
    ASSERT_TRUE (files.loadFile (store (imageOf ({ { "unread.bin", "1" }, { "unloaded.wav", "2" } }))));
    ASSERT_TRUE (files.loadItemFile (files.openItem ("unloaded.wav")));
    files.unloadItemsOfType (".WAV");
    folder.write ("opened.bin", "on disk");
    files.openItem ("opened.bin");
    put ("New\\Deep/..data..bin", noise (300));
    put ("empty.bin", "");

    EXPECT_TRUE (files.extractAll (false));
    EXPECT_EQ (folder.read ("New/Deep/..data..bin"), noise (300));
    EXPECT_EQ (folder.read ("opened.bin"), "on disk");
    EXPECT_TRUE (folder.holds ("empty.bin"));
    EXPECT_FALSE (folder.holds ("unread.bin"));
    EXPECT_FALSE (folder.holds ("unloaded.wav"));
}

TEST_F (Extracting, documentsAreWrittenInTheFormAskedFor)
{
    const auto program = "<PROGRAM><NAME>Lead</NAME></PROGRAM>"s;
    put ("lead.xml", program);
    put ("lead.txt", program);
    put ("broken.xml", "</PROGRAM>");
    put ("plain.xml", "no tags");

    ASSERT_TRUE (files.extractAll (false));
    EXPECT_TRUE (folder.read ("lead.xml").starts_with (texts::xmlDeclaration));
    EXPECT_TRUE (
        folder.read ("lead.xml").ends_with ("\r\n<PROGRAM>\r\n  <NAME> Lead </NAME>\r\n</PROGRAM>\r\n"));

    ASSERT_TRUE (files.extractAll (true));
    CoreXml_ written;
    ASSERT_NE (written.loadFile (folder.path ("lead.xml")), nullptr);
    EXPECT_TRUE (written.isJson());
    EXPECT_EQ (written.root()->findChild ("PROGRAM")->getText ("NAME"), "Lead");

    EXPECT_EQ (folder.read ("lead.txt"), program);
    EXPECT_EQ (folder.read ("broken.xml"), "</PROGRAM>");
    EXPECT_EQ (folder.read ("plain.xml"), "no tags");
}

TEST_F (Extracting, aNameThatLeadsOutOfTheFolderIsRefusedAlone)
{
    files.setBaseFolder (folder.path ("base/"));
    for (const auto* name :
         { "../out", "..\\out", "a/../../out", "a/..", ".. /out", "/out", "\\out", "C:out", "C:/out", "" })
    {
        files.clear();
        put (name, "hostile");
        put ("good", name);
        EXPECT_FALSE (files.extractAll (false)) << name;
        EXPECT_EQ (folder.read ("base/good"), name);

        const std::filesystem::recursive_directory_iterator everything (folder.path());
        EXPECT_EQ (std::distance (begin (everything), end (everything)), 2) << name;
    }
}
} // namespace vorlan
