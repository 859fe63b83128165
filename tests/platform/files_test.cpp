// Files by engine path: any case, either separator, UTF-8, and replaced all at once.
#include "platform/files.h"

#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#ifdef _WIN32
#include "platform/windows/wide_text.h"
#else
#include "tests/support/full_disk.h"
#endif

namespace platform
{
namespace
{
namespace fs = std::filesystem;
using Names = std::vector<std::string>;

std::optional<std::string> contentOf (std::string_view path)
{
    const auto file = openFile (path, "rb");
    if (file == nullptr)
        return {};

    std::string bytes (1 << 16, '\0');
    bytes.resize (std::fread (bytes.data(), 1, bytes.size(), file.get()));
    return bytes;
}

struct Files : testing::Test
{
    // Joined by hand, so that the separators reach the code under test as they are written.
    std::string at (std::string_view name) const { return folder.path().append (name); }

    Names filesIn (std::string_view name = {}, std::string_view pattern = "*") const
    {
        return listFolder (at (name), pattern, EntryKind::file);
    }

    test::TemporaryFolder folder;
};

TEST_F (Files, answerToAnyCaseAndEitherSeparator)
{
    folder.write ("Data/sub/Take.wav", "sound");

    EXPECT_EQ (contentOf (at ("DATA\\SUB\\take.WAV")), "sound");
    EXPECT_EQ (contentOf (at ("data//./Sub/../SUB\\TAKE.wav")), "sound");
    EXPECT_TRUE (folderExists (at ("data\\SUB")));
    EXPECT_TRUE (folderExists (at ("data\\SUB\\")));
    EXPECT_TRUE (fileModificationTime (at ("data\\SUB\\take.wav")));
    EXPECT_EQ (filesIn ("dATA\\Sub"), Names { "Take.wav" });

    std::fputs ("!", openFile (at ("DATA\\sub\\TAKE.WAV"), "ab").get());
    EXPECT_EQ (folder.read ("Data/sub/Take.wav"), "sound!");

    createFolders (at ("DATA\\SUB\\New\\Deeper\\name"));
    EXPECT_EQ (listFolder (at (""), "*", EntryKind::folder), Names { "Data" });
    EXPECT_TRUE (folder.holds ("Data/sub/New/Deeper"));
    EXPECT_FALSE (folder.holds ("Data/sub/New/Deeper/name"));

    EXPECT_TRUE (deleteFile (at ("data\\sub\\take.wav")));
    EXPECT_FALSE (folder.holds ("Data/sub/Take.wav"));
}

TEST_F (Files, areNeverMistakenForFoldersNorFoldersForThem)
{
    folder.write ("sub/file", "x");

    EXPECT_FALSE (folderExists (at ("sub/file")));
    EXPECT_EQ (openFile (at ("sub"), "rb"), nullptr);
    EXPECT_FALSE (fileModificationTime (at ("sub")));
    EXPECT_FALSE (deleteFile (at ("sub")));
    EXPECT_FALSE (replaceFile (at ("sub"), "y"));
    EXPECT_FALSE (replaceFile (at ("sub/"), "y"));
    EXPECT_FALSE (replaceFile (at ("sub/."), "y"));
    EXPECT_FALSE (replaceFile (at ("missing/file"), "y"));
    EXPECT_EQ (filesIn(), Names {});
    EXPECT_EQ (filesIn ("sub"), Names { "file" });
}

TEST_F (Files, theEmptyPathNamesNothing)
{
    EXPECT_FALSE (folderExists (""));
    EXPECT_EQ (openFile ("", "wb"), nullptr);
    EXPECT_FALSE (replaceFile ("", "x"));
    EXPECT_EQ (listFolder ("", "*", EntryKind::file), Names {});
    EXPECT_EQ (listFolder ("", "*", EntryKind::folder), Names {});
}

TEST_F (Files, areListedByPatternInTheOrderOfTheirUpperCasedNames)
{
    for (const auto* name : { "b.XML", "_a.xml", "ä.xml", "Z.xml", "a.xml_old", "plain", "a.b.xml" })
        folder.write (name, "");
    folder.makeFolder ("folder.xml");

    const Names all { "a.b.xml", "a.xml_old", "b.XML", "plain", "Z.xml", "_a.xml", "ä.xml" };
    const std::pair<const char*, Names> cases[] { { "*", all },
                                                  { "*.*", all },
                                                  { "*.xml",
                                                    { "a.b.xml", "b.XML", "Z.xml", "_a.xml", "ä.xml" } },
                                                  { "?.XML", { "b.XML", "Z.xml", "ä.xml" } },
                                                  { "A*.*L*", { "a.b.xml", "a.xml_old" } },
                                                  { "PLAIN", { "plain" } },
                                                  { "plain?", {} },
                                                  { "Ä.xml", {} },
                                                  { "", {} } };
    for (const auto& [pattern, expected] : cases)
        EXPECT_EQ (filesIn ("", pattern), expected) << pattern;
}

TEST_F (Files, haveNamesInUtf8)
{
    createFolders (at ("Jörg/音/"));
    ASSERT_TRUE (replaceFile (at ("JöRG\\音\\Größe.txt"), "x"));

    EXPECT_EQ (folder.read ("Jörg/音/Größe.txt"), "x");
    EXPECT_EQ (listFolder (at ("Jörg"), "*", EntryKind::folder), Names { "音" });
    EXPECT_EQ (contentOf (at ("jörg/音/GRößE.TXT")), "x");
    EXPECT_TRUE (deleteFile (at ("Jörg/音/Größe.txt")));
}

TEST_F (Files, mayLieDeeperThan260Characters)
{
    const std::string part (100, 'p');
    const auto deep = part + "/" + part + "/" + part + "/";
    createFolders (at (deep));

    EXPECT_TRUE (folderExists (at (deep)));
    EXPECT_TRUE (replaceFile (at (deep + "Lead.v2p"), "old"));
    EXPECT_TRUE (replaceFile (at (deep + "LEAD.V2P"), "new"));
    EXPECT_EQ (filesIn (deep), Names { "Lead.v2p" });
    EXPECT_EQ (contentOf (at (deep + "/../" + part + "\\lead.v2p")), "new");
    EXPECT_TRUE (deleteFile (at (deep + "lead.v2p")));

    // On Windows the standard library could not delete a path of this length.
    fs::rename (at (part), at ("a"));
    fs::rename (at ("a/" + part), at ("a/b"));
}

TEST_F (Files, keepTheirSpellingWhenReplaced)
{
    folder.write ("Lead.v2p", "the longer old content");

    EXPECT_TRUE (replaceFile (at ("LEAD.V2P"), std::string_view ("n\0w\n", 4)));
    EXPECT_EQ (folder.read ("Lead.v2p"), std::string_view ("n\0w\n", 4));
    EXPECT_EQ (filesIn(), Names { "Lead.v2p" });
}

TEST_F (Files, areNeverSeenHalfWrittenNorTakenForAnotherWhileTwoWritersReplaceThem)
{
    const std::string first (60000, 'a'), second (50000, 'b');
    const auto path = folder.write ("lead.v2p", first);

    std::atomic<int> writersLeft = 2, replacements = 0;
    const auto keepWriting = [&] (const std::string& bytes)
    {
        for (int round = 0; round < 10; ++round)
            replacements += replaceFile (path, bytes);
        --writersLeft;
    };
    const std::jthread one (keepWriting, first), other (keepWriting, second);

    while (writersLeft > 0)
    {
        // On Windows a file cannot be opened at the moment at which it is renamed.
        const auto seen = contentOf (path).value_or (first);
        ASSERT_TRUE (seen == first || seen == second) << seen.size();
        for (const auto& name : filesIn())
            ASSERT_TRUE (name == "lead.v2p" || name.ends_with (".tmp")) << name;
    }
    EXPECT_GT (replacements, 0);
    EXPECT_EQ (filesIn(), Names { "lead.v2p" });
}

#ifdef _WIN32
TEST_F (Files, withANameInTheSystemsCodePageAreFoundBelowAFolderInUtf8)
{
    folder.write ("Jörg/café.wav", "old");

    EXPECT_EQ (contentOf (at ("Jörg/caf\xe9.wav")), "old");
    EXPECT_TRUE (replaceFile (at ("J\xf6rg/caf\xe9.wav"), "new"));
    EXPECT_EQ (folder.read ("Jörg/café.wav"), "new");
}

// Wine opens a long path in any form, so only the form itself shows what Windows would refuse.
TEST (WidePath, takesTheUnlimitedFormOnceItIsLong)
{
    const std::string name (250, 'n');
    const std::pair<std::string, std::string> cases[] {
        { "C:/a/../b", R"(C:\b)" },
        { "C:/a/..//" + name, R"(\\?\C:\)" + name },
        { "//server/share/" + name, R"(\\?\UNC\server\share\)" + name },
        { "//?/C:/a/../" + name, R"(\\?\C:\)" + name },
    };
    for (const auto& [path, expected] : cases)
        EXPECT_EQ (toUtf8 (toWidePath (path)), expected);
}

TEST_F (Files, stayAsTheyWereWhileSomebodyKeepsThemOpen)
{
    const auto path = folder.write ("lead.v2p", "old");
    const auto reader = openFile (path, "rb");

    EXPECT_FALSE (replaceFile (path, "new"));
    EXPECT_EQ (folder.read ("lead.v2p"), "old");
    EXPECT_EQ (filesIn(), Names { "lead.v2p" });
}
#else
TEST_F (Files, stayAsTheyWereWhenTheDiskFillsUp)
{
    const auto path = folder.write ("lead.v2p", "old");
    {
        const test::FullDisk disk (100);
        EXPECT_FALSE (replaceFile (path, std::string (1000, 'n')));
    }
    EXPECT_EQ (folder.read ("lead.v2p"), "old");
    EXPECT_EQ (filesIn(), Names { "lead.v2p" });
}

TEST_F (Files, keepTheirPermissionsAndTheLinksToThemWhenReplaced)
{
    const auto ownerOnly = fs::perms::owner_read | fs::perms::owner_write;
    fs::permissions (folder.write ("store/real", "old"), ownerOnly);
    fs::create_symlink ("store/real", at ("link"));

    EXPECT_TRUE (replaceFile (at ("LINK"), "new"));
    EXPECT_EQ (folder.read ("store/real"), "new");
    EXPECT_EQ (fs::status (at ("store/real")).permissions(), ownerOnly);
}

TEST_F (Files, thatDifferInCaseOnlyAnswerToTheirExactNamesAlone)
{
    folder.write ("sub/ab", "lower");
    folder.write ("sub/AB", "upper");

    EXPECT_EQ (contentOf (at ("SUB/ab")), "lower");
    EXPECT_EQ (contentOf (at ("SUB/AB")), "upper");
    EXPECT_FALSE (deleteFile (at ("sub/Ab")));
    EXPECT_EQ (filesIn ("sub"), (Names { "AB", "ab" }));
}

TEST_F (Files, whoseNamesWouldLeadElsewhereAreNotListed)
{
    folder.write ("cache/..\\precious", "");
    EXPECT_EQ (filesIn ("cache"), Names {});
}

TEST_F (Files, onAWindowsDriveAreNeitherFoundNorMadeInTheCurrentFolder)
{
    folder.makeFolder ("C:/VorlanTempRepository");
    const auto usualFolder = fs::current_path();
    fs::current_path (folder.path());

    EXPECT_TRUE (folderExists ("./c:"));
    EXPECT_FALSE (folderExists ("C:\\VorlanTempRepository\\"));
    EXPECT_FALSE (replaceFile ("C:\\VorlanTempRepository\\a.xml", "x"));
    createFolders ("D:\\DEBUG\\");
    EXPECT_FALSE (folder.holds ("D:"));

    fs::current_path (usualFolder);
}
#endif
} // namespace
} // namespace platform
