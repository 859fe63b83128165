// Reading and writing the XML-like text form.
#include "engine/documents/formats/xml_text.h"
#include "engine/documents/keyword_document.h"
#include "engine/runtime/engine_error.h"
#include "tests/engine/documents/tree_notation.h"

#include <gtest/gtest.h>

namespace vorlan
{
using test::repeated;
using test::shown;
using test::tree;

TEST (XmlText, isReadTolerantly)
{
    struct Case
    {
        const char *text, *tree;
    };
    for (auto& c : { Case { "<A></A><B> </B>", "A{''} B{'  '}" },
                     { "<A>1</B>", "A{' 1'}" },
                     { "out<A>x<B>1</B>y</A>side", "A{B{' 1'}}" },
                     { "<A/><B>1</B>", "A/{B{' 1'}}" },
                     { "<a x='1'>2 > &amp;</a>", "a x='1'{' 2 > &amp;'}" },
                     { "<?xml?><!DOCTYPE><A>1<!-- note -->2</A>", "A{' 1'}" },
                     { "<A><B>1", "A{'B'}" },
                     { "<A>1</A><B", "A{' 1'}" },
                     { "<A>1<2</A>", "A{' 1'}" },
                     { "</A</B<C>1</>", "A<B<C{' 1'}" },
                     { "<A<?><B>1</B>", "B{' 1'}" } })
        EXPECT_EQ (shown (CoreXml_().parse (c.text)), c.tree) << c.text;
}

TEST (XmlText, aSkippedTagMayBeOfAnyLength)
{
    EXPECT_EQ (shown (CoreXml_().parse ("<!-- " + repeated ("long ", 1000) + "--><A>1</A>")), "A{' 1'}");
}

TEST (XmlText, commentsAreStrippedInOnePass)
{
    struct Case
    {
        const char *text, *stripped;
    };
    for (auto& c : { Case { "a<!-- > -->b<!---->c", "abc" },
                     { "-->a<!--b-->c", "-->ac" },
                     { "a<!-->b-->c", "ac" },
                     { "a<!<!--b-->--c-->d", "ad" },
                     { "a<!--b-->c<!--d<!--e", "ac<!--d<!--e" } })
        EXPECT_EQ (stripXmlComments (c.text), c.stripped);

    EXPECT_EQ (shown (CoreXml_ (true).parse ("<A>1<!-- <B> -->2</A>")), "A{' 12'}");
}

TEST (XmlText, isWrittenByteForByte)
{
    struct Case
    {
        const char* tree;
        bool formatted, spaced;
        const char* text;
    };
    constexpr auto example = "A{' 5'} B{C{' x'}} D{''}";
    for (auto& c :
         { Case { example, false, false, "<A> 5 </A><B><C> x </C></B><D></D>" },
           { example, false, true, "<A> 5 </A><B><C> x </C></B><D></D>" },
           { example, true, false, "\r\n<A> 5 </A>\r\n<B>\r\n  <C> x </C>\r\n</B>\r\n<D></D>\r\n" },
           { example, true, true,
             "\r\n<A>\r\n 5 </A>\r\n<B>\r\n\r\n  <C> x </C>\r\n</B>\r\n<D>\r\n</D>\r\n" },
           { "A{B{C{'1'}}}", true, false, "\r\n<A>\r\n  <B>\r\n    <C> 1 </C>\r\n  </B>\r\n</A>\r\n" },
           { "A{B{'' C{'1'}}}", true, false, "\r\n<A>\r\n  <B>    <C> 1 </C>\r\n</B>\r\n</A>\r\n" },
           { "a {'1' '1' '<&>'}", false, false, "<a > 1  1  (&> </a >" },
           { "/<b>{'1'} ?{'1'} !-{'1'}", false, false, "<((b)> 1 </((b)><(> 1 </(><(-> 1 </(->" },
           { "'A' A{' 5'}", true, false, "\r\n<A> 5 </A>\r\n" } })
        EXPECT_EQ (writeXmlText (tree (c.tree).get(), c.formatted, c.spaced).view(), c.text) << c.tree;
}

TEST (XmlText, valuesGainBlanksOnTheirFirstTripAndThenStayAsTheyAre)
{
    for (const auto formatted : { false, true })
    {
        const auto text = writeXmlText (tree ("A{' 5'} B{C{' x'}} D{''}").get(), formatted);
        CoreXml_ document;
        EXPECT_EQ (shown (document.parse (text)), "A{'  5 '} B{C{'  x '}} D{''}");
        EXPECT_EQ (document.toText (formatted, false).view(), text.view());
    }
}

TEST (XmlText, nestsUpTo512Deep)
{
    const auto deepest = repeated ("<A>", 512) + " 1 " + repeated ("</A>", 512);
    CoreXml_ document;
    document.parse (deepest);
    document.parse (document.toTextAs (false, false, true));
    EXPECT_EQ (document.toText (false, false).view(), deepest);

    EXPECT_THROW (document.parse ("<A>" + deepest), CoreAnsx);
    EXPECT_NO_THROW (
        document.parse (writeXmlText (tree (repeated ("A{", 513) + "'1'" + repeated ("}", 513)).get())));
}
} // namespace vorlan
