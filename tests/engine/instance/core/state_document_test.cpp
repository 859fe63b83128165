// An instance's state as one text, and the setups that a processor hosts.
#include "engine/runtime/text/text_editing.h"
#include "tests/engine/instance/fake_processor.h"
#include "tests/support/mutation_fuzzer.h"

#include <gtest/gtest.h>

namespace test
{
namespace
{
constexpr auto kChunk = FakeProcessor::kChunk;

std::string packed (std::string_view text)
{
    return replaceChar (text, ' ', 0).text();
}

void giveOwnChunk (FakeProcessor& fake)
{
    fake.put (kChunk, "<PROGRAM> p" + std::to_string (fake.slot) + " </PROGRAM>");
}

Lines chunksReceived (FakeFactory& fakes)
{
    auto lines = fakes.take (kChunk);
    std::ranges::transform (lines, lines.begin(), packed);
    std::ranges::sort (lines);
    return lines;
}

TEST (StateDocument, holdsEverySlotAndTheStoredTextsAndSurvivesARoundTrip)
{
    FakeCore first (3, giveOwnChunk), second (3);
    first.core.setbs (TextId::popupMenu, "Warm", element (1));
    first.core.setbs (TextId::meta, "a<b", element (0));

    const auto state = first.core.getck (false);
    EXPECT_EQ (packed (state), "<PROGRAM>p0</PROGRAM><SETUP><MULTI>3</MULTI><POPUPMENU1>Warm</POPUPMENU1>"
                               "<SETUP2><PROGRAM>p1</PROGRAM></SETUP2><SETUP3><PROGRAM>p2</PROGRAM></SETUP3>"
                               "<META1>a(b</META1></SETUP>");
    EXPECT_EQ (first.core.getck (false, true).find ("POPUPMENU"), 0);

    second.core.setck (state);
    EXPECT_EQ (second.core.getck (false).view(), state.view());
    EXPECT_EQ (second.fakes.take (CommandId::tickModulators), (Lines { "2", "1", "0" }));
    EXPECT_TRUE (second.core.getbb (BoolId::popupChanged));

    second.core.setck ("<SETUP><MULTI>1</MULTI></SETUP>");
    EXPECT_EQ (second.core.getbs (TextId::meta, element (0)), "");
    EXPECT_EQ (second.core.getbs (TextId::popupMenu, element (1)), "Warm");
}

TEST (StateDocument, isNoMoreThanTheFirstSlotsWhenThatHasNone)
{
    FakeCore made (2, giveOwnChunk);
    made.fakes[0].put (kChunk, "NOCHUNK");
    EXPECT_EQ (made.core.getck (false), "NOCHUNK");
    made.fakes[0].put (kChunk, "");
    EXPECT_EQ (made.core.getck (false), "");
}

TEST (StateDocument, givesEachSlotItsShare)
{
    const std::string three =
        "<SETUP><MULTI>3</MULTI><SETUP2><B>b</B></SETUP2><SETUP3><C>c</C></SETUP3></SETUP>";
    const std::string gap = "<SETUP><MULTI>2</MULTI></SETUP>", single = "<PROGRAM>p</PROGRAM>",
                      broken = "<A>1</A></A>";

    struct Case
    {
        std::string state;
        Lines expected;
    };
    for (const auto& c : { Case { three, { "0=" + three, "1=<B>b</B>" } },
                           { gap, { "0=" + gap, "1=NOCHUNK" } },
                           { single, { "0=" + single } },
                           { broken, { "0=" + broken } },
                           { "NOCHUNK", { "0=NOCHUNK", "1=NOCHUNK" } },
                           { std::string ("NOCHUNK", 8), { "0=NOCHUNK", "1=NOCHUNK" } },
                           { "", { "1=NOCHUNK" } },
                           { single + std::string (4 << 20, ' '), {} } })
        for (const int threshold : { 0, 2 })
        {
            FakeCore made (2, [&] (auto& fake) { fake.put (ShortId::disableParallelVarsBatch, threshold); });
            made.core.setck (c.state);
            EXPECT_EQ (chunksReceived (made.fakes), c.expected) << c.state.substr (0, 40) << " " << threshold;
        }
}

// The first processor hosts a setup of three.
struct HostedSetup : testing::Test, FakeCore
{
    static constexpr auto kHostChunk = "<SETUP><VIRELPLUGIN><NAME>rack</NAME></VIRELPLUGIN></SETUP>";

    static void setUp (FakeProcessor& fake)
    {
        giveOwnChunk (fake);
        fake.put (ShortId::setupCount, 3).put (TextId::setupRomName, "List.xml").gain = 2;
        if (fake.slot == 0)
            fake.put (BoolId::pluginProgram, true)
                .put (TextId::locationPath, "racks/Big.XML")
                .put (IntId::sampleRate, 48000)
                .put (ShortId::meterType, 2)
                .put (kChunk, kHostChunk)
                .gain = 100;
    }

    HostedSetup() : FakeCore (1, setUp) { core.setbv (CommandId::reloadSetup); }

