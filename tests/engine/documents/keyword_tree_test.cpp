// Lookups, values and paths in a keyword tree.
#include "engine/documents/keyword_document.h"
#include "tests/engine/documents/tree_notation.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

namespace vorlan
{
using test::shown;
using test::tree;

TEST (KeywordTree, valueReadsTakeTheLastOfEqualNamesAndPathsTheFirst)
{
    const auto root = tree ("GAIN{' 1'} GAIN{' 2'}");
    EXPECT_EQ (shown (root->findChild ("GAIN")), "' 2'");
    EXPECT_EQ (root->getIntOr ("GAIN", 9), 2);
    EXPECT_EQ (shown (root->findPath ({ "GAIN" })), "' 1'");

    root->setNodeAtPath ({ "GAIN" }, tree ("GAIN{'3'}")->takeChild ("GAIN"), true);
    EXPECT_EQ (shown (root.get()), "GAIN{' 2'} GAIN{'3'}");
    EXPECT_EQ (shown (root->takeChild ("GAIN").get()), "' 2'");
    EXPECT_EQ (shown (root.get()), "GAIN{'3'}");
}

TEST (KeywordTree, keysMatchWithoutRegardToCaseAndSurroundingBlanks)
{
    struct Case
    {
        const char *name, *key;
        bool matches;
    };
    for (auto& c : { Case { " gain\r\n", "GAIN", true },
                     { "GAIN", "\tgAin ", true },
                     { "  ", "", true },
                     { "", " ", true },
                     { "GAIN", "GAIN2", false },
                     { "GAIN2", "GAIN", false },
                     { " GA IN", "GAIN", false },
                     { "A", "", false },
                     { "0", "", false },
                     { "\xE4", "\xC4", false },
                     { "A[", "A{", false } })
    {
        CoreNode root ("ROOT");
        root.addChild (c.name);
        EXPECT_EQ (root.findChild (c.key) != nullptr, c.matches) << c.name << " / " << c.key;
        EXPECT_EQ (root.findPath ({ c.key }) != nullptr, c.matches) << c.name << " / " << c.key;
    }
}

TEST (KeywordTree, lookupsCopyNoNames)
{
    const auto root =
        tree ("a group with a long name{a key with a long name {' 1'} another long name here{' 2'}}");
    const auto lookUp = [&]
    {
        EXPECT_TRUE (root->findPath ({ "A GROUP WITH A LONG NAME", "ANOTHER LONG NAME HERE" }));
        EXPECT_EQ (root->firstChild()->getInt ("A KEY WITH A LONG NAME"), 1);
    };
    EXPECT_EQ (test::allocationsDuring (lookUp), 0);
}

TEST (KeywordTree, countingAndIndexingExpectTheKeyInUpperCase)
{
    const auto root = tree ("gain {' a '} X{' 0'} 'GAIN' GAIN{' b'}");
    EXPECT_EQ (root->countChildren ("GAIN"), 3);
    EXPECT_EQ (root->countChildren ("gain"), 0);
    EXPECT_EQ (root->countChildren ("GAIN "), 0);
    EXPECT_EQ (root->getNthValue ("gain", 0).view(), "");

    for (auto [index, value] : { std::pair { -1, "" }, { 0, "A" }, { 1, "" }, { 2, "B" }, { 3, "" } })
        EXPECT_EQ (root->getNthValue ("GAIN", index).view(), value) << index;
}

TEST (KeywordTree, aZeroMadeByCodeIsAbsentUntilItHasBeenThroughText)
{
    for (const auto json : { false, true })
    {
        CoreXml_ document;
        document.setAtPath ({ "GAIN" }, CoreNode::fromInt (0), true);
        EXPECT_FALSE (document.root()->hasValue ("GAIN"));
        EXPECT_EQ (document.root()->getIntOr ("GAIN", 5), 5);

        const auto* root = document.parse (document.toTextAs (false, false, json));
        EXPECT_TRUE (root->hasValue ("GAIN"));
        EXPECT_EQ (root->getIntOr ("GAIN", 5), 0);
    }
}

TEST (KeywordTree, textsFallBackOnlyWhenTheKeyIsAbsent)
{
    struct Case
    {
        const char *tree, *raw, *text, *textOr;
        double doubleOr;
    };
    for (auto& c : { Case { "", "0", "", "other", 3 },
                     { "'K'", "0", "", "other", 3 },
                     { "K{'0'}", "0", "", "other", 3 },
                     { "K{' 0'}", " 0", "0", "0", 0 },
                     { "K{''}", "", "", "", 0 },
                     { "K{' 7 dB\r\n' ' 8'}", " 7 dB\r\n", "7 dB", "7 dB", 7 } })
    {
        SCOPED_TRACE (c.tree);
        const auto root = tree (c.tree);
        EXPECT_EQ (root->getValue ("K").view(), c.raw);
        EXPECT_EQ (root->getText ("K").view(), c.text);
        EXPECT_EQ (root->getTextOr ("K", "other").view(), c.textOr);
        EXPECT_EQ (root->getDoubleOr ("K", 3), c.doubleOr);
    }
}

TEST (KeywordTree, numbersAreReadAsDoublesOrByTheirLeadingDigits)
{
    struct Case
    {
        const char* raw;
        double number;
        int leading, cut, low16;
    };
    for (auto& c : { Case { " 1,5", 1.5, 1, 1, 1 },
                     { " -2.9 ", -2.9, -2, -2, 65534 },
                     { " 0.7", 0.7, 0, 0, 0 },
                     { " .5e1", 5, 0, 5, 5 },
                     { " true", 0, 0, 0, 0 },
                     { " 70000", 70000, 70000, 70000, 4464 },
                     { " 3000000000", 3e9, INT32_MAX, INT32_MIN, 0 } })
    {
        SCOPED_TRACE (c.raw);
        CoreNode root ("ROOT");
        root.addChild ("K").addChild (c.raw);
        EXPECT_EQ (root.getDouble ("K"), c.number);
        EXPECT_EQ (root.getInt ("K"), c.leading);
        EXPECT_EQ (root.getFlag ("K"), c.leading != 0);
        EXPECT_EQ (root.getIntOr ("K", 9), c.cut);
        EXPECT_EQ (root.getBool ("K"), c.cut != 0);
        EXPECT_EQ (root.getUInt16 ("K", 9), c.low16);
    }
    EXPECT_EQ (CoreNode ("ROOT").getUInt16 ("K", -1), 65535);
}

TEST (KeywordTree, nodesMadeFromNumbersAreNamedAsPrintfWould)
{
    EXPECT_EQ (CoreNode::fromByte (255)->name().view(), "255");
    EXPECT_EQ (CoreNode::fromDouble (-0.12345678)->name().view(), "-0.123457");
    EXPECT_EQ (CoreNode::fromDouble (1e20)->name().view(), "1E+20");
}

TEST (KeywordTree, walksCreateTheLevelsAboveTheLast)
{
    CoreNode root ("ROOT");
    EXPECT_EQ (root.findPath ({}), nullptr);
    EXPECT_EQ (root.findPath ({ "A", "b ", "C" }), nullptr);
    EXPECT_EQ (shown (&root), "A{'b '}");

    EXPECT_EQ (root.takePath ({ "D", "E" }), nullptr);
    EXPECT_EQ (root.takePath ({ "a", "B" })->name().view(), "b ");
    EXPECT_EQ (shown (&root), "'A' 'D'");
}

TEST (KeywordTree, clearingAPairDeletesEveryEntryInTheFirstGroupOnly)
{
    const auto root = tree ("SETUP{X{'1'} Y{'2'} x{'3'}} SETUP{X{'4'}}");
    EXPECT_EQ (&root->clearPairPath ("SETUP", "X"), root->firstChild());
    root->clearPairPath ("NEW", "X");
    EXPECT_EQ (shown (root.get()), "SETUP{Y{'2'}} SETUP{X{'4'}} 'NEW'");
}

TEST (KeywordTree, childrenMoveBetweenNodesWithoutBeingCopied)
{
    const auto from = tree ("A{'1'} A{'2'}"), to = tree ("B{'3'}");
    const auto* first = from->firstChild();

    to->moveChildFrom (*from, "a");
    to->moveChildFrom (*from, "missing");
    EXPECT_EQ (shown (to.get()), "B{'3'} A{'1'}");
    EXPECT_EQ (from->removeChild (first), nullptr);
    EXPECT_EQ (to->removeChild (first).get(), first);
    EXPECT_EQ (shown (to.get()), "B{'3'}");
}

TEST (KeywordTree, descendantsAreSearchedDepthFirstFromTheNodeItself)
{
    const auto root = tree ("A{x{'deep'} Z{' 0'} E{''}} X{'shallow'}");
    EXPECT_EQ (shown (root->findDescendant (" X")), "'deep'");
    EXPECT_EQ (root->findDescendant ("root"), root.get());
    EXPECT_EQ (root->findDescendant ("0"), root->findPath ({ "A", "E" })->firstChild());
    EXPECT_EQ (root->findDescendant ("Y"), nullptr);
}

TEST (KeywordTree, aTreeOfAnyDepthIsDeletedWithoutStackOrHeap)
{
    auto root = CoreNode::fromText ("ROOT");
    auto* node = root.get();
    for (int depth = 0; depth < 200'000; ++depth)
    {
        auto& parent = *node;
        node = &parent.addChild ("DOWN");
        parent.addChild ("BESIDE").addChild ("1");
    }
    EXPECT_EQ (test::allocationsDuring ([&] { root.reset(); }), 0);
}
} // namespace vorlan
