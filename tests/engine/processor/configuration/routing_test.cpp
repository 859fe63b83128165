// Routing documents, and configurations and routings that are damaged.
#include "engine/documents/formats/xml_text.h"
#include "tests/engine/processor/processor_fixture.h"
#include "tests/support/mutation_fuzzer.h"

#include <cmath>

namespace
{
using namespace vorlan;
using test::tag;

std::string cell (int column, int setup, const std::string& content = {})
{
    return tag ("COL" + std::to_string (column), tag ("SETUP", std::to_string (setup)) + content);
}

std::string function (const std::string& furtherKeys = {})
{
    return tag ("CHANFUN2", tag ("FUN", "copy") + tag ("B", "1") + furtherKeys);
}

const auto kRouting = tag (
    "ROUTING",
    tag ("ROW0", cell (0, 2))
        + tag ("ROW1", cell (0, 3) + cell (1, 1, tag ("INPUT", "4") + function (tag ("CONFIGB1", "2")))));

struct Routing : test::ProcessorFixture
{
    Routing()
    {
        keys["ROUTINGSUBPATH"] = "Routings/";
        keys["DYNAMICCHANFUN"] = "1";
        keys["FADEINBYPASS"] = "0";
    }

    std::string operandB() { return text (TextId::channelOperandB, element (1)); }
};

TEST_F (Routing, theCellOfTheSetupGivesPlaceChannelsAndFunctions)
{
    struct Case
    {
        std::string document;
        int cell, row, input;
        const char *first, *second;
    };
    const Case cases[] = {
        { kRouting, 2, 1, 4, "NULL", "copy" },
        { tag ("ROUTING", tag ("ROW0", cell (0, 2)) + tag ("ROW2", cell (0, 1, function()))), -1, 7, 0,
          "NULL", "NULL" },
        { tag ("OTHER", "1"), -1, 7, 6, "sum", "NULL" },
        { kRouting + "</A></B>", -2, 7, 6, "sum", "NULL" },
    };
    keys.insert ({ { "ROUTINGROMNAME", "R.xml" },
                   { "ROW", "7" },
                   { "INPUT", "6" },
                   { "CHANFUN1", tag ("FUN", "sum") } });

    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.document);
        folder.write ("Routings/R.xml", c.document);
        ASSERT_FALSE (construct().constructionFailed());
        EXPECT_EQ (processor->getbh (ShortId::routingCell), c.cell);
        EXPECT_EQ (processor->getbb (BoolId::routingFound), c.cell != -2);
        EXPECT_EQ (processor->getbh (ShortId::row), c.row);
        EXPECT_EQ (processor->getbh (ShortId::routingInput), c.input);
        EXPECT_EQ (text (TextId::channelFunction, element (0)), c.first);
        EXPECT_EQ (text (TextId::channelFunction, element (1)), c.second);
    }
}

TEST_F (Routing, aProgramPicksTheRoutingAndItsVariant)
{
    folder.write ("Routings/R.xml", kRouting);
    folder.write ("Routings/Plain.xml", tag ("ROUTING", tag ("ROW0", cell (0, 1, function()))));
    const auto plain = addProgram ("A", tag ("ROUTINGROMNAME", "R.xml"));
    const auto variant = addProgram ("B", tag ("CHANFUNCONFIG", "1"));
    const auto other = addProgram ("C", tag ("ROUTINGROMNAME", "Plain.xml") + tag ("CHANFUNCONFIG", "1"));
    EXPECT_EQ (boot().getbh (ShortId::routingCell), -1);

    select (plain);
    EXPECT_EQ (operandB(), "1");
    EXPECT_FALSE (processor->getbb (BoolId::channelFunctionsChanged));

    select (variant);
    EXPECT_EQ (operandB(), "2");
    EXPECT_TRUE (processor->getbb (BoolId::channelFunctionsChanged));

    select (other);
    EXPECT_EQ (operandB(), "1");
}

