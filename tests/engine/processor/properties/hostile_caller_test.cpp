// Chunks and typed calls as a damaged project or a careless peer might send them.
#include "tests/engine/processor/properties/rich_program.h"
#include "tests/support/mutation_fuzzer.h"

#include <cmath>
#include <random>

namespace vorlan
{
namespace
{
using namespace test;

struct HostileCaller : ProcessorFixture
{
    HostileCaller()
    {
        keys["FADEOUTBYPASS"] = "0"; // nobody waits for a fade
        keys["NODROP"] = keys["DYNAMICRATECONVERSION"] = "1";
        keys["HDIMMAX"] = "2";
        arguments.pool->setLimit (64 << 20);
        folder.write ("Outside.xml", kOutside);
    }

    // Replaces all files that the previous round may have saved.
    CorePrct& bootFromFreshFiles()
    {
        listEntries.clear();
        addProgram ("Init", kGainPad);
        addRichProgram (*this);
        addProgram ("Plain", kGainPad);
        folder.write ("Lists/Other.xml", tag ("SETUP", listEntry (1, "Plain.xml")));
        return boot();
    }

    // Only programs, lists and the configuration are the processor's to write.
    void expectNothingElseChanged() const
    {
        EXPECT_EQ (folder.read ("Outside.xml"), kOutside);
        const std::filesystem::directory_iterator entries (folder.path());
        EXPECT_EQ (std::distance (begin (entries), end (entries)), 5);
    }

    const std::string kOutside = programText ("Outside", kGainPad);
};

// The ids and values come from the input, so that the fuzzer can show what failed.
class RandomCalls
{
public:
    explicit RandomCalls (const std::string& input)
        : random (std::uint32_t (std::hash<std::string>() (input)))
    {
    }

    void callOnce (CorePrct& p)
    {
        const auto id = below (565);
        const auto address = below (10) == 0 ? VariableAddress() : element (index(), index());

        p.setbb (BoolId (id), below (2) == 0, address);
        p.setbd (DoubleId (id), real(), address);
        p.setbl (LongId (id), whole(), address);
        p.setbi (IntId (id), whole(), address);
        p.setbh (ShortId (id), std::int16_t (whole()), address);
        p.setbs (TextId (id), text(), address);
        p.setbv (CommandId (id), address);

        p.getbb (BoolId (id), address);
        p.getbd (DoubleId (id), address);
        p.getbl (LongId (id), address);
        p.getbi (IntId (id), address);
        p.getbh (ShortId (id), address);
        p.getbs (TextId (id), address);
    }

    Keys batchArguments()
    {
        Keys values { { "LIBRARY", text() }, { "VERSIONINGNAME", text() }, { "BVFORCEHYBRID", text() } };
        for (const auto* key : { "NEWPROGRAM", "OLDPROGRAM", "PROG", "BANK" })
            values[key] = std::to_string (index());
        return values;
    }

    const char* batchStep()
    {
        return oneOf ({ "READSETUP", "CLEARBANK", "SAVEBANK", "READPROGRAM", "READPROGRAMNOMEMORY",
                        "READPROGRAMGAINNOMEMORY", "READPROGRAMSKIPINITNOMEMORY", "DELETEMEMORYLOC",
                        "OVERWRITEMEMORYLOC", "REPLACEMEMORYLOC", "SAVEPROGRAM", "VERSIONING", "CHANGEHYBRID",
                        "CHANGEMONO", "DYNAMICRELOAD" });
    }

private:
    int below (std::size_t count) { return int (random() % count); }

    template <typename Value>
    Value oneOf (std::initializer_list<Value> values)
    {
        return values.begin()[below (values.size())];
    }

    std::int32_t index() { return below (4) != 0 ? below (3) : whole(); }
    std::int32_t whole()
    {
        return oneOf (
            { 0, 1, 2, 3, -1, 9, 12, 20, 58, 128, 4000, 48000, 32767, -32768, INT32_MAX, INT32_MIN });
    }
    double real()
    {
        return oneOf ({ 0.0, 0.5, 1.0, -1.0, 2000.0, 1e-310, 1e12, 1e308, -1e308, HUGE_VAL, std::nan ("") });
    }

    const char* text()
    {
        return oneOf ({ "", "0", "1", "NULL", "MIX1", "EVF1", "1e999", "<", "Other.xml", "New", "../Outside",
                        "../Outside.xml", "../New",
                        "<SETUP><PROGRAM><SEQUENCE>1</SEQUENCE><FILENAME>../Outside.xml</FILENAME></"
                        "PROGRAM></SETUP>" });
    }

    std::mt19937 random;
};
} // namespace

TEST_F (HostileCaller, noChunkDoesHarm)
{
    auto& first = bootFromFreshFiles();
    const std::string withoutList = first.getck (false).text();
    first.setbs (TextId::setupText, folder.read ("Lists/Other.xml"));
    first.setbi (IntId::chunkMode, 4);

    const FuzzPlan plan {
        .seeds = { withoutList, first.getck (false).text(), first.getck (true).text(),
                   tag ("SETUP", tag ("VIRELPLUGIN", tag ("NAME", "Desk") + tag ("SEQUENCE", "4"))) },
        .tokens = { "../", "-1", "2000000000", "1e999", tag ("FORCERATE", "8000"),
                    tag ("ORIGINALFILENAME", "../Outside.xml"), tag ("WASCRYPTED", "1"),
                    tag ("PROGRAMLAZY", ""), tag ("PATCH", ""), tag ("FORCEHYBRID", "1") },
        .rounds = 50
    };
    fuzz (plan,
          [&] (const std::string& chunk)
          {
              auto& p = bootFromFreshFiles();
              p.setck (chunk);
              play (std::vector (1200, 0.5));
              p.setck (p.getck (true));
              p.setck (p.getck (false));

              runBatch ("SAVEPROGRAM");
              expectNothingElseChanged();
          });
}

TEST_F (HostileCaller, aProgramThatIsMadeToPlayBeforeTheBootDoesNoHarm)
{
    bootFromFreshFiles();
    auto& p = reconstruct();
    p.setbs (TextId::loadList, "Boot.xml", element (0));
    select (1);
    p.setbb (BoolId::standby, false);
    p.setbh (ShortId::optimisationLevel, 12);
    EXPECT_TRUE (std::isfinite (settledGain()));

    EXPECT_TRUE (p.boot (true).succeeded);
    EXPECT_NEAR (settledGain(), 0.5, 1e-9);
}

TEST_F (HostileCaller, noTypedCallDoesHarm)
{
    fuzz ({ .seeds = { "any text will do" }, .rounds = 25 },
          [&] (const std::string& input)
          {
              auto& p = bootFromFreshFiles();
              RandomCalls calls (input);
              for (int round = 0; round < 8; ++round)
              {
                  try
                  {
                      for (int call = 0; call < 100; ++call)
                          calls.callOnce (p);
                  }
                  catch (const OutOfMemory&)
                  {
                  }
                  p.setbb (BoolId::bypass, false);
                  play (std::vector (1200, 0.5));
                  runBatch (calls.batchStep(), calls.batchArguments());
              }
              expectNothingElseChanged();
          });
}
} // namespace vorlan
