// The boot, and what every cycle does around the page: transitions, buttons, events, control strip, restore.
#include "engine/panel/panel_settings.h"
#include "engine/runtime/engine_error.h"
#include "engine/runtime/log/engine_log.h"
#include "tests/engine/panel/fake_engine.h"

using namespace test;

namespace
{
constexpr std::int16_t kButtonRow = 13;
constexpr std::size_t kStripRow = 14;

struct PanelBoot : testing::Test, FakeEngine
{
};

struct PanelCycle : testing::Test, FakeEngine
{
    // A batch's answer leads to any page.
    void goTo (const std::string& word)
    {
        core.forcedAnswer = word;
        panel->reloadProgram ("STEP");
        settle();
    }
};

std::string global (const std::string& keys)
{
    return tag ("GLOBAL", keys);
}
} // namespace

TEST (PageTable, wordsLeadWhereTheirFirstRowSays)
{
    struct Case
    {
        int from;
        const char* word;
        int to;
    };
    for (const auto& c : { Case { 21, "BOOT", 0 },
                           { 21, "BOO2", 18 },
                           { 21, "ERRR", 22 },
                           { 0, "ERRR", 0 },
                           { 17, "PROG", 18 },
                           { 18, "PROG", 0 },
                           { 19, "MAST", 2 },
                           { 24, "LIST", 17 },
                           { 23, "LIST", 1 },
                           { 2, "MAS2", 19 },
                           { 3, "MAS2", 3 },
                           { 18, "BTCH", 24 },
                           { 20, "BTCH", 23 },
                           { 0, "PRO3", 20 },
                           { 0, "EDIT", 6 },
                           { 5, "prog", 5 },
                           { 7, "", 7 } })
        EXPECT_EQ (int (CoreStte::step (PageNumber (c.from), c.word)), c.to) << c.from << c.word;
}

TEST (PageTable, everyButtonLeadsToItsPageFromTheOthersOfItsGroup)
{
    for (const auto group : pageButtonGroups())
        for (const auto& from : group)
            for (const auto& button : group)
                EXPECT_TRUE (from.page == button.page
                             || CoreStte::step (from.page, button.name) == button.page)
                    << from.name << " to " << button.name;
}

TEST (CoreHandle, showsAnotherSlotOnlyWhileThatIsSwitchedOn)
{
    FakeCore core;
    core.slots = 3;
    CoreHandle handle (core);

    handle.setbh (ShortId::shownInstance, 1);
    EXPECT_EQ (handle.getbh (ShortId::shownInstance), -1);

    handle.setbb (BoolId::instanceSelectable, true);
    handle.setbh (ShortId::shownInstance, -5);
    EXPECT_EQ (handle.getbh (ShortId::shownInstance), 0);
    handle.setbh (ShortId::shownInstance, 99);
    handle.setbi (IntId::turnWheel, 1, element (4));

    handle.setbb (BoolId::instanceSelectable, false);
    handle.setbv (CommandId::showLastSlot);
    EXPECT_EQ (handle.instance(), 2);
    EXPECT_EQ (core.takeWrites(), (Lines { "setbi 82 (4, -1) @2 = 1", "setbv 315" }));

    EXPECT_EQ (handle.serverName(), "0");
    core.remote = true;
    EXPECT_EQ (handle.serverName(), "studio");
}

TEST (CoreHandle, followsABatchStepUpInTheLastSlot)
{
    FakeCore core;
    core.slots = 4;
    CoreHandle handle (core);

    core.setbb (BoolId::locationLoaded, true);
    core.takeWrites();
    handle.getbb (BoolId::runBatchStep);
    EXPECT_EQ (core.takeWrites(), Lines {});

    core.setbb (BoolId::libraryReloadDue, true);
    core.setbb (BoolId::hostedSetupChanged, true);
    core.takeWrites();
    handle.getbb (BoolId::runBatchStep);
    EXPECT_EQ (core.takeWrites(), (Lines { "setbi 88 @3 = 0", "setbv 352" }));
    EXPECT_EQ (handle.instance(), 3);
    EXPECT_EQ (core.reorders(), 2);
}

