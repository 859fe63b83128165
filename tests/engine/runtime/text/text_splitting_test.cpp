// Splitting a text into a list.
#include "engine/runtime/text/text_splitting.h"

#include <gtest/gtest.h>

namespace vorlan
{
TEST (TextSplitting, appendsThePiecesInTheirOrder)
{
    struct Case
    {
        decltype (&split) splitter;
        const char *text, *separator, *expected;
    };
    const Case cases[] { { split, "c|b||a", "|", "[c][b][][a]" },
                         { split, "a|", "|", "[a][]" },
                         { split, "", "|", "[]" },
                         { split, "a<>b", "<>", "[a][>b]" },
                         { split, "ab", "", "[ab]" },
                         { splitTrimmed, "one two three", " ", "[one][two][three]" },
                         { splitTrimmed, "one  two", " ", "[one]" },
                         { splitTrimmed, " one", " ", "" },
                         { splitTrimmed, " a,b", ",", "[a,]" },
                         { splitTrimmed, "BANK.V2S/LEAD", ".V2S", "[BANK.]" },
                         { splitTrimmed, "ab", "", "" } };
    for (const auto& c : cases)
    {
        CoreNodeList<CoreString> pieces;
        pieces.append ("older");
        c.splitter (c.text, c.separator, pieces);

        std::string listed;
        pieces.forEach ([&] (const CoreString& piece) { listed.append ("[").append (piece).append ("]"); });
        EXPECT_EQ (listed, std::string ("[older]") + c.expected) << c.text;
    }
}
} // namespace vorlan
