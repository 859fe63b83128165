// Listing, searching, making and emptying folders.
#include "engine/runtime/files/folders.h"

#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace vorlan
{
namespace
{
std::string joined (const CoreArray<CoreString>& names)
{
    std::string text;
    for (const auto& name : names)
        text.append (text.empty() ? "" : ", ").append (name);
    return text;
}

struct Folders : testing::Test
{
    Folders()
    {
        for (const auto* name : { "b.TXT", "a.wav", ".c.txt", "x/inner.txt", ".git/config" })
            folder.write (name, "content");
    }

    test::TemporaryFolder folder;
};

TEST_F (Folders, listTheirFilesAndThenTheirFoldersWithoutALeadingDot)
{
    folder.makeFolder ("A");

    EXPECT_EQ (joined (listDirectory (folder.path(), "*.txt", "*")), ".c.txt, b.TXT, A, x");
    EXPECT_EQ (joined (listDirectory (folder.path(), "*.WAV", "X*")), "a.wav, x");
    EXPECT_EQ (joined (listDirectory (folder.path ("missing/"), "*", "*")), "");
    EXPECT_EQ (joined (listDirectory ("", "*", "*")), "");

    folder.makeFolder ("0");
    EXPECT_EQ (joined (listDirectory (folder.path(), "*", "0")), ".c.txt, a.wav, b.TXT");
}

TEST_F (Folders, areListedAndTestedWithoutChangingAnotherThreadsCurrentFolder)
{
    const auto usual = std::filesystem::current_path();
    std::atomic<int> looks = 0, changes = 0;
    const std::jthread watcher (
        [&] (std::stop_token stop)
        {
            for (; ! stop.stop_requested(); ++looks)
                changes += std::filesystem::current_path() != usual;
        });

    for (int round = 0; round < 100 || looks < 100; ++round)
    {
        ASSERT_EQ (joined (listDirectory (folder.path(), "*.txt", "*")), ".c.txt, b.TXT, x");
        ASSERT_TRUE (directoryExists (folder.path ("X")));
    }
    EXPECT_EQ (changes, 0);
}

TEST_F (Folders, areSearchedForAFileInTheirGivenOrder)
{
    folder.write ("y/inner.txt", "");
    CoreNodeList<CoreString> alternatives;
    for (const auto* name : { "missing/", "y/", "x/" })
        alternatives.append (folder.path (name));

    CoreString found;
    EXPECT_TRUE (findFolderOf (folder.path ("x/"), alternatives, "INNER.TXT", found));
    EXPECT_EQ (found.view(), folder.path ("x/"));
    EXPECT_TRUE (findFolderOf (folder.path(), alternatives, "inner.txt", found));
    EXPECT_EQ (found.view(), folder.path ("y/"));
    EXPECT_FALSE (findFolderOf (folder.path(), alternatives, "x", found));
    EXPECT_EQ (found.view(), "");

    EXPECT_TRUE (fileExists ("", folder.path ("a.wav")));
}

TEST_F (Folders, areMadeUpToTheLastSeparatorAlsoBelowADottedOne)
{
    createDirectoryPath (folder.path() + ".git\\new\\deeper\\");
    createDirectoryPath (folder.path() + "v1.5/Jörg/name");

    EXPECT_TRUE (folder.holds (".git/new/deeper"));
    EXPECT_TRUE (folder.holds ("v1.5/Jörg"));
    EXPECT_FALSE (folder.holds ("v1.5/Jörg/name"));
}

TEST_F (Folders, ofARelativePathAreMadeFromTheRootOfItsDrive)
{
    auto path = folder.path ("made/");
    createDirectoryPath (path.erase (path.find ('/'), 1));
    EXPECT_TRUE (folder.holds ("made"));
}

#ifndef _WIN32
TEST_F (Folders, mayHaveAColonInTheirNames)
{
    createDirectoryPath (folder.path ("at 12:30/takes/"));
    EXPECT_TRUE (folder.holds ("at 12:30/takes"));
}
#endif

TEST_F (Folders, loseTheirOwnFilesAndNoOthersWhenEmptied)
{
    folder.write ("xinner.txt", "");
    deleteFilesInFolder (folder.path ("x"));
    EXPECT_TRUE (folder.holds ("xinner.txt"));

    deleteFilesInFolder (folder.path());
    EXPECT_EQ (joined (listDirectory (folder.path(), "*", "*")), "x");
    EXPECT_TRUE (folder.holds ("x/inner.txt"));
}
} // namespace
} // namespace vorlan