TEST_F (Routing, noDamagedDocumentDoesHarm)
{
    boot();
    test::fuzz ({ .seeds = { kRouting },
                  .tokens = { "<ROW0>", "<COL1>", "</COL0>", "<CHANFUN24>", "99999999999" },
                  .rounds = 300 },
                [this] (const std::string& document)
                {
                    folder.write ("Routings/R.xml", document);
                    processor->setbs (TextId::routingName, "R.xml");
                    parts().configuration.channelFunctions.selectVariants (1);
                    EXPECT_GE (processor->getbh (ShortId::routingCell), -2);
                });
}

// A configuration may name any folder and write there: this one is kept to the test's own.
bool staysAtHome (const CoreNode& node)
{
    const auto name = node.name().toUpper();
    return ! name.find ("..") && ! name.find ("REDIRECT") && ! name.find ("FORCELOG") && ! name.find (".V2S")
           && ! name.find ("DATAPATH")
           && std::ranges::all_of (node.children(), [] (auto& child) { return staysAtHome (*child); });
}

TEST (ConfigurationFuzz, noDamagedConfigurationDoesHarm)
{
    test::ProcessorRig rig;
    rig.addKernelProgram ("Kernel", { 0.5, 0.25 }, true, tag ("SMOOTH", "1") + tag ("FEEDBACKFACTOR", "10"));
    rig.keys.erase ("DATAPATH");
    rig.construct();
    rig.arguments.quiet = true;
    rig.arguments.pool->setLimit (16 << 20);

    std::string common;
    for (const auto& [key, value] : rig.keys)
        common += tag (key, value);

    test::FuzzPlan plan { .seeds = {},
                          .tokens = { "-1", "0", "1", "7", "65536", "2147483647", "1e30", "nan" },
                          .rounds = 60 };
    for (const auto* further :
         { "<ZEROLATENCY>1</ZEROLATENCY><EXTDELAYCOMPENSATION>64</EXTDELAYCOMPENSATION><METERTYPE>33</"
           "METERTYPE>"
           "<GAINBYPASS>-3</GAINBYPASS><PROTECTIONDB>6</PROTECTIONDB><CONVXFADE>100</CONVXFADE><OTIMED>20</"
           "OTIMED>",
           "<THREADS>1</THREADS><THREADSMINDIM>64</THREADSMINDIM><WORKBUFFER>512</WORKBUFFER><HDIM>2</HDIM>"
           "<HDIMMAX>2</HDIMMAX><PROGRAMRATE>100</PROGRAMRATE><AHEADLENGTH>900</AHEADLENGTH><MIXRATE>50</"
           "MIXRATE>",
           "<PARTITIONEDLATENCY>1</PARTITIONEDLATENCY><HOSTBUFFER>4</HOSTBUFFER><FORCEINITRATE>8000</"
           "FORCEINITRATE>"
           "<EXPORTAUDIOQUALITY>4</EXPORTAUDIOQUALITY><FADEOUTBYPASS>9</FADEOUTBYPASS><GAINPADINTRIMSYNC>1</"
           "GAINPADINTRIMSYNC>"
           "<SETUP1><MIDICTRMIX1>7</MIDICTRMIX1><CHANFUN1><FUN>sum</FUN></CHANFUN1><PROCESSRATE>9</"
           "PROCESSRATE></SETUP1>"
           "<PATCH><PATCHLIST><PATCH><KEY>Kernel</KEY><CONTENT><PROGRAM><MIX1>1</MIX1></PROGRAM></CONTENT></"
           "PATCH></PATCHLIST></PATCH>" })
        plan.seeds.push_back (tag ("MASTER", common + further));

    test::fuzz (plan,
                [&] (const std::string& damaged)
                {
                    const auto root = readTreeOrNull (damaged);
                    auto* master = root != nullptr ? root->findChild ("MASTER") : nullptr;
                    if (root != nullptr && ! staysAtHome (*root))
                        return;
                    if (master != nullptr)
                        master->addChild ("DATAPATH").addChild (" ");

                    rig.folder.write (rig.kConfigurationFile,
                                      master != nullptr ? writeXmlText (root.get()).text() : damaged);
                    rig.reconstruct().boot (true);
                    for (const auto sample : rig.play (std::vector (1500, 0.5), 700))
                        ASSERT_FALSE (std::isnan (sample));

                    rig.processor.reset();
                    EXPECT_EQ (rig.arguments.pool->allocated(), 0);
                });
}
} // namespace
