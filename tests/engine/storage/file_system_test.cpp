// Finding, loading and reading items.
#include "engine/storage/container_tools.h"
#include "tests/engine/storage/container_fixture.h"

#include <filesystem>

namespace vorlan
{
namespace
{
using namespace test;
using namespace std::string_literals;
using FileSystem = ContainerFixture;
} // namespace

// Follows items from lookup through loading, reading and streaming to release. A name is turned
// into an id by openItem, and the id then serves for the bytes, the text and the stream. An item's
// data may come from a loose file below the base folder, from an entry of a loaded container, or
// from memory where it was set. What is held, and who may release it, depends on which call
// brought it in, so many tests differ only in the order of their calls.
TEST_F (FileSystem, anEntryAnswersToItsNameWithMoreOrFewerFolders)
{
    ASSERT_TRUE (files.loadFile (store (imageOf ({ { "Programs/lead.xml", "lead" },
                                                   { "k1.wav", "bare" },
                                                   { "Lead\\k1.wav", "in lead" },
                                                   { "B/k2.wav", "b" },
                                                   { "A/k2.wav", "a" },
                                                   { "X/Lead/k1.wav", "deep" } }))));

    // Case, slash direction and outer spaces do not count. An entry matches when its path is a
    // tail of the asked name or the other way round, in whole folder names, so XLead does not
    // match Lead. The longest match wins, as with X/Lead/k1.wav, and among equals the first
    // stored, so k2.wav gives b and not a.
    const Contents cases { { "LEAD.XML", "lead" },
                           { " programs\\LEAD.xml ", "lead" },
                           { "Data/Programs/lead.xml", "lead" },
                           { "k1.wav", "bare" },
                           { "Vectors/Lead/k1.wav", "in lead" },
                           { "Vectors/Pad/k1.wav", "bare" },
                           { "Vectors/XLead/k1.wav", "bare" },
                           { "Vectors/X/Lead/k1.wav", "deep" },
                           { "k2.wav", "b" },
                           { "ead.xml", kMissing },
                           { "grams/lead.xml", kMissing },
                           { "Other/lead.xml", kMissing } };
    for (const auto& [name, expected] : cases)
    {
        EXPECT_EQ (textOf (files, name), expected) << name;
        EXPECT_EQ (files.hasItem (name), expected != kMissing) << name;
    }
    EXPECT_EQ (files.openItem ("LEAD.XML"), files.openItem ("Programs/lead.xml"));
    EXPECT_EQ (files.itemCount(), 6);
}

TEST_F (FileSystem, looseAndNewItemsAnswerToTheirWholeNameOnly)
{
    folder.write ("Programs/lead.xml", "loose");
    const auto loose = files.openItem ("Programs/lead.xml");
    ASSERT_TRUE (files.loadItemFile (loose));
    put ("Programs/pad.xml", "new");

    EXPECT_EQ (files.openItem ("PROGRAMS\\LEAD.XML"), loose);
    EXPECT_FALSE (files.hasItem ("LEAD.XML"));
    EXPECT_FALSE (files.hasItem ("pad.xml"));
    // A name that matches nothing still gets an id of its own, for an item without data. Asking
    // hasItem afterwards must not take that item for a real one.
    EXPECT_NE (files.openItem ("LEAD.XML"), loose);
    EXPECT_FALSE (files.hasItem ("LEAD.XML")) << "an empty item is not there yet";
}

TEST_F (FileSystem, aLooseFileIsHeldOnlyOnceItIsLoaded)
{
    folder.write ("Sub/a.bin", "one\0two"s);
    const auto id = files.openItem ("sub\\A.BIN");
    EXPECT_TRUE (files.hasItem ("sub/a.bin"));
    // The text ends at the first zero byte. Reading it this way holds nothing, so the item is
    // still empty by its id.
    EXPECT_EQ (textOf (files, "sub/a.bin"), "one");
    EXPECT_EQ (files.itemBytes (id), "");
    EXPECT_EQ (files.itemText (id), "");

    folder.write ("Sub/a.bin", "three\0four"s);
    ASSERT_TRUE (files.loadItemFile (id));
    folder.write ("Sub/a.bin", "five");
    // The file now says five, but data already held is not read again.
    ASSERT_TRUE (files.loadItemFile (id));
    EXPECT_EQ (files.itemBytes (id), "three\0four"s);
    EXPECT_EQ (files.itemText (id), "three");

    folder.write ("spelled", "as asked");
    // The item is first opened with a tab before its name, and the plain name must still reach the
    // file.
    files.openItem ("\tspelled");
    EXPECT_EQ (textOf (files, "spelled"), "as asked");

    EXPECT_FALSE (files.loadItemFile (files.openItem ("absent")));
    EXPECT_FALSE (files.loadItemFile (files.openItem ("Sub")));
}

TEST_F (FileSystem, theBaseFolderCountsWhenAFileIsReadAndSurvivesClearing)
{
    folder.write ("AddOn/knob.png", "knob");
    const auto id = files.openItem ("knob.png");
    // The id was made before this folder was set, so the path must be put together at loading and
    // not at opening.
    files.setBaseFolder (folder.path ("AddOn/"));
    ASSERT_TRUE (files.loadItemFile (id));

    files.setBaseFolder (folder.path());
    // There is no knob.png directly in this folder, so the answer can come only from the data
    // held.
    EXPECT_EQ (textOf (files, "knob.png"), "knob");

    files.clear();
    EXPECT_EQ (files.baseFolder(), folder.path());
    EXPECT_FALSE (files.hasItem ("knob.png"));
    EXPECT_EQ (pool->allocated(), 0);

    put ("other", "data");
    EXPECT_EQ (files.itemBytes (id), "") << "an id from before must not find the new item";
}

TEST_F (FileSystem, theNameZeroIsNone)
{
    // A real container of this name lies in the folder, so the refusals below are due to the name
    // and not to an absent file.
    folder.write ("0", imageOf ({ { "A", "a" } }));
    const auto parent = CoreRef<CoreFsys>::make (pool, folder.path());

    EXPECT_FALSE (files.hasItem ("0"));
    EXPECT_EQ (textOf (files, "0"), kMissing);
    EXPECT_EQ (files.openItem ("0"), kNoItem);
    EXPECT_FALSE (files.openItemStream (kNoItem));
    EXPECT_FALSE (files.load ("0", "0", false, parent));
    EXPECT_FALSE (files.save ("0"));
    EXPECT_EQ (CoreFsys (pool, "0").baseFolder(), "");
}

TEST_F (FileSystem, loadingMergesAndKeepsHeldDataOnlyWhenAsked)
{
    const auto first =
        folder.write ("1.v2p", imageOf ({ { "held", "old" }, { "unread", "old" }, { "own", "old" } }));
    const auto second =
        folder.write ("2.v2v", imageOf ({ { "added", "new" }, { "UNREAD", "new" }, { "HELD", "new" } }));

    for (const bool keepLoaded : { false, true })
    {
        files.clear();
        ASSERT_TRUE (files.loadFile (first));
        const auto held = files.openItem ("held");
        // Reading the text makes this item a held one, while the entry named unread stays
        // untouched. Only the held one can be kept by keepLoaded.
        ASSERT_EQ (files.itemText (held), "old");

        ASSERT_TRUE (files.load (second, "0", keepLoaded));
        EXPECT_EQ (files.itemText (held), keepLoaded ? "old" : "new");
        // Replaced items keep their old places and take the new spelling, and new names go to the
        // end. With keepLoaded the held item keeps both its spelling and its data.
        EXPECT_EQ (contentsOf (files),
                   (Contents { { keepLoaded ? "held" : "HELD", keepLoaded ? "old" : "new" },
                               { "UNREAD", "new" },
                               { "own", "old" },
                               { "added", "new" } }));
    }
}

TEST_F (FileSystem, loadingFailsWithoutTheFileOrTheItemAskedFor)
{
    const auto path = store (imageOf ({ { "lead.xml", "lead" } }));
    put ("pad.xml", "is here, but not in the container");

    EXPECT_FALSE (files.loadFile (folder.path ("absent.v2p")));
    EXPECT_FALSE (files.loadFile (folder.path()));
    // The item must be in the container itself. The one already here does not count, and after the
    // failure nothing has been merged.
    EXPECT_FALSE (files.load (path, "pad.xml"));
    EXPECT_EQ (files.itemCount(), 1);
    EXPECT_TRUE (files.load (path, "Programs/LEAD.xml"));
}

TEST_F (FileSystem, aProgramInsideASetupIsReadThroughTheParent)
{
    const auto program = imageOf ({ { "Programs/lead.xml", "<PROGRAM><NAME>Lead</NAME></PROGRAM>" } });
    auto setup = CoreFsys::constructBare (pool);
    ASSERT_TRUE (setup->loadFile (store (imageOf ({ { "lead.v2p", program } }, ContainerType::type4))));

    const auto path = folder.path ("Programs/lead.v2p");
    // No such file is on disk. The setup holds it as lead.v2p, which the longer path finds by its
    // tail.
    EXPECT_FALSE (files.load (path, "lead.xml"));
    ASSERT_TRUE (files.load (path, "lead.xml", false, setup));
    // What was loaded must stay readable after the caller lets go of the setup.
    setup.reset();

    CoreXml_ document;
    const auto* root = files.loadItemDocument (document, "lead.xml");
    ASSERT_NE (root, nullptr);
    EXPECT_EQ (root->findChild ("PROGRAM")->getText ("NAME"), "Lead");

    EXPECT_EQ (files.loadItemDocument (document, "pad.xml"), nullptr);
    // A failed load empties the document, so a caller cannot mistake the earlier content for the
    // new.
    EXPECT_EQ (document.root(), nullptr);
}

TEST_F (FileSystem, whatTheParentLacksComesFromItsFolderOrFromThePath)
{
    const auto parent = CoreRef<CoreFsys>::make (pool, folder.path ("Data/"));
    folder.write ("Data/below.v2p", imageOf ({ { "A", "below" } }));

    ASSERT_TRUE (files.load ("below.v2p", "0", false, parent));
    EXPECT_EQ (textOf (files, "A"), "below");
    ASSERT_TRUE (files.load (store (imageOf ({ { "A", "at the path" } })), "0", false, parent));
    EXPECT_EQ (textOf (files, "A"), "at the path");
    // Looking in the parent must not leave an empty item behind in it.
    EXPECT_EQ (parent->itemCount(), 0);
}

TEST_F (FileSystem, entriesAreReadLateAndNoFileStaysOpen)
{
    const auto path = store (imageOf ({ { "small", "text" }, { "large", noise (100000) } }));
    ASSERT_TRUE (files.loadFile (path));
    EXPECT_EQ (files.itemText (files.openItem ("small")), "text");
    // Far less than the 100000 bytes of the large entry, so neither that entry nor the whole file
    // was read in.
    EXPECT_LT (pool->peakAllocated(), 1000);

    // On Windows a file that is still open can normally not be removed. Afterwards the text
    // already read is still there, while the large entry has lost its source.
    ASSERT_TRUE (std::filesystem::remove (path));
    EXPECT_EQ (contentsOf (files), (Contents { { "small", "text" }, { "large", kMissing } }));
}

TEST_F (FileSystem, streamsReadAlikeFromFilesEntriesAndHeldData)
{
    folder.write ("loose", "0123456789");
    ASSERT_TRUE (files.loadFile (store (imageOf ({ { "entry", "0123456789" } }))));
    put ("held", "0123456789");

    for (const auto* name : { "loose", "entry", "held" })
    {
        SCOPED_TRACE (name);
        const auto id = files.openItem (name);
        ASSERT_TRUE (files.openItemStream (id));
        EXPECT_EQ (take (id, 3), "012");
        EXPECT_TRUE (files.seekItem (id, 2, SEEK_CUR));
        EXPECT_EQ (take (id, 2), "56");

        // The position is 7 here: 3 read, 2 skipped, 2 read. Going back 8 would give -1, the next
        // two offsets overflow or turn negative, and 3 is no valid origin. Each failure must leave
        // the position at 7.
        EXPECT_FALSE (files.seekItem (id, -8, SEEK_CUR));
        EXPECT_FALSE (files.seekItem (id, INT64_MAX, SEEK_END));
        EXPECT_FALSE (files.seekItem (id, INT64_MIN, SEEK_SET));
        EXPECT_FALSE (files.seekItem (id, 0, 3));
        EXPECT_EQ (files.readItem (id, nullptr, -1), 0);
        EXPECT_EQ (files.tellItem (id), 7);

        EXPECT_TRUE (files.seekItem (id, -2, SEEK_END));
        EXPECT_EQ (take (id, 5), "89");
        EXPECT_EQ (files.tellItem (id), 10);
        // A place beyond the end is allowed, and reading there gives nothing. The offset needs
        // more than 32 bits.
        EXPECT_TRUE (files.seekItem (id, 1LL << 40));
        EXPECT_EQ (take (id, 5), "");

        // Opening an open stream again starts it from the beginning.
        ASSERT_TRUE (files.openItemStream (id));
        EXPECT_EQ (take (id, 1), "0");

        files.closeItemStream (id);
        // Data that was set stays after closing and counts as a stream at 0, whereas the other two
        // have nothing left to stand in.
        EXPECT_EQ (files.tellItem (id), name == "held"s ? 0 : -1);
    }
    EXPECT_FALSE (files.openItemStream (files.openItem ("absent")));
}

TEST_F (FileSystem, closingReleasesWhatTheStreamLoadedAndUnloadingTheRest)
{
    constexpr int size = 10000;
    ASSERT_TRUE (files.loadFile (store (imageOf ({ { "streamed.wav", noise (size) },
                                                   { ".WAV", noise (size) },
                                                   { "a.wav/other.csv", noise (size) } }))));
    // Whole division drops the small allocations beside the data, so the result counts items.
    const auto itemsHeld = [this] { return pool->allocated() / size; };

    ASSERT_TRUE (files.loadItemFile (files.openItem (".wav")));
    for (const auto* name : { "streamed.wav", ".wav", "other.csv" })
        ASSERT_TRUE (files.openItemStream (files.openItem (name)));
    EXPECT_EQ (itemsHeld(), 3);

    files.closeStreamsOfType (".WAV");
    // Only streamed.wav goes, because its stream brought it in. The item named .WAV was loaded on
    // its own before, and other.csv has the ending only in its folder.
    EXPECT_EQ (itemsHeld(), 2);
    files.unloadItemsOfType (".wav");
    EXPECT_EQ (itemsHeld(), 1);

    EXPECT_EQ (take (files.openItem ("other.csv"), size), noise (size));
    EXPECT_EQ (files.itemBytes (files.openItem ("streamed.wav")), noise (size));
}

TEST_F (FileSystem, dataSetWhileAStreamIsOpenOutlivesTheStream)
{
    ASSERT_TRUE (files.loadFile (store (imageOf ({ { "A", "stored" } }))));
    const auto id = files.openItem ("A");
    ASSERT_TRUE (files.openItemStream (id));
    // The new data is made from the item's own bytes, and closing the stream must not release it
    // as if the stream had loaded it.
    ASSERT_TRUE (files.setItemData ("A", files.itemBytes (id).substr (2)));
    files.closeItemStream (id);
    EXPECT_EQ (files.itemText (id), "ored");
}

TEST_F (FileSystem, aFileIsAddedUnderAnotherName)
{
    const auto first = folder.write ("first", "1"), second = folder.write ("second", "2");
    const auto id = files.addItemFile ("item", first, true);
    // With true, data already held wins over the file, so the text stays 1. With false the file
    // replaces it under the same id.
    EXPECT_EQ (files.addItemFile ("ITEM", second, true), id);
    EXPECT_EQ (files.itemText (id), "1");
    EXPECT_EQ (files.addItemFile ("item", second, false), id);
    EXPECT_EQ (files.addItemFile ("item", folder.path ("absent"), false), kNoItem);
    EXPECT_EQ (contentsOf (files), (Contents { { "item", "2" } }));
}

TEST_F (FileSystem, listsAreInStoredOrder)
{
    const auto path =
        store (imageOf ({ { "z.v2p", "" }, { "ROM.XML", "" }, { "Sub/a.V2P", "" }, { "v2p", "" } }));
    CoreNodeList<CoreString> names, paths;
    listContainerItemsOfType (pool, path, ".V2P", names);
    // A file that is no container adds nothing and leaves the names found before in the list.
    listContainerItemsOfType (pool, folder.write ("plain.v2s", "no container"), ".V2P", names);
    EXPECT_EQ (textsIn (names), (Texts { "z.v2p", "Sub/a.V2P" }));

    CoreFsyt instanceFiles (pool);
    ASSERT_TRUE (instanceFiles.open (folder.path(), "stored.v2s"));
    instanceFiles.listItemPaths (paths);
    EXPECT_EQ (textsIn (paths), (Texts { folder.path ("z.v2p"), folder.path ("ROM.XML"),
                                         folder.path() + "Sub/a.V2P", folder.path ("v2p") }));
    // The four items have the numbers 0 to 3, and past them comes the name that stands for none.
    EXPECT_EQ (instanceFiles.itemName (4), "0");
}

TEST_F (FileSystem, writingAnItemLeavesAnEntryAloneWhoseNameOnlyEndsTheSame)
{
    const auto loose = folder.write ("loose", "new");
    const std::function<void()> writes[] = { [&] { files.setItemData ("k1.wav", "new"); },
                                             [&] { files.addItemFile ("k1.wav", loose, false); },
                                             [&] { files.addItemFile ("k1.wav", loose, true); } };
    for (const auto& write : writes)
    {
        files.clear();
        ASSERT_TRUE (files.loadFile (store (imageOf ({ { "Lead/k1.wav", "old" } }))));
        // The short name reaches Lead/k1.wav and loads it. Writing must still go by the whole name
        // and make a second item, even when addItemFile is told to keep held data.
        ASSERT_TRUE (files.loadItemFile (files.openItem ("k1.wav")));
        write();
        EXPECT_EQ (contentsOf (files), (Contents { { "Lead/k1.wav", "old" }, { "k1.wav", "new" } }));
    }
}

TEST_F (FileSystem, aFailedOpenHidesNoEntryThatComesLater)
{
    // This leaves an empty item under the full name. It must not get in the way of the entry
    // loaded next, which matches only by its tail.
    ASSERT_FALSE (files.openItemStream (files.openItem ("Programs/lead.xml")));
    ASSERT_TRUE (files.loadFile (store (imageOf ({ { "lead.xml", "packed" } }))));
    EXPECT_EQ (textOf (files, "Programs/lead.xml"), "packed");
    EXPECT_EQ (files.itemText (files.openItem ("Programs/lead.xml")), "packed");
}

TEST_F (FileSystem, dataLoadedWhileAStreamIsOpenOutlivesTheStream)
{
    ASSERT_TRUE (files.loadFile (store (imageOf ({ { "A", "stored" } }))));
    const auto id = files.openItem ("A");
    ASSERT_TRUE (files.openItemStream (id));
    // The stream has already brought the data in, but this call asks for it to stay, so closing
    // may no longer release it.
    ASSERT_TRUE (files.loadItemFile (id));
    files.closeItemStream (id);
    EXPECT_EQ (take (id, 6), "stored");
}

TEST_F (FileSystem, withoutABaseFolderNothingIsExtracted)
{
    const auto hostsFolder = std::filesystem::current_path();
    // A bare relative name would be written to the current folder, so that is moved to where a
    // stray file can be seen. It is set back before the last check.
    std::filesystem::current_path (folder.path());

    CoreFsys bare (pool);
    bare.setItemData ("stray.txt", "data");
    EXPECT_FALSE (bare.extractAll (false));

    std::filesystem::current_path (hostsFolder);
    EXPECT_FALSE (folder.holds ("stray.txt"));
}
} // namespace vorlan
