// Display texts by section and key.
#include "engine/documents/section_dictionary.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

namespace vorlan
{
TEST (SectionDictionary, givesTheFirstTextOfAKeyOrElseTheKey)
{
    const test::TemporaryFolder folder;
    const SectionDictionary dictionary (
        folder.write ("d.xml", "<DICTIONARY><menu><Open> Open it </Open><ZERO>0</ZERO><LATE></LATE></menu>"
                               "<MENU><OPEN>second</OPEN><LATE>late</LATE><0>x</0></MENU>"
                               "<0><OPEN>x</OPEN></0></DICTIONARY>"));

    struct Case
    {
        std::string_view section, key, text;
    };
    for (const auto& c : { Case { "MENU", "OPEN", "Open it" },
                           { "MENU", "LATE", "late" },
                           { "MENU", "ZERO", "ZERO" },
                           { "menu", "OPEN", "OPEN" },
                           { "MENU", "Open", "Open" },
                           { "0", "OPEN", "OPEN" },
                           { "MENU", "0", "0" } })
        EXPECT_EQ (dictionary.lookup (c.section, c.key).view(), c.text) << c.section << '/' << c.key;
}

TEST (SectionDictionary, aMissingUnreadableOrForeignFileTranslatesNothing)
{
    const test::TemporaryFolder folder;
    for (const auto& path :
         { folder.path ("missing"), folder.write ("foreign", "<SETUP><A><B>x</B></A></SETUP>"),
           folder.write ("unreadable", "<DICTIONARY><A><B>x</B></A></DICTIONARY></X>") })
        EXPECT_EQ (SectionDictionary (path).lookup ("A", "B"), "B") << path;
}
} // namespace vorlan