TEST (PanelEventQueue, takesTheOldestOfAKindOrAllOfThem)
{
    PanelEventQueue queue;
    for (const auto& [program, eventTag] : { std::pair { 10, 1 }, { 20, 2 }, { 30, 1 }, { 40, 2 } })
        queue.push (PanelEvent::of (ProgramRequestEvent { program }, eventTag));
    queue.push (PanelEvent::of (KeyEvent { 'a' }));

    constexpr auto kind = PanelEventKind::programRequest;
    EXPECT_EQ (queue.take (kind, false, 2)->as<ProgramRequestEvent>().program, 20);
    EXPECT_EQ (queue.take (kind, true, 1)->as<ProgramRequestEvent>().program, 30);
    EXPECT_FALSE (queue.take (kind, false, 1));

    queue.removeAll (kind);
    EXPECT_FALSE (queue.take (kind));
    EXPECT_TRUE (queue.take (PanelEventKind::key));
}

TEST (PanelEventQueue, readsTheHostsByteLayout)
{
    const std::uint8_t bytes[28] { 4, 0, 9, 9, 1, 0, 0, 0, 2, 0, 0, 0, 3, 0,
                                   0, 0, 4, 0, 0, 0, 5, 0, 6, 0, 7, 8, 9, 10 };
    const auto event = std::bit_cast<PanelEvent> (bytes);
    const auto request = event.as<ProgramRequestEvent>();
    const auto press = event.as<PressEvent>();

    EXPECT_EQ (event.kind, PanelEventKind::programRequest);
    EXPECT_EQ (
        (std::vector<int> { event.tag, request.program, request.followUp, request.index, request.userPreset,
                            request.userPresetAction, request.memory, request.paired, request.gain,
                            request.collapse, press.column, press.row, press.x }),
        (std::vector { 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 2, 3, 4 }));
}

TEST_F (PanelBoot, aFastBootIsReportedInTheFirstCycle)
{
    openWith (CoreRef<Skin>::make());
    EXPECT_TRUE (panel->isBusy());

    cycle();
    EXPECT_EQ (host.opcodes(), "2");
    EXPECT_TRUE (panel->isBusy());

    cycle (3);
    EXPECT_EQ (page(), 0);
    EXPECT_EQ (host.opcodes(), "26");
    EXPECT_FALSE (panel->isBusy());
}

TEST_F (PanelBoot, aSlowBootTakesTwelveCyclesAndNoRequestMeanwhile)
{
    core.setbb (BoolId::fastBootInForce, false);
    open();
    cycle (11);
    core.takeWrites();

    EXPECT_FALSE (panel->selectProgram ("Warm", 1));
    EXPECT_FALSE (panel->loadProgram (1));
    EXPECT_FALSE (panel->reloadProgram (batch_step::dynamicReload));
    panel->restoreState ([] {});
    EXPECT_EQ (core.takeWrites(), Lines { "setbv 315" });
    EXPECT_EQ (host.opcodes(), "");
    EXPECT_EQ (screen()[10], " 10  STEP 10");

    cycle();
    EXPECT_EQ (host.opcodes(), "2");
}

TEST_F (PanelBoot, withoutTheFullPageSetItEndsOnTheSimpleProgramPage)
{
    core.setbb (BoolId::fullPageSet, false);
    open();
    EXPECT_EQ (settle(), (std::vector { 21, 18 }));
}

TEST_F (PanelBoot, aFailedBootKeepsItsLinesAndTellsTheHostOnce)
{
    core.failingBootStep = 2;
    open();
    EXPECT_EQ (settle(), (std::vector { 21, 22 }));

    core.setbb (BoolId::bootPending, false);
    panel->restoreState ([] {});
    cycle (3);
    EXPECT_FALSE (panel->selectProgram ("Warm", 1));
    EXPECT_EQ (page(), 22);
    EXPECT_EQ (host.bootFailures, 1);
    EXPECT_EQ (host.opcodes(), "");

    const auto lines = screen();
    EXPECT_EQ (Lines (lines.begin(), lines.begin() + 4),
               (Lines { "STEP 0", " 1  STEP 1", " 2  STEP 2", "" }));
}

