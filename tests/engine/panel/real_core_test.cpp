// The boot, the loads and the control slots against a real core, on a copy of the shipped content.
#include "engine/panel/widgets/field_sets.h"
#include "engine/runtime/text/text_editing.h"
#include "tests/engine/panel/stepped_engine.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

#include <future>

using namespace test;

namespace
{
// Drives the panel over a real core, cycle by cycle, and checks the pages it passes, the opcodes
// it reports and the variables it leaves in the core. Each test gets its own copy of the shipped
// content in a temporary folder, so it may rewrite the configuration without touching the shipped
// one or another test. Such a change has to be made before the engine is built on the folder.
struct RealCore : testing::Test
{
    RealCore()
    {
        // Windows finds no folder whose name ends in a separator.
        const auto pathOf = [] (const std::string& text)
        { return std::u8string (text.begin(), text.end() - 1); };
        // The last character of both paths is dropped unchecked, so both must end in a separator.
        std::filesystem::copy (pathOf (kShippedContent), pathOf (folder.path()),
                               std::filesystem::copy_options::recursive);
    }

    void configure (std::string_view setting, std::string_view replacement)
    {
        folder.write ("ORVANTHELIUM.XML",
                      replaceAll (folder.read ("ORVANTHELIUM.XML"), setting, replacement));
    }

    TemporaryFolder folder;
};
} // namespace

TEST_F (RealCore, aFastBootIsReportedInTheFirstCycle)
{
    SteppedEngine engine (folder.path());
    engine.cycle();
    EXPECT_EQ (engine.host.opcodes(), "2");
}

TEST_F (RealCore, aSlowBootIsReportedInTheTwelfthAndTakesNoRequestBefore)
{
    configure ("<FASTBOOT>1", "<FASTBOOT>0");
    SteppedEngine engine (folder.path());
    // Stops one cycle short of the end of the boot, where a request is refused and nothing has
    // been reported yet.
    engine.cycle (11);
    EXPECT_FALSE (engine.panel->selectProgram ("Pre X1", 1));
    EXPECT_EQ (engine.host.opcodes(), "");

    engine.cycle();
    EXPECT_EQ (engine.host.opcodes(), "2");

    // The request runs on a second thread while this one goes on cycling, so it can return even if
    // it needs the panel's cycles for that. The load itself is finished by settle() afterwards.
    auto request = std::async (std::launch::async, [&] { return engine.panel->selectProgram ("Pre X1", 1); });
    while (request.wait_for (std::chrono::milliseconds (1)) != std::future_status::ready)
        engine.cycle();
    engine.settle();
    EXPECT_TRUE (request.get());
    EXPECT_EQ (engine.core.getbs (TextId::programName).view(), "Pre X1");
}

TEST_F (RealCore, withoutAConfigurationTheBootEndsOnTheErrorPage)
{
    SteppedEngine engine (folder.path ("Nothing/"));
    // The failure reaches the host through its own call, once, and not as an opcode.
    EXPECT_EQ (engine.settle(), (std::vector { 21, 22 }));
    EXPECT_EQ (engine.host.opcodes(), "");
    EXPECT_EQ (engine.host.bootFailures, 1);

    const auto lines = engine.screen();
    EXPECT_EQ (lines[0], "KALVIMOR LOADER ver 1.4.556");
    EXPECT_TRUE (lines[2].starts_with (" 2  MASTER Ko: master descriptor not found (")) << lines[2];
}

TEST_F (RealCore, anItemIsLoadedUnlessItIsUnknownOrLoadedAlready)
{
    SteppedEngine engine (folder.path());
    engine.settle();

    struct Case
    {
        const char* name;
        bool loads;
        const char* program;
    };
    // The cases build on each other: the second is refused because the first has loaded that very
    // program, and the unknown name must leave it in place.
    for (const auto& c : { Case { "Pre X1", true, "Pre X1" },
                           { "Pre X1", false, "Pre X1" },
                           { "Unknown", false, "Pre X1" },
                           { "Pre X8", true, "Pre X8" } })
    {
        SCOPED_TRACE (c.name);
        engine.host.forgetOpcodes();
        EXPECT_EQ (engine.panel->selectProgram (c.name, 1), c.loads);
        // A load passes pages 25 and 23 on its way back to 0. After a refusal, settle() still runs
        // one cycle and so finds page 0 alone.
        EXPECT_EQ (engine.settle(), (c.loads ? std::vector { 25, 23, 0 } : std::vector { 0 }));
        EXPECT_EQ (engine.host.opcodes(), c.loads ? "61" : "");
        EXPECT_EQ (engine.core.getbs (TextId::programName).view(), c.program);
    }
}

// The processor's interpreter never ends this step without a program number.
TEST_F (RealCore, aBatchThatNeverEndsIsBrokenOff)
{
    SteppedEngine engine (folder.path());
    engine.settle();
    // Drops the "2" that the boot reported, so that only the reload is compared below.
    engine.host.forgetOpcodes();

    EXPECT_TRUE (engine.panel->reloadProgram (batch_step::readProgram));
    // settle() throws after 30 seconds, so getting here shows that the panel gave the batch up by
    // itself. Pages and opcodes are the same as for a load that succeeds.
    EXPECT_EQ (engine.settle(), (std::vector { 25, 23, 0 }));
    EXPECT_EQ (engine.host.opcodes(), "61");
    EXPECT_FALSE (engine.core.getbb (BoolId::bypass));
}

TEST_F (RealCore, fieldsWorkThroughTheControlSlotsAndLeaveTheProgramsMixesAlone)
{
    SteppedEngine engine (folder.path());
    engine.settle();
    auto& handle = engine.panel->handle();
    // Set before the fields borrow the control slots, as the value that has to be found there
    // again at the end.
    handle.setbd (DoubleId::parameterBasePlainActive, -0.5, element (control_slot::value));

    PanelScreen screen (58, 14, 0);
    ValueFieldSet fields (screen, handle, engine.host);
    fields.create (2);
    fields[1].place ({ .row = 2, .width = 6 });
    fields[1].setRange (-40, 40, 0.1);
    fields.endSetUp();

    // A press without any movement must not count as a change.
    fields.press (1, 2, true);
    fields.update();
    EXPECT_FALSE (fields[1].takeChange());

    // The update has to see the moved pointer before the drag ends; the one after it shows that
    // the value stays.
    engine.host.movePointer ({ 0, -10, true });
    fields.update();
    fields.endDrag();
    fields.update();
    EXPECT_NEAR (fields[1].value(), 9.7, 1e-9);

    // With the fields gone, the slot must be back at the position of the -0.5 set at the start,
    // not at that of the dragged 9.7.
    fields.create (0);
    EXPECT_NEAR (control_slot::position (handle, control_slot::value), 0.25, 1e-9);
}
