// Reading and writing the JSON text form.
#include "engine/documents/formats/json_text.h"
#include "engine/documents/keyword_document.h"
#include "engine/runtime/engine_error.h"
#include "tests/engine/documents/tree_notation.h"

#include <gtest/gtest.h>

namespace vorlan
{
using test::repeated;
using test::shown;
using test::tree;

namespace
{
struct Reading
{
    const char *text, *tree;
};

void expectReadings (std::initializer_list<Reading> readings)
{
    for (auto& reading : readings)
        EXPECT_EQ (shown (CoreXml_().parse (reading.text)), reading.tree) << reading.text;
}
} // namespace

TEST (JsonText, membersBecomeElements)
{
    expectReadings ({ { "{}", "''" },
                      { R"({"A": 12 ," b":true,"C":"","D":{}})", "A{'  12 '}  b{' true'} C{''} D{''}" },
                      { R"({"A":12:30})", "A{' 1230'}" },
                      { R"({"A": x"a,b:c" y})", "A{' a,b:c'}" },
                      { R"({"A\"B\nC":"\\\\ \\\ \n"})", R"(ABC{' \\ \\ \n'})" },
                      { R"({"1":{"B":2},"C":3})", "C{' 3'}" },
                      { R"({"_A":[1,{"B":2}]," ":1,"C":3})", "C{' 3'}" },
                      { R"({"A":1}{"B":2})", "A{' 1'}" } });
}

TEST (JsonText, arraysBecomeRunsOfElements)
{
    expectReadings ({ { R"({"A": [1, 2, 3],"B":4})", "A{'  1'} A{'  2'} A{'  3'} B{' 4'}" },
                      { R"({"A":[{"X":1},{"X":2}]})", "A{X{' 1'}} A{X{' 2'}}" },
                      { R"({"A":[{"X":1}]})", "A{X{' 1'}}" },
                      { R"({"A":[5]})", "'A' A{' 5'}" },
                      { R"({"A":[]})", "'A' A{''}" } });
}

TEST (JsonText, bracketsBetweenQuotesAreText)
{
    expectReadings ({ { R"({"A":"x}y","B":1})", "A{' x}y'} B{' 1'}" },
                      { R"({"A":["[24 bit]","{"],"B":1})", "A{' [24 bit]'} A{' {'} B{' 1'}" },
                      { R"({"1":"}","B":1})", "B{' 1'}" } });
}

TEST (JsonText, readingStopsWhereTheTextIsCutOff)
{
    expectReadings ({ { R"({"A":[1)", "A{' 1'}" },
                      { R"({"A":[1,)", "A{' 1'}" },
                      { R"({"A":[1,{"B":["x)", "A{' 1'} A{B{' x'}}" },
                      { R"({"A\)", "A{''}" },
                      { "{", "" } });
}

TEST (JsonText, isWrittenSortedByBytesWithEqualNamesInTheirOrder)
{
    const auto root = tree ("b{'1'} \xE9{'2'} Z {'9'} A{'\\ \", \"'} Z{'3'} Z{'5'}");
    EXPECT_EQ (writeJsonText (root.get()).view(),
               "{\"A\":\"\\\\ ', '\",\"Z\":[\"9\",\"3\",\"5\"],\"b\":\"1\",\"\xE9\":\"2\"}");
}

// Long enough that a sort which isn't stable shows.
TEST (JsonText, aLongArrayKeepsItsOrder)
{
    std::string text = R"({"A":["0")";
    for (int item = 1; item < 40; ++item)
        text += ",\"" + std::to_string (item) + "\"";
    text += "]}";
    EXPECT_EQ (writeJsonText (CoreXml_().parse (text)).view(), text);
}

TEST (JsonText, isFormattedByteForByte)
{
    const auto root = tree ("NAME{' Foo'} GAIN{' 5'} GAIN{Y{' 6'}} SUB{X{' 1'}}");
    EXPECT_EQ (writeJsonText (root.get(), true).view(), "{\r\n"
                                                        " \"GAIN\":[\r\n"
                                                        "  \"5\",\r\n"
                                                        "  {\r\n"
                                                        "   \"Y\":\"6\"\r\n"
                                                        "  }\r\n"
                                                        " ],\r\n"
                                                        " \"NAME\":\"Foo\",\r\n"
                                                        " \"SUB\":{\r\n"
                                                        "   \"X\":\"1\"\r\n"
                                                        " }\r\n"
                                                        "}");
}

TEST (JsonText, isWrittenBackWithoutLosingAMember)
{
    struct Case
    {
        const char *read, *written;
    };
    for (auto& c : { Case { R"({"A":[{"X":1},{"X":2}]})", R"({"A":[{"X":"1"},{"X":"2"}]})" },
                     { R"({"A":[5]})", R"({"A":"5"})" },
                     { R"({"S":{"B":[],"A":[5]}})", R"({"S":{"A":"5","B":""}})" },
                     { R"({"P":"C:\\[24 bit]\\","Q":1})", R"({"P":"C:\\[24 bit]\\","Q":"1"})" },
                     { "{}", R"({""})" } })
    {
        CoreXml_ document;
        EXPECT_EQ (writeJsonText (document.parse (c.read)).view(), c.written);
    }
}

TEST (JsonText, failsBeyondItsLimits)
{
    const auto arrayNamed = [] (int letters) { return "{\"" + repeated ("A", letters) + "\":[1,2]}"; };
    CoreXml_ document;

    EXPECT_NO_THROW (document.parse (repeated (R"({"A":)", 512)));
    EXPECT_THROW (document.parse (repeated (R"({"A":)", 513)), CoreAnsx);
    EXPECT_THROW (document.parse (repeated (R"({"1":[)", 513)), CoreAnsx);
    EXPECT_NO_THROW (document.parse (arrayNamed (255)));
    EXPECT_THROW (document.parse (arrayNamed (256)), CoreAnsx);
}
} // namespace vorlan
