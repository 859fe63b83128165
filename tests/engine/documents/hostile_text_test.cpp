// Damaged texts in every form: each is read or fails cleanly, and what was read can be written and merged.
#include "engine/documents/document_factory.h"
#include "engine/documents/formats/json_text.h"
#include "engine/documents/formats/xml_text.h"
#include "engine/documents/merging/sequence_merge.h"
#include "engine/documents/merging/tree_merge.h"
#include "engine/runtime/engine_error.h"
#include "tests/engine/documents/dialect_spelling.h"
#include "tests/support/mutation_fuzzer.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace vorlan
{
namespace
{
int depthBelow (const CoreNode& node)
{
    auto depth = 0;
    for (const auto& child : node.children())
        depth = std::max (depth, 1 + depthBelow (*child));
    return depth;
}

CoreString throughText (const CoreString& text)
{
    CoreXml_ document;
    document.parse (text);
    return document.toText (false, false);
}

void useAsTheEngineDoes (CoreNode* root)
{
    if (root == nullptr)
        return;

    // Beside the 512 levels there may be a top level outside any group, and a value.
    EXPECT_LE (depthBelow (*root), 514);
    EXPECT_TRUE (writeJsonText (root, true).view().ends_with ('}'));
    EXPECT_EQ (writeXmlText (root, true, true).isEmpty(), writeXmlText (root).isEmpty());

    // What is written can be read, and from its second trip on the text stays the same.
    const auto secondTrip = throughText (writeXmlText (root));
    EXPECT_EQ (throughText (secondTrip).view(), secondTrip.view());

    CoreNode copy ("ROOT");
    mergeKeywordTree (root, copy);
    mergeKeywordTree (root, copy, "SEQUENCE", "1");
    mergeBySequence (root, &copy, "SETUP");
    if (const auto* entry = copy.findDescendant ("P"))
        entry->getUInt16 ("GAIN", 0);
}

CoreNode* readOrFail (CoreXmlb& document, std::string_view text)
{
    try
    {
        return document.parse (text);
    }
    catch (const CoreAnsx&)
    {
        EXPECT_EQ (document.root(), nullptr);
        return nullptr;
    }
}

test::FuzzPlan inDialect (std::uint32_t dialect, test::FuzzPlan plan)
{
    for (auto* pieces : { &plan.seeds, &plan.tokens })
        for (auto& text : *pieces)
            text = test::inDialect (dialect, text);
    return plan;
}

void fuzzDialect (std::uint32_t dialect, const test::FuzzPlan& legiblePlan)
{
    const auto plain = createKeywordDocument (dialect), keyed = createKeywordDocument (dialect, "177621");
    test::fuzz (inDialect (dialect, legiblePlan),
                [&] (const std::string& text)
                {
                    useAsTheEngineDoes (readOrFail (*plain, text));
                    useAsTheEngineDoes (readOrFail (*keyed, text));
                });
}
} // namespace

TEST (HostileText, xml)
{
    const test::FuzzPlan plan {
        .seeds = { "<?xml?>\r\n<SETUP><P><SEQUENCE>1</SEQUENCE><GAIN> 1,5e3 </GAIN></P><!-- a > b -->"
                   "<Q><SEQUENCE>1</SEQUENCE><SEQUENCE>2</SEQUENCE><E></E></Q></SETUP>" },
        .tokens = { "<", ">", "</", "<A>", "</A>", "<!--", "-->", "<?", "<SEQUENCE>2</>" }
    };
    CoreXml_ plain, stripping (true);
    test::fuzz (plan,
                [&] (const std::string& text)
                {
                    useAsTheEngineDoes (readOrFail (plain, text));
                    useAsTheEngineDoes (readOrFail (stripping, text));
                });
}

TEST (HostileText, json)
{
    const test::FuzzPlan plan {
        .seeds = { R"({"SETUP":{"P":[{"SEQUENCE":1,"GAIN":"1,5e3"},{"SEQUENCE":[1,2]}],"A\"":[5],"E":{},"1":"\\]"}})" },
        .tokens = { "{", "}", "[", "]", "\"", "\\", ",", ":", R"("A":{)", R"("A":[)", "<", "</A>", "<?" }
    };
    CoreXml_ document;
    test::fuzz (plan, [&] (const std::string& text) { useAsTheEngineDoes (readOrFail (document, text)); });
}

TEST (HostileText, tagForm)
{
    fuzzDialect (2, { .seeds = { "<?x><SETUP><P><SEQUENCE>1<<><GAIN>5<<GAIN><<P>###<B>%%%<E><<E><<SETUP>" },
                      .tokens = { "<", ">", "<<", "<A>", "<<>", "###", "%%%", "<!" } });
}

TEST (HostileText, levelForm)
{
    fuzzDialect (3, { .seeds = { R"({~SETUP~{~P~[{~SEQUENCE~(1)~GAIN~(~5)~)@){~A\~~[(a)(\\]@]~1~(x)@)@)" },
                      .tokens = { "~", "(", ")", "{", "@", "[", "]", "\\", "~A~{", "~A~[" } });
}

TEST (HostileText, tableOfContents)
{
    const test::FuzzPlan plan { .seeds = { "<TOC><ITEM>1</ITEM></TOC>",
                                           "$02@" + test::inDialect (2, "<TOC>1<<>"),
                                           "$08-12@" + test::inDialect (8, "~TOC~{~ITEM~[(1)(2]@)") },
                                .tokens = { "$", "@", "-1", "05" } };
    test::fuzz (plan,
                [] (const std::string& text)
                {
                    CoreRef<CoreXmlb> document;
                    try
                    {
                        document = parseTocText (text);
                    }
                    catch (const CoreAnsx&)
                    {
                        return;
                    }
                    ASSERT_TRUE (document.isSet());
                    useAsTheEngineDoes (document->root());
                });
}

TEST (HostileText, aTreeBeyond256MiBIsRefused)
{
    // Each comma makes an element of 355 bytes and a value of 100.
    const auto listOf = [] (std::size_t items)
    { return R"({"TOC":{")" + std::string (255, 'a') + R"(":[)" + std::string (items, ',') + "]}}"; };

    // Each tag makes an element and, like all that are closed around nothing but text, a value.
    const auto tagsOf = [] (std::size_t count)
    {
        std::string text;
        for (const auto element = "<A>" + std::string (200, 'x') + "</A>"; count > 0; --count)
            text += element;
        return text;
    };

    CoreXml_ document;
    EXPECT_NE (document.parse (listOf (50'000)), nullptr);
    EXPECT_THROW (document.parse (listOf (600'000)), CoreAnsx);
    EXPECT_THROW (document.parse (tagsOf (680'000)), CoreAnsx);
}
} // namespace vorlan
