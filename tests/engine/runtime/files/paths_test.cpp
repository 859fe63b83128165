// Taking paths apart and building new ones.
#include "engine/runtime/files/paths.h"

#include "tests/engine/runtime/text/text_table.h"

namespace vorlan
{
TEST (Paths, splitIntoDriveFolderNameAndExtension)
{
    const std::string longName (300, 'n');
    const PathParts cases[] { { "C:", "\\data\\", "take", ".wav" },
                              { "C:", "\\", "x", ".txt" },
                              { "C:", "", "", "" },
                              { "", "", "take.1", ".wav" },
                              { "", "", ".profile", "" },
                              { "C:", "", ".profile", "" },
                              { "", "/a/", "", ".profile" },
                              { "", "a.dir/b\\", "readme", "" },
                              { "", "/a/.vst3/", "", "" },
                              { "/run/smb-share:", "server=a:1/", longName, ".x" },
                              { "", "", "", "" } };
    for (const auto& c : cases)
    {
        const auto path = std::string (c.drive).append (c.folder).append (c.name).append (c.extension);
        const auto parts = splitPath (path);
        EXPECT_EQ (std::tie (parts.drive, parts.folder, parts.name, parts.extension),
                   std::tie (c.drive, c.folder, c.name, c.extension));
    }
}

TEST (Paths, aDotInAFolderStartsAnExtensionForFileExtensionAlone)
{
    expectAll ({ { fileExtension ("a.dir/readme"), ".DIR/README" },
                 { replaceExtension ("a.dir/readme", ".TXT"), "a.dir/readme.txt" },
                 { insertBeforeExtension ("a.dir/readme", "_old"), "a.dir/readme_old" },
                 { fileName ("a.dir/readme", true), "readme" },
                 { fileFolder ("a.dir/readme"), "a.dir/" },
                 { fileFolder ("/a/.vst3/"), "/a/.vst3/" } });
}

TEST (Paths, areRebuiltAroundTheirExtension)
{
    expectAll ({ { fileExtension ("C:\\data\\take.wav"), ".WAV" },
                 { fileExtension ("C:\\data\\readme"), "" },
                 { fileExtension ("C:.profile"), "" },
                 { fileName ("C:\\data\\take.wav"), "take.wav" },
                 { fileName ("C:\\data\\take.wav", true), "take" },
                 { fileFolder ("C:\\data\\take.wav"), "C:\\data\\" },
                 { replaceExtension ("C:\\Data\\Take.WAV", ".V2P"), "C:\\Data\\Take.v2p" },
                 { replaceExtension ("C:\\data\\take.WAV", ""), "C:\\data\\take" },
                 { insertBeforeExtension ("C:\\data\\take.WAV", "_old"), "C:\\data\\take_old.WAV" },
                 { normalizePath (" Data\\Jörg/a b.wav\t"), "DATA/JöRG/A B.WAV" } });
}

TEST (Paths, areNumberedWithinTheirName)
{
    expectAll ({ { nextNumberedPath ("C:\\rec\\take_07.WAV"), "C:\\rec\\take_08.wav" },
                 { nextNumberedPath ("take_99.wav"), "take_00.wav" },
                 { nextNumberedPath ("take_xy.wav"), "take_01.wav" },
                 { nextNumberedPath ("_09"), "_10" },
                 { nextNumberedPath ("a_b.wav"), "a_b_01.wav" },
                 { nextNumberedPath ("BANK1.V2S/LEAD.V2P"), "BANK1.V2S/LEAD_01.v2p" },
                 { nextNumberedPath ("mix 1.5.wav"), "mix 1.5_01.wav" },
                 { nextNumberedPath ("rec_/a.wav"), "rec_/a_01.wav" } });
}
} // namespace vorlan