TEST_F (PanelBoot, closingStopsItBetweenTwoSteps)
{
    open();
    panel->close();
    core.takeWrites();
    cycle();
    EXPECT_EQ (core.takeWrites(), Lines {});
}

TEST_F (PanelBoot, onlyTheOpcodesWaitForTheBridge)
{
    open (kOneAddon, false);
    settle();
    EXPECT_TRUE (panel->loadProgram (1));
    EXPECT_FALSE (panel->notifyHost (EngineOpcode::open));
    EXPECT_EQ (host.loadsPosted, 1);

    panel->setBridgeAttached (true);
    settle();
    EXPECT_EQ (host.opcodes(), "61");
}

TEST_F (PanelCycle, takesTheScreensSizeFromTheSkinWithinLimits)
{
    struct Case
    {
        const char *columns, *rows;
        int expectedColumns, expectedRows;
    };
    for (const auto& c : { Case { "", "", 58, 17 },
                           { "40", "11", 40, 14 },
                           { "512", "10", 512, 10 },
                           { "1", "1", 1, 1 },
                           { "513", "2000000000", 58, 17 },
                           { "0", "-4", 58, 17 } })
    {
        boot (global (tag ("DISPLAYMINICHARSX", c.columns) + tag ("DISPLAYMINICHARSY", c.rows)));
        panel->loadProgram (1);
        settle();

        const auto layer = panel->buildCellGrid().layers[0];
        EXPECT_EQ (layer.columns, c.expectedColumns) << c.columns;
        EXPECT_EQ (layer.rows, c.expectedRows) << c.rows;
    }
}

TEST_F (PanelCycle, thePagesOwnButtonBearsABlinkingDot)
{
    boot();
    cycle();
    EXPECT_EQ (screen (500)[kButtonRow], ". PROG      KERN      MAST      MIDI      DISK");
    EXPECT_EQ (screen (1500)[kButtonRow], "  PROG      KERN      MAST      MIDI      DISK");

    core.setbb (BoolId::settings, true);
    boot();
    EXPECT_EQ (screen()[kButtonRow], ". PROG      KERN      MIDI      DISK");
}

TEST_F (PanelCycle, aPressOnAButtonLeadsToItsPage)
{
    boot();
    struct Case
    {
        std::int16_t column;
        int page;
    };
    for (const auto& c :
         { Case { 0, 0 }, { 19, 5 }, { 20, 2 }, { 55, 2 }, { 59, 2 }, { -1, 2 }, { 49, 4 }, { 9, 0 } })
    {
        press (c.column, kButtonRow);
        EXPECT_EQ (page(), c.page) << c.column;
    }
    EXPECT_EQ (host.opcodes(), "6");
}

TEST_F (PanelCycle, aPageWithoutAButtonIsLeftByAnyOfThem)
{
    boot();
    send (ProgramRequestEvent { 3 });
    settle();
    ASSERT_EQ (page(), 1);
    EXPECT_EQ (screen()[kButtonRow], "  PROG      KERN      MAST      MIDI      DISK");

    press (0, kButtonRow);
    EXPECT_EQ (page(), 0);
}

TEST_F (PanelCycle, ofSeveralPressesOnlyTheFirstCounts)
{
    boot();
    send (PressEvent { 30, kButtonRow });
    send (PressEvent { 40, kButtonRow });
    cycle (4);
    EXPECT_EQ (page(), 3);
}

TEST_F (PanelCycle, aLongGroupOfButtonsScrolls)
{
    boot();
    goTo ("MEMO");
    EXPECT_EQ (screen()[kButtonRow], ". MEMO      PRMS      GLOB      LFOS      FUNS      More>");

    press (50, kButtonRow);
    press (50, kButtonRow);
    EXPECT_EQ (screen()[kButtonRow], "  <More     LFOS      FUNS      EVFS      ENVS      DYNS");

    press (50, kButtonRow);
    press (0, kButtonRow);
    EXPECT_EQ (page(), 12);
    EXPECT_EQ (screen()[kButtonRow], "  <More     GLOB      LFOS      FUNS      EVFS      More>");
}

