// The scrambled dialects, and the stored text of a table of contents.
#include "engine/documents/document_factory.h"
#include "engine/documents/formats/key_shift.h"
#include "engine/runtime/engine_error.h"
#include "tests/engine/documents/dialect_spelling.h"
#include "tests/engine/documents/tree_notation.h"

#include <gtest/gtest.h>

#include <set>

namespace vorlan
{
using test::inDialect;
using test::repeated;
using test::shown;

namespace
{
std::string treeOf (std::uint32_t dialect, std::string_view legible, std::string_view key = "0")
{
    return shown (createKeywordDocument (dialect, key)->parse (inDialect (dialect, legible)));
}

struct Reading
{
    const char *legible, *tree, *key = "0";
};
} // namespace

TEST (KeyShift, cyclesThroughTheKeyAndOneMorePosition)
{
    struct Case
    {
        std::string text, key, shifted;
    };
    for (auto c : { Case { "ABC 123 abc", "12", "DDC 124 abc" },
                    { "AAAAAA", "1", "DADADA" },
                    { "AZ09", "", "AZ09" },
                    { "A.0.@.[./.:", "\xFF", "F.5.@.[./.:" } })
    {
        unshiftByKey (c.text, c.key);
        EXPECT_EQ (c.text, c.shifted);
    }
}

TEST (TagForm, readsLikeXmlButGivesValuesNoBlank)
{
    for (auto& c : { Reading { "<A>5<<A><B><<>", "A{'5'} B{''}" },
                     { "><?x><!y><A>x<B>1<<B>y<<A><C>2", "A{B{'1'}} 'C'" },
                     { "<A>1### <B> %%%2<<A>###", "A{'12'}" },
                     { "<AAA>AAa1<<><AA>1<<>", "DAD{'DAa1'} DA{'2'}", "1" },
                     { "0", "no tree" } })
        EXPECT_EQ (treeOf (2, c.legible, c.key), c.tree) << c.legible;
}

TEST (LevelForm, readsAlikeInAllSixDialects)
{
    for (std::uint32_t dialect = 3; dialect <= 8; ++dialect)
        for (auto& c : { Reading { "~GAIN~(5)~E~()", "GAIN{' 5'} E{''}" },
                         { "{~A~{~B~(1)@)~C~(2)@~D~(3)", "A{B{' 1'}} C{' 2'}" },
                         { "~1A~{~B~(1)@)~ ~(2)~C~(3)", "C{' 3'}" },
                         { "@", "''" },
                         { "~A~[(a)(b]", "A{' a'} A{' b'}" },
                         { "~A~[(a)(b)]", "A{' a'} A{' b'} A{''}" },
                         { "~A~[{~X~(1)@){~X~(2)@]", "A{X{' 1'}} A{X{' 2'}}" },
                         { "~A~[(a)(b", "A{' a'} A{' b'}" },
                         { "~A~(x@~B~(1)", "A{' x@'}" },
                         { "~A~(~x@y~)", "A{' x@'}" },
                         { "~A~(~x]~B~(1)", "'A' A{' x'} B{' 1'}" },
                         { R"(~A\~B~(\\\))", R"(AB{' \\'})" },
                         { "~AAA~(AAa1)", "DAD{' DAa1'}", "1" },
                         { "0", "no tree" } })
            EXPECT_EQ (treeOf (dialect, c.legible, c.key), c.tree) << dialect << ": " << c.legible;
}

TEST (LevelForm, valueMarksBetweenQuotesAreText)
{
    EXPECT_EQ (treeOf (3, "~A~(dropped~a(b)c~dropped)"), "A{' " + inDialect (3, "a(b)c") + "'}");
}

TEST (LevelForm, eachDialectHasItsOwnMarks)
{
    std::set<std::string> spellings;
    for (std::uint32_t dialect = 3; dialect <= 8; ++dialect)
        spellings.insert (inDialect (dialect, "(){"));
    EXPECT_EQ (spellings.size(), 6u);
}

TEST (DialectDocument, aFailedReadLeavesItEmpty)
{
    struct Case
    {
        std::uint32_t dialect;
        std::string legible;
    };
    for (auto& c : { Case { 2, "<A>1<<A><<A>" },
                     { 2, repeated ("<A>", 513) },
                     { 3, repeated ("{", 513) },
                     { 8, repeated ("~A~{", 513) } })
    {
        const auto document = createKeywordDocument (c.dialect);
        document->resetToElement ("OLD");
        EXPECT_THROW (document->parse (inDialect (c.dialect, c.legible)), CoreAnsx) << c.dialect;
        EXPECT_EQ (document->root(), nullptr);
    }
}

TEST (DialectDocument, aResetElementHoldsNoValue)
{
    CoreXml5 document ("0");
    document.resetToElement ("TOC");
    document.addAtPath ({ "TOC" }, CoreNode::fromText ("x"));
    EXPECT_EQ (shown (document.root()), "TOC{'x'}");
}

TEST (TocText, onlyThePlainDialectKeepsItsContent)
{
    struct Case
    {
        std::uint32_t dialect;
        const char* text;
    };
    for (auto& c : { Case { 1, "<TOC> 7 </TOC>" },
                     { 2, "$02177621@0" },
                     { 8, "$08177621@0" },
                     { 0, "$00177621@0" },
                     { 10, "$10177621@0" } })
    {
        const auto document = createKeywordDocument (c.dialect);
        document->addAtPath ({ "TOC" }, CoreNode::fromInt (7));
        EXPECT_EQ (documentToTocText (*document).view(), c.text);
    }
}

TEST (TocText, aDialectDocumentKeepsTheKeyOfItsHeader)
{
    CoreXml2 document ("0");
    EXPECT_EQ (documentToTocText (document).view(), "$02177621@0");
    EXPECT_EQ (shown (document.parse (inDialect (2, "<AA>x<<>"))), "DX{'x'}");
}

TEST (TocText, theKeyIsTheMagnitudeOfTheSignedHash)
{
    struct Written : CoreXmlb
    {
        explicit Written (std::string_view ownText) : CoreXmlb (2), text (ownText) {}
        CoreString toText (bool, bool) const override { return text; }
        CoreString text;
    };

    Written negative ("folder"), lowest ("BDFL[RV");
    EXPECT_EQ (documentToTocText (negative).view(), "$0235470175@folder");
    EXPECT_EQ (documentToTocText (lowest).view(), "$02-2147483648@BDFL[RV");
}

TEST (TocText, theHeaderChoosesDialectAndKey)
{
    struct Case
    {
        std::string text;
        std::uint32_t dialect;
        const char* tree;
    };
    for (auto& c : { Case { "<A>a@b</A>", 1, "A{' a@b'}" },
                     { "$02<A>1</A>", 1, "A{' 1'}" },
                     { "$2@", 1, "" },
                     { "$011@<A>1</A>", 1, "A{' 1'}" },
                     { "$020@" + inDialect (2, "<GG>77<<>"), 2, "GG{'77'}" },
                     { "$02@" + inDialect (2, "<GG>77<<>"), 2, "AG{'57'}" },
                     { "$ 41@" + inDialect (4, "~AA~(x)"), 4, "DA{' x'}" },
                     { "$03@", 3, "" },
                     { "$02177621@0", 2, "no tree" },
                     { "$09@<A>1</A>", 9, "no tree" },
                     { "$xx@<A>1</A>", 0, "no tree" } })
    {
        const auto document = parseTocText (c.text);
        EXPECT_EQ (document->documentType(), c.dialect) << c.text;
        EXPECT_EQ (shown (document->root()), c.tree) << c.text;
    }
    EXPECT_THROW (parseTocText ("</TOC>"), CoreAnsx);
}
} // namespace vorlan
