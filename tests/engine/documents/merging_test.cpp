// Merging trees by name and by sequence number, and patches.
#include "engine/documents/merging/patch_list.h"
#include "engine/documents/merging/sequence_merge.h"
#include "engine/documents/merging/sorted_search.h"
#include "engine/documents/merging/tree_merge.h"
#include "engine/runtime/engine_error.h"
#include "tests/engine/documents/tree_notation.h"

#include <gtest/gtest.h>

namespace vorlan
{
using test::shown;
using test::tree;

TEST (TreeMerge, matchesElementsByNameAndLetsValuesReplaceEverything)
{
    struct Case
    {
        const char *source, *target, *merged;
    };
    for (auto& c : { Case { "S{a{'1'} N{'2'}}", "S{A{'old'} K{'kept'}}", "S{A{'1'} K{'kept'} N{'2'}}" },
                     { "A{' 5'}", "A{' 3' B{'x'}}", "A{' 5'}" },
                     { "A{B{'1'} 'v' C{'2'}}", "A{K{'x'}}", "A{'v' C{'2'}}" },
                     { "X{A{'1'} B{'1'}} X{B{'2'}}", "", "X{A{'1'} B{'2'}}" },
                     { "X{'new'}", "X{'1'} X{'2'}", "X{'1'} X{'new'}" } })
    {
        const auto target = tree (c.target);
        mergeKeywordTree (tree (c.source).get(), *target);
        EXPECT_EQ (shown (target.get()), c.merged);
    }
}

TEST (TreeMerge, anArrayOfOneValueDoesNotWipeItsSiblings)
{
    const auto target = tree ("S{K{'kept'} A{'old'}}");
    mergeKeywordTree (CoreXml_().parse (R"({"S":{"A":[5]}})"), *target);
    EXPECT_EQ (shown (target.get()), "S{K{'kept'} A{' 5'}}");
}

TEST (TreeMerge, aSelectorPicksTheBranchesThatHoldItsPair)
{
    const auto source = tree ("A{INDEX{' 3'} X{Z{'x'}}} B{INDEX{' 4'} Y{'y'}} C{index{' 5'}} 0{'6'}");

    struct Case
    {
        const char *key, *value, *merged;
    };
    for (auto& c : { Case { "INDEX", "3", "A{INDEX{' 3'} X{Z{'x'}}} 'B' 'C' '0'" },
                     { "INDEX", "4", "'A' B{INDEX{' 4'} Y{'y'}} 'C' '0'" },
                     { "INDEX", "5", "" },
                     { "INDEX", " 3", "" },
                     { "0", "6", "" } })
    {
        CoreNode target ("ROOT");
        mergeKeywordTree (source.get(), target, c.key, c.value);
        EXPECT_EQ (shown (&target), c.merged);
    }
}

TEST (SequenceMerge, numberedEntriesReplaceThoseWithTheSameRawText)
{
    struct Case
    {
        const char *source, *target, *left, *merged;
    };
    for (auto& c : { Case { "B{SEQUENCE{' 2'}} A{D{sequence{' 1'}}}", "OLD{SEQUENCE{' 1'}} C{SEQUENCE{' 3'}}",
                            "", "C{SEQUENCE{' 3'}} A{D{sequence{' 1'}}} B{SEQUENCE{' 2'}}" },
                     { "A{SEQUENCE{' 2'}} B{SEQUENCE{' 10'}}", "C{SEQUENCE{'  2 '}}", "",
                       "C{SEQUENCE{'  2 '}} B{SEQUENCE{' 10'}} A{SEQUENCE{' 2'}}" },
                     { "SEQUENCE{'1'} N{'x'} A{SEQUENCE{'2'}}", "C{SEQUENCE{'1'}} SEQUENCE{'2'}",
                       "SEQUENCE{'1'} N{'x'}", "C{SEQUENCE{'1'}} SEQUENCE{'2'} A{SEQUENCE{'2'}}" },
                     // An entry that has gone is asked for again.
                     { "A{SEQUENCE{'1'}} B{SEQUENCE{'1'}}", "OLD{SEQUENCE{'1'}}", "",
                       "A{SEQUENCE{'1'}} B{SEQUENCE{'1'}}" },
                     { "A{SEQUENCE{'1'}} B{SEQUENCE{'2'}}", "OLD{SEQUENCE{'1'} SEQUENCE{'2'}}", "",
                       "A{SEQUENCE{'1'}} B{SEQUENCE{'2'}}" },
                     { "A{SEQUENCE{'1'} SEQUENCE{'2'}}", "C{SEQUENCE{'2'}}", "",
                       "C{SEQUENCE{'2'}} A{SEQUENCE{'1'} SEQUENCE{'2'}}" } })
    {
        const auto source = tree ("SETUP{" + std::string (c.source) + "}");
        const auto target = tree ("DEEPER{setup{" + std::string (c.target) + "}}");
        mergeBySequence (source.get(), target.get(), "SETUP");
        EXPECT_EQ (shown (source->findDescendant ("SETUP")), c.left);
        EXPECT_EQ (shown (target->findDescendant ("SETUP")), c.merged);
    }
}

TEST (SequenceMerge, needsTheElementInBothTrees)
{
    const auto with = tree ("SETUP{A{SEQUENCE{'1'}}}"), without = tree ("OTHER{'1'}");
    mergeBySequence (with.get(), without.get(), "SETUP");
    mergeBySequence (without.get(), with.get(), "SETUP");
    mergeBySequence (with.get(), nullptr, "SETUP");
    EXPECT_EQ (shown (with.get()), "SETUP{A{SEQUENCE{'1'}}}");
    EXPECT_EQ (shown (without.get()), "OTHER{'1'}");
}

TEST (SortedSearch, givesThePositionBehindTheNameAndWhetherItIsThere)
{
    CoreNodeList<NodeRef> list;
    EXPECT_EQ (findSorted (list, "a").position, -1);
    for (const auto* name : { "b", "d", "d", "f" })
        list.insert (name);

    struct Case
    {
        const char* name;
        int position, lastComparison;
    };
    for (auto& c : { Case { "a", 0, -1 }, { "d", 3, 0 }, { "g", 4, 1 } })
    {
        EXPECT_EQ (findSorted (list, c.name).position, c.position) << c.name;
        EXPECT_EQ (findSorted (list, c.name).lastComparison, c.lastComparison) << c.name;
    }
}

namespace
{
constexpr auto kPatches = "<PATCHLIST>"
                          "<PATCH><KEY> skin_red </KEY><CONTENT><S><A>red</A></S></CONTENT></PATCH>"
                          "<PATCH><KEY>SKIN</KEY><CONTENT><S><A>first</A></S></CONTENT></PATCH>"
                          "<PATCH><KEY>SKIN</KEY><CONTENT><S><A>last</A></S></CONTENT></PATCH>"
                          "<PATCH><KEY>BARE</KEY></PATCH>"
                          "<PATCH><CONTENT><S><A>no key</A></S></CONTENT></PATCH>"
                          "<patch><KEY>LOWER</KEY><CONTENT><S><A>lower</A></S></CONTENT></patch>"
                          "</PATCHLIST>";

std::string patchFor (const PatchList& patches, std::string_view name)
{
    const auto* patch = patches.find (name);
    return patch != nullptr ? shown (patch->content->root()) : "none";
}
} // namespace

TEST (PatchList, triesOnlyTheKeyThatSortsJustBeforeTheName)
{
    const PatchList patches (kPatches);

    struct Case
    {
        const char *name, *patch;
    };
    for (auto& c : { Case { "SKIN", "S{A{'  last '}}" },
                     { " skin_blue ", "S{A{'  last '}}" },
                     { "SKIN_REDX", "S{A{'  red '}}" },
                     { "THE_SKIN_RED", "S{A{'  red '}}" },
                     { "SKIN_X", "none" },
                     { "BARE", "" },
                     { "LOWER", "none" },
                     { "A", "none" },
                     { "0", "none" },
                     { "", "none" } })
        EXPECT_EQ (patchFor (patches, c.name), c.patch) << c.name;
}

TEST (PatchList, addsAWholeTextUnderAGivenKey)
{
    PatchList patches ("0");
    EXPECT_EQ (patches.sourceText().view(), "");
    patches.load (kPatches);
    patches.load ("0");
    patches.load ("<A>1</A>", "small");
    patches.load (R"({"A":2})", "WHOLE");

    EXPECT_EQ (patchFor (patches, "whole"), "A{' 2'}");
    EXPECT_EQ (patchFor (patches, "small"), "none");
    EXPECT_EQ (patchFor (patches, "BARE"), "");
    EXPECT_EQ (patches.sourceText().view(), R"({"A":2})");
    EXPECT_THROW (patches.load ("</A>"), CoreAnsx);
}

TEST (PatchList, rewritesATextOnlyWhenAPatchApplies)
{
    const PatchList patches (kPatches);

    struct Case
    {
        const char *text, *name, *patched;
    };
    for (auto& c : { Case { R"({"S":{"A":1,"B":2}})", "SKIN", "<S><A> last </A><B> 2 </B></S>" },
                     { "<S>1</S></S>", "OTHER", "<S>1</S></S>" },
                     { "0", "SKIN", "0" },
                     { "", "SKIN", "" } })
    {
        CoreString text = c.text;
        patches.applyToText (text, c.name);
        EXPECT_EQ (text.view(), c.patched);
    }

    CoreString broken = "</S>";
    EXPECT_THROW (patches.applyToText (broken, "SKIN"), CoreAnsx);
}

TEST (PatchList, mergesIntoADocumentThatHasATree)
{
    const PatchList patches (kPatches);
    CoreXml_ document;
    patches.applyToDocument (document, "SKIN");
    EXPECT_EQ (document.root(), nullptr);

    document.parse ("<S><B>2</B></S>");
    patches.applyToDocument (document, "SKIN_RED");
    EXPECT_EQ (shown (document.root()), "S{B{' 2'} A{'  red '}}");
}

TEST (PatchReplacements, putRawValuesInPlaceOfPlaceholders)
{
    struct Case
    {
        const char *tree, *text, *replaced;
    };
    for (auto& c :
         { Case { "PATCH{REPLACE1{' 0.5'} REPLACE10{' x'}}", "gain $REPLACE1 $REPLACE10", "gain  0.5  0.50" },
           { "PATCH{'REPLACE2' replace3{'x'} OTHER{'y'}}", "[$REPLACE2]$replace3$OTHER",
             "[]$replace3$OTHER" },
           { "PATCH{REPLACE{'$REPLACE$REPLACE'}}", "$REPLACE", "$REPLACE$REPLACE" },
           { "PATCH{REPLACE{''}}", "$REP$REPLACELACE", "" },
           { "REPLACE{'x'}", "$REPLACE", "$REPLACE" } })
        EXPECT_EQ (applyPatchReplacements (c.text, *tree (c.tree)).view(), c.replaced) << c.tree;
}

TEST (PatchReplacements, areRefusedWhenTheyBlowTheTextUp)
{
    const auto doubling = [] (int times)
    { return tree ("PATCH{" + test::repeated ("REPLACE{'$REPLACE$REPLACE'} ", times) + "}"); };
    const auto longText = test::repeated ("filler", 500'000) + "$REPLACE";

    EXPECT_EQ (applyPatchReplacements ("$REPLACE", *doubling (17)).length(), 1 << 20);
    EXPECT_THROW (applyPatchReplacements ("$REPLACE", *doubling (18)), CoreAnsx);
    EXPECT_NO_THROW (applyPatchReplacements (longText, *doubling (1)));
}
} // namespace vorlan