TEST_F (PanelCycle, aCompactPanelHasNeitherButtonsNorPresses)
{
    boot (global (tag ("DISPLAYMINICHARSY", "10")));
    press (10, 9);
    EXPECT_EQ (page(), 0);
    EXPECT_EQ (screen()[9], "");
}

TEST_F (PanelCycle, theControlStripShowsThePrmOfEachSlot)
{
    boot();
    struct Prm
    {
        int slot;
        const char* label;
        double value;
        const char* unit;
    };
    for (std::int16_t prm = 0;
         const auto& c :
         { Prm { 0, "FREQUENCY", 1234.5, "Hz" }, { 1, "Q", 12.5, "" }, { 4, "Gain", 123.456, "dB" } })
    {
        core.setbh (ShortId::parameterTag, prm, element (c.slot));
        core.setbs (TextId::prmLabel, c.label, element (prm));
        core.setbd (DoubleId::prmDisplayValue, c.value, element (prm));
        core.setbs (TextId::prmUnit, c.unit, element (prm++));
    }
    cycle();

    const auto lines = screen();
    EXPECT_EQ (lines[kStripRow + 0], "FREQN    Q     -     -    GAIN    -     -     -");
    EXPECT_EQ (lines[kStripRow + 1], "1234   12.50              123.4");
    EXPECT_EQ (lines[kStripRow + 2], " Hz                        dB");
}

TEST_F (PanelCycle, withoutTheStripThePrmsAreEvaluated)
{
    open();
    panel->update (true);
    panel->update (true);
    EXPECT_EQ (screen()[kStripRow], "");
    EXPECT_TRUE (holds (core.takeWrites(), "setbv 403"));
}

TEST_F (PanelCycle, togglesSwitchTheBypassAndIncrementsTurnTheWheel)
{
    boot();
    std::string states;
    for (const std::uint8_t paired : { 0, 1, 1, 0 })
    {
        send (ToggleEvent { paired });
        cycle();
        states += core.getbb (BoolId::bypass) ? '1' : '0';
    }
    EXPECT_EQ (states, "1101");

    struct Case
    {
        std::vector<std::int32_t> steps;
        std::int32_t written;
    };
    for (const auto& c :
         { Case { { 1, 2 }, 3 }, { { 1, 1, -2 }, 77 }, { { INT32_MAX, INT32_MAX }, INT32_MAX } })
    {
        core.setbi (IntId::turnWheel, 77);
        for (const auto step : c.steps)
            send (IncrementEvent { step });
        cycle();
        EXPECT_EQ (core.getbi (IntId::turnWheel), c.written);
    }
}

TEST_F (PanelCycle, everySecondHostButtonIsReported)
{
    boot();
    for (const auto button : { 0, 0, 1, 1, 2, 2 })
    {
        send (HostButtonEvent { button });
        cycle();
    }
    EXPECT_EQ (host.opcodes(), "34");
}

TEST_F (PanelCycle, aProgramRequestPostsTheStepOfItsFlags)
{
    boot (
        tag ("SETUP", tag ("ITEM5", tag ("SEQUENCE", "1") + tag ("SHIFT", "2") + tag ("POSTOFFSET", "10"))));
    core.setbi (IntId::currentLocation, 11, element (4));

    struct Case
    {
        ProgramRequestEvent request;
        std::string program, step;
    };
    const Case cases[] {
        { { .program = 3, .memory = 1 }, "[2]=3", "READPROGRAM" },
        { { .program = 3, .memory = 1, .gain = 1 }, "[2]=3", "READPROGRAMGAINNOMEMORY" },
        { { .program = 3, .gain = 1 }, "[2]=3", "READPROGRAMNOMEMORY" },
        { { .program = 5, .memory = 1 }, "[4]=15", "READPROGRAM" }, // the item is bit 2 above 10
        { { .program = INT32_MAX, .memory = 1 }, "[2147483646]=2147483647", "READPROGRAM" },
        { { .program = -1, .index = 7, .memory = 1 }, "[7]=-1", "READPROGRAMSKIPINIT" },
        { { .program = -1, .index = 7 }, "[7]=-1", "READPROGRAMSKIPINITNOMEMORY" },
    };

    for (const auto& c : cases)
    {
        send (c.request);
        EXPECT_EQ (settle().back(), 1);
        EXPECT_EQ (core.batches().back(),
                   (Lines { "LOADED=LOADED:", "LOADING=LOADING:", "NEWPROGRAM" + c.program, "ACTION=LIST",
                            "NEXTSTEP=" + c.step }));
    }
    EXPECT_EQ (host.countOf (EngineOpcode::batchExecuted), std::ssize (cases));
}