    // As a real host does with the text that it is handed.
    std::string handOver()
    {
        core.setbv (CommandId::handOverNestedState);
        const std::string nested (fakes[0].getbs (TextId::locationDocument));
        fakes[0].put (kChunk, nested);
        return nested;
    }
};

TEST_F (HostedSetup, playsInFrontOfItsHostWhichOnlyKeepsTime)
{
    ASSERT_EQ (core.slotCount(), 4);
    EXPECT_TRUE (core.getbb (BoolId::pluginProgram, inInstance (3)));
    EXPECT_EQ (core.getbh (ShortId::instanceNumber, inInstance (3)), 4);
    EXPECT_EQ (Block ({ 1, 5 }).through (core), (Pair { 8, 40 }));
    EXPECT_EQ (fakes[0].framesAdvanced, 4);

    const auto& third = fakes.arguments[3];
    EXPECT_EQ (std::tuple (third.moduleFolder.view(), third.configFileName.view(), third.sampleRate,
                           third.setupNumber),
               std::tuple ("racks/", "Big", 48000, 3));
    EXPECT_EQ (fakes.take (TextId::setupRomName), (Lines { "2=List2.XML", "3=List3.XML" }));
    EXPECT_EQ (fakes.take (ShortId::meterType), Lines { "1=2" });
    EXPECT_EQ (fakes.take (BoolId::bootStep).size(), 3u);
    EXPECT_NE (packed (core.getck (false)).find ("</SETUP4><VIRELPLUGIN>4</VIRELPLUGIN>"), std::string::npos);
}

TEST_F (HostedSetup, goesAgainWhenItsHostLoadsAnotherProgram)
{
    auto& bus = *fakes.arguments[0].syncBusBank;
    bus.reserve (0, 1);
    bus.storeValue (0, 1);
    fakes[0].put (BoolId::pluginProgram, false);
    core.setbv (CommandId::reloadSetup);
    EXPECT_EQ (core.slotCount(), 1);
    EXPECT_EQ (bus.fetchValue (0), 0);
    EXPECT_EQ (Block ({ 1, 5 }).through (core), (Pair { 100, 500 }));
}

TEST_F (HostedSetup, comesBackFromTheStateThatItsHostWasHanded)
{
    fakes[2].put (kChunk, "<PROGRAM>edited</PROGRAM>");
    const auto once = handOver();
    EXPECT_NE (once.find ("VIRELINCEPTION"), std::string::npos);
    EXPECT_EQ (handOver(), once);

    core.setbv (CommandId::reloadSetup);
    ASSERT_EQ (fakes.made.size(), 7u);
    EXPECT_EQ (packed (fakes[5].getck (false)), "<PROGRAM>edited</PROGRAM>");
}

TEST_F (HostedSetup, isRebuiltAroundItsHostByAProject)
{
    const auto state = core.getck (false);
    FakeCore fresh (1, setUp);

    for (auto* restored : { static_cast<FakeCore*> (this), &fresh })
    {
        restored->fakes[0].put (kChunk, "");
        restored->core.setck (state);

        ASSERT_EQ (restored->core.slotCount(), 4);
        EXPECT_EQ (packed (restored->fakes[0].getck (false)), kHostChunk);
        EXPECT_EQ (packed (restored->fakes.made.back()->getck (false)), "<PROGRAM>p3</PROGRAM>");
    }
}

TEST (StateDocument, fuzzedOnesLeaveACoreThatPlaysAndSaves)
{
    const FuzzPlan plan {
        .seeds = { "<PROGRAM>p</PROGRAM><SETUP><MULTI>3</MULTI><POPUPMENU1>a</POPUPMENU1><SETUP2><B>b</B></"
                   "SETUP2>"
                   "<SETUP3>NOCHUNK</SETUP3><META4>7</META4></SETUP>",
                   "<SETUP><MULTI>3</MULTI><SETUP3><SETUP><VIRELPLUGIN><VIRELINCEPTION><SETUP><MULTI>3</"
                   "MULTI>"
                   "<VIRELPLUGIN>3</VIRELPLUGIN></SETUP></VIRELINCEPTION></VIRELPLUGIN></SETUP></SETUP3>"
                   "<VIRELPLUGIN>3</VIRELPLUGIN></SETUP>",
                   "NOCHUNK" },
        .tokens = { "<SETUP>", "</SETUP>", "<VIRELPLUGIN>", "</VIRELPLUGIN>", "2147483647", "-2147483648",
                    "{" },
        .rounds = 100
    };

    fuzz (plan,
          [] (const std::string& state)
          {
              FakeCore made (
                  3, [] (auto& fake)
                  { fake.put (BoolId::pluginProgram, fake.slot == 2).put (ShortId::setupCount, 2); });
              made.core.setck (state);
              made.core.getbi (IntId::saveLocation);
              EXPECT_EQ (Block ({ 1, 5 }).through (made.core), (Pair { 1, 5 }));

              // A real processor would not hand rubbish back.
              made.fakes[0].put (kChunk, "<A>1</A>"),
                  made.fakes.made[made.fakes.made.size() - 2]->put (kChunk, "<A>1</A>");
              made.core.setbv (CommandId::handOverNestedState);
              EXPECT_EQ (made.core.slotCount(), 3);
          });
}
} // namespace
} // namespace test