TEST_F (PanelCycle, whichProgramRequestsAreLoaded)
{
    boot();
    struct Case
    {
        std::vector<ProgramRequestEvent> requests;
        Lines loaded;
    };
    const Case cases[] {
        { { { .program = 0 }, { .program = -2 } }, {} },
        { { { .program = 1 }, { .program = 2 } }, { "1", "2" } },
        { { { .program = 1, .followUp = 7 } }, { "1", "7" } },
        { { { .program = 1, .collapse = 1 }, { .program = 2 }, { .program = 3 } }, { "3" } },
        { { { .program = 1, .paired = 1 }, { .program = 2, .paired = 1 }, { .program = 3 } }, { "2" } },
        { { { .program = 1, .userPreset = 4, .userPresetAction = 2 } }, {} },
    };

    for (const auto& c : cases)
    {
        const auto before = core.batches().size();
        for (const auto& request : c.requests)
            send (request, 1);
        for (int i = 0; i < 4; ++i)
            settle();

        Lines loaded;
        for (const auto batches = core.batches(); const auto& batch : std::span (batches).subspan (before))
            loaded.push_back (batch[2].substr (batch[2].find ('=') + 1));
        EXPECT_EQ (loaded, c.loaded) << &c - cases;
    }

    EXPECT_EQ (core.getbh (ShortId::requestSlot), 4);
    EXPECT_EQ (core.getbh (ShortId::requestGate), 2);
}

TEST_F (PanelCycle, aButtonCannotReplaceTheBatchOfTheSameCycle)
{
    boot();
    send (ProgramRequestEvent { 3 });
    send (PressEvent { 20, kButtonRow });
    EXPECT_EQ (settle(), (std::vector { 0, 23, 1 }));
}

TEST_F (PanelCycle, leavingAPageHidesTheMenus)
{
    boot();
    host.publishMenu (1, { .shown = 1, .itemCount = 4 }, {});
    cycle();
    EXPECT_EQ (host.menu (1).record.shown, 1);

    press (10, kButtonRow);
    for (int index = 0; index < CoreDsif::kMenuCount; ++index)
        EXPECT_EQ (host.menu (index).record.shown + host.menu (index).record.itemCount, 0) << index;
}

TEST_F (PanelCycle, theLoneProgramPagesMenuListsTheLibraryAndNotThePresets)
{
    const auto menuOf = [] (const std::string& name)
    { return tag ("SETUP", tag ("NODE", tag ("CATEGORY", name) + tag ("NAME", name))); };
    core.setbb (BoolId::libraryReload, true);
    core.setbb (BoolId::coreH, true);
    core.setbs (TextId::categoryTree, menuOf ("Library"));
    core.setbs (TextId::presetCategoryTree, menuOf ("Presets"));

    boot (global (tag ("PRESETSMENUMINX", "0")));
    cycle (2);
    EXPECT_EQ (page(), 20);
    EXPECT_TRUE (holds (host.menu (0).entries, "-1 Library"));
}

TEST_F (PanelCycle, keysGoToTheFieldThatWasBeingEditedWhenTheyWereTyped)
{
    core.setbs (TextId::programName, "Plain");
    boot();
    send (KeyEvent { '9' });
    cycle();

    send (PressEvent { 10, 2 }); // the program's number, behind its name in the large font
    send (KeyEvent { '2' });
    cycle();

    core.throwingBool = BoolId::bypass; // ends the cycle before it takes any keys
    send (ToggleEvent {});
    cycle();
    core.throwingBool.reset();

    send (KeyEvent { '5' });
    send (PressEvent { 30, 7 });
    send (KeyEvent { '9' });
    settle();

    ASSERT_EQ (core.batches().size(), 1u);
    EXPECT_TRUE (holds (core.batches()[0], "NEWPROGRAM=25"));
}

TEST_F (PanelCycle, aLoadInMidEntryLetsTheKeyboardGo)
{
    core.setbs (TextId::programName, "Plain");
    boot();
    press (10, 2); // the program's number, behind its name in the large font
    ASSERT_TRUE (host.wantsKeyboard);

    panel->loadProgram (1);
    cycle();
    EXPECT_FALSE (host.wantsKeyboard);
}

TEST_F (PanelCycle, theLogFollowsALoadFromPageToPage)
{
    boot();
    engineLogSetFolder (folder.path());
    engineLogSetFileName ("panel.log");
    engineLogSetLevel (3);
    panel->reloadProgram (batch_step::dynamicReload);
    settle();
    panel.reset();
    engineLogSetLevel (-1);
    engineLogSetFolder ("");

    const auto log = folder.read ("panel.log");
    for (std::size_t at = 0;
         const auto line : { "DYNAMIC RELOAD SETDR", "CoreDsif update starts: 25", "CoreStte: 25 -> 23(BTCH)",
                             "CoreDsif update ends: 25", "CoreDsif sets batch event: 23",
                             "CoreDsif batch starts", "CoreStte: 23 -> 0(PROG)", "CoreDsif batch ends" })
        ASSERT_NE (at = log.find (line, at), log.npos) << line << " is missing in\n" << log;
}

TEST_F (PanelCycle, aPageThatCannotBeSetUpIsLoggedOnceAndCanBeLeft)
{
    boot();
    engineLogSetFolder (folder.path());
    engineLogSetFileName ("panel.log");
    engineLogSetLevel (1);

    core.throwingBool = BoolId::parameterSelectSecondSlot;
    press (10, kButtonRow);
    cycle (3);
    press (30, kButtonRow);
    engineLogSetLevel (-1);
    engineLogSetFolder ("");

    const auto log = folder.read ("panel.log");
    EXPECT_EQ (std::ranges::count (log, '\n'), 1) << log;
    EXPECT_EQ (page(), 3);

    core.throwingBool.reset();
    cycle();
    EXPECT_TRUE (
        std::ranges::any_of (core.takeWrites(), [] (auto& line) { return line.starts_with ("setbb 187"); }));
}

TEST_F (PanelCycle, aRestoreReturnsToTheProgramPageAndShowsTheLastSlot)
{
    core.slots = 3;
    boot();
    press (10, kButtonRow);
    core.takeWrites();

    panel->restoreState ([&] { core.setck ("state"); });
    EXPECT_EQ (core.takeWrites(), (Lines { "chunk state", "setbv 315" }));
    EXPECT_EQ (panel->handle().instance(), 2);
    EXPECT_EQ (screen(), Lines (17, ""));

    panel->restoreState ([] { throw CoreAnsx ("unreadable"); });
    cycle();
    EXPECT_EQ (page(), 0);
}

TEST_F (PanelCycle, aRestoreJustAfterAButtonPressBringsTheMenusBack)
{
    boot();
    send (PressEvent { 10, kButtonRow });
    cycle();
    ASSERT_EQ (host.menu (0).record.shown, 0);

    panel->restoreState ([] {});
    EXPECT_EQ (settle(), std::vector { 0 });
    EXPECT_EQ (host.menu (0).record.shown, 1);

    panel->selectProgram ("12- Strings", 0);
    EXPECT_TRUE (panel->isBusy());
}

TEST_F (PanelCycle, aRestoreLeavesALoadAlone)
{
    boot();
    panel->loadProgram (1);
    panel->restoreState ([] {});
    EXPECT_EQ (settle(), (std::vector { 25, 23, 0 }));
    EXPECT_EQ (host.opcodes(), "061");
}

TEST (PanelSettings, theLoaderPriorityIsBelowNormalUnlessAnOptionSaysOtherwise)
{
    using enum platform::ThreadPriority;
    for (const auto& [option, priority] :
         { std::pair { 0, lowest }, { 2, normal }, { 4, highest }, { 5, belowNormal }, { -1, belowNormal } })
        EXPECT_EQ (optionIndexToMode (option), priority) << option;
}
