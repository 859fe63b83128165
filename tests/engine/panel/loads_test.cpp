// The load actions and the batch thread: every posted batch ends in one report, whatever goes wrong.
#include "tests/engine/panel/fake_engine.h"
#include "tests/platform/thread_priority_probe.h"

#include <climits>
#include <future>
#include <set>

using namespace test;

namespace
{
const auto kPresetsMenu = tag ("GLOBAL", tag ("PRESETSMENUMINX", "0"));

struct PanelLoads : testing::Test, FakeEngine
{
    ~PanelLoads() override
    {
        gate.signal();
        panel.reset();
    }

    // The batch waits in front of that poll until the gate opens.
    void holdBatchAtPoll (int poll)
    {
        core.beforeBatchStep = [this, poll, polls = 0]() mutable
        {
            if (++polls != poll)
                return;
            reachedGate.signal();
            gate.wait();
        };
    }

    void runUpToGate()
    {
        cycle (2);
        ASSERT_TRUE (reachedGate.wait (30'000));
    }

    template <typename Request>
    auto requestMeanwhile (Request request)
    {
        auto answer = std::async (std::launch::async, request);
        EXPECT_EQ (answer.wait_for (std::chrono::milliseconds (30)), std::future_status::timeout);
        return answer;
    }

    template <typename Answer>
    void cycleUntilReady (const std::future<Answer>& answer)
    {
        while (answer.wait_for (std::chrono::microseconds (200)) != std::future_status::ready)
            cycle();
        settle();
    }

    int reports() const { return host.countOf (EngineOpcode::batchExecuted); }

    SharedEvent reachedGate, gate;
};
} // namespace

TEST_F (PanelLoads, anAddonItemAppliesItsListAndReloads)
{
    boot();
    EXPECT_TRUE (panel->selectProgram ("Warm", 1));
    EXPECT_TRUE (panel->isBusy());
    EXPECT_EQ (host.loadsPosted, 1);

    const auto writes = core.takeWrites();
    EXPECT_EQ (
        Lines (writes.begin(), writes.begin() + 4),
        (Lines { "setbs 496 (1, -1) = Warm", "setbs 495 = Warm.xml", "delayed chunk NOCHUNK", "setbv 225" }));

    EXPECT_EQ (settle(), (std::vector { 25, 23, 0 }));
    EXPECT_EQ (host.opcodes(), "61");
    EXPECT_EQ (core.batches(), (std::vector<Lines> { Lines { "LOADED=LOADED:", "LOADING=LOADING:",
                                                             "ACTION=PROG", "NEXTSTEP=DELAYEDCHUNK" } }));
}

TEST_F (PanelLoads, aRefusedItemReportsNothingAndTheNextWorks)
{
    boot();
    panel->selectProgram ("Warm", 1);
    settle();

    for (const auto& [name, slot] :
         { std::pair { "Warm", 1 }, { "Unknown", 1 }, { "", 1 }, { "Bright", 2 }, { "Bright", 4 } })
    {
        EXPECT_FALSE (panel->selectProgram (name, slot)) << name;
        EXPECT_FALSE (panel->isBusy());
    }

    EXPECT_TRUE (panel->selectProgram ("beyond the menus", 5));
    EXPECT_TRUE (panel->selectProgram ("Bright", 1));
    settle();
    EXPECT_EQ (reports(), 2);
}

TEST_F (PanelLoads, withoutTheAddonFolderEveryItemIsRefused)
{
    for (const auto& addonFolder : { std::string(), folder.path ("Nowhere/") })
    {
        core.setbs (TextId::addOnFolder, addonFolder);
        boot();
        EXPECT_FALSE (panel->selectProgram ("Warm", 1));
    }
}

TEST_F (PanelLoads, nothingIsPostedWhileAProcessorBoots)
{
    boot();
    core.setbb (BoolId::bootPending, true);
    core.takeWrites();

    EXPECT_FALSE (panel->selectProgram ("Warm", 1));
    EXPECT_FALSE (panel->loadProgram (1));
    EXPECT_TRUE (panel->selectProgram ("1- Any", 0));
    EXPECT_EQ (core.takeWrites(), Lines {});
}

TEST_F (PanelLoads, theGateRefusesEverySelectionUntilTheBootIsOver)
{
    core.setbb (BoolId::lazyLoadControl, true);
    open();
    EXPECT_FALSE (panel->selectProgram ("1- Any", 0));
    settle();
    EXPECT_TRUE (panel->selectProgram ("1- Any", 0));
}

TEST_F (PanelLoads, aLoadByNumberEndsOnTheProgramPageAlsoFromTheSimpleSet)
{
    core.setbb (BoolId::fullPageSet, false);
    boot();
    EXPECT_TRUE (panel->loadProgram (205, 3));
    EXPECT_EQ (settle(), (std::vector { 25, 23, 0 }));
    EXPECT_EQ (host.opcodes(), "061");
    EXPECT_EQ (core.batches().back(), (Lines { "LOADED=LOADED:", "LOADING=LOADING:", "NEWPROGRAM=205",
                                               "MIDICHANNEL=3", "ACTION=PROG", "NEXTSTEP=READPROGRAM" }));
}

TEST_F (PanelLoads, theLibrarysMenuCountsOnlyWhileItIsShown)
{
    boot();
    EXPECT_TRUE (panel->selectProgram ("12- Strings", 0));
    settle();
    EXPECT_TRUE (holds (core.batches().back(), "NEWPROGRAM=12"));
    EXPECT_TRUE (holds (core.batches().back(), "MIDICHANNEL=-1"));

    press (10, 13);
    EXPECT_TRUE (panel->selectProgram ("13- Brass", 0));
    EXPECT_FALSE (panel->isBusy());
    EXPECT_EQ (core.getbs (TextId::popupMenu, element (0)), "13- Brass");
}

// The fake keeps the name that it is given for the analysis, and gives it back as the document.
TEST_F (PanelLoads, aPresetIsAChunkOrASetOfMixValues)
{
    boot (kPresetsMenu);
    const auto mixes = tag ("PROGRAM", tag ("MIX2", "0.5") + tag ("MIXRATE", "1") + tag ("MIX1", "-1"));
    EXPECT_TRUE (panel->selectProgram ("7- " + mixes, 0));
    EXPECT_FALSE (panel->isBusy());
    const auto writes = core.takeWrites();
    EXPECT_EQ (Lines (writes.begin() + 1, writes.end()),
               (Lines { "setbs 427 @0 = " + mixes, "setbd 156 (1, -1) = 0.75", "setbd 156 (0, -1) = 0" }));

    core.setbi (IntId::presetsMenuType, 2);
    core.setbi (IntId::locationOfName, 9);
    core.setbs (TextId::presetDocument, "<NINE>", element (9));
    boot (kPresetsMenu);
    EXPECT_TRUE (panel->selectProgram ("", 0));
    EXPECT_TRUE (holds (core.takeWrites(), "delayed chunk <NINE>"));
    EXPECT_EQ (settle(), (std::vector { 25, 23, 0 }));
}

TEST_F (PanelLoads, theHostHearsOfAnItemsImages)
{
    folder.write ("Addons/Bright.xml/Skin/Back.png", "pixels");
    boot (kOneAddon + tag ("GLOBAL", tag ("BACKGROUND", "back.png")));
    panel->selectProgram ("Warm", 1);
    settle();
    EXPECT_EQ (host.imageChanges, 0);

    panel->selectProgram ("Bright", 1);
    EXPECT_EQ (host.imageChanges, 1);
}

TEST_F (PanelLoads, aPersistentChoiceIsKeptInItsFileWithinItsFolder)
{
    const auto addonWith = [] (std::string_view suffix)
    {
        return tag ("ADDONS",
                    tag ("ADDON1", tag ("ADDONROOTNAME", "Preamp") + tag ("PERSISTENTSUFFIX", suffix)
                                       + tag ("RESIZEVALUE", "1")));
    };
    folder.write ("Addons/Preamp2.xml",
                  tag ("SETUP", addonItem ("Large", "L.xml", tag ("RESIZEVALUE", "1,5"))));
    folder.makeFolder ("Addons/Engine");

    boot (addonWith ("_size.xml"));
    panel->selectProgram ("Large", 1);
    EXPECT_EQ (core.getbs (TextId::popupMenu, element (1)), "");
    EXPECT_TRUE (folder.holds ("Addons/Engine_size.xml"));

    core.takeWrites();
    open (addonWith ("_size.xml"));
    EXPECT_EQ (core.takeWrites(), (Lines { "setbb 557 = 1", "setbd 557 = 1.5", "setbs 556 = L.xml" }));

    boot (addonWith ("/../../escaped.xml"));
    panel->selectProgram ("Warm", 1);
    EXPECT_FALSE (folder.holds ("escaped.xml"));
    EXPECT_EQ (core.getbs (TextId::popupMenu, element (1)), "Warm");
}

TEST_F (PanelLoads, aPersistentChoiceNeverReplacesTheConfiguration)
{
    core.setbs (TextId::configurationPath, folder.write ("Addons/Engine.XML", "the configuration"));

    for (const auto& [suffix, item] : { std::pair { ".XML", "Warm" }, { ".xml", "Bright" } })
    {
        boot (tag ("ADDONS",
                   tag ("ADDON1", tag ("ADDONROOTNAME", "Preamp") + tag ("PERSISTENTSUFFIX", suffix))));
        EXPECT_TRUE (panel->selectProgram (item, 1));
        EXPECT_EQ (folder.read ("Addons/Engine.XML"), "the configuration") << suffix;
        EXPECT_EQ (core.getbs (TextId::popupMenu, element (1)), item);
    }
}

TEST_F (PanelLoads, theBatchPageShowsTheProgressWithoutWaitingForIt)
{
    holdBatchAtPoll (3);
    boot();
    core.setbs (TextId::messageLine, "Parsing", element (0));
    panel->loadProgram (1);
    runUpToGate();
    cycle (20);

    const auto lines = screen();
    EXPECT_EQ (Lines (lines.begin(), lines.begin() + 5),
               (Lines { "  BatchMode", "", "poll 1", "poll 2", "" }));
    EXPECT_EQ (lines[13], "Parsing");

    // However long the next cycle takes to come, the batch runs once.
    gate.signal();
    platform::sleepMilliseconds (250);
    EXPECT_TRUE (panel->isBusy());
    settle();
    EXPECT_EQ (core.batches().size(), 1u);
    EXPECT_EQ (reports(), 1);
}

TEST_F (PanelLoads, theBatchRunsAtTheLoadersPriority)
{
    constexpr std::int16_t lowest = 0;
    core.setbh (ShortId::loaderPriority, lowest);
    std::atomic<int> urgency { INT_MAX };
    core.beforeBatchStep = [&] { urgency = urgencyOfThisThread(); };

    boot();
    panel->loadProgram (1);
    settle();
    EXPECT_EQ (urgency.load(), urgencyLoweredBy (2, urgencyOfThisThread()));
}

TEST_F (PanelLoads, theReloadPageLeavesPressesAndRequestsForLater)
{
    boot();
    panel->selectProgram ("Warm", 1);
    send (PressEvent { 10, 13 });
    EXPECT_EQ (settle(), (std::vector { 25, 23, 0 }));
    EXPECT_EQ (settle(), std::vector { 5 });

    panel->selectProgram ("Bright", 1);
    send (ProgramRequestEvent { 3 });
    EXPECT_EQ (settle(), (std::vector { 25, 23, 0, 23, 1 }));
    EXPECT_TRUE (holds (core.batches()[1], "NEXTSTEP=DELAYEDCHUNK"));
    EXPECT_EQ (reports(), 3);
}

TEST_F (PanelLoads, aSecondRequestTouchesNothingUntilTheFirstIsReported)
{
    holdBatchAtPoll (2);
    boot();
    panel->selectProgram ("Warm", 1);
    auto second = requestMeanwhile ([&] { return panel->selectProgram ("Bright", 1); });

    runUpToGate();
    platform::sleepMilliseconds (30);
    EXPECT_EQ (core.getbs (TextId::listFileName), "Warm.xml");

    gate.signal();
    cycleUntilReady (second);
    EXPECT_TRUE (second.get());
    EXPECT_EQ (host.opcodes(), "6161");
}

TEST_F (PanelLoads, aChoiceFromTheLibraryWaitsForTheLoadThatHidesItsMenu)
{
    holdBatchAtPoll (2);
    boot();
    panel->loadProgram (1);
    runUpToGate();
    auto choice = requestMeanwhile ([&] { return panel->selectProgram ("12- Strings", 0); });

    gate.signal();
    cycleUntilReady (choice);
    EXPECT_TRUE (holds (core.batches().back(), "NEWPROGRAM=12"));
    EXPECT_EQ (reports(), 2);
}

TEST_F (PanelLoads, aRequestInAnswerToTheBootsReportIsLoaded)
{
    open();
    cycle();
    ASSERT_EQ (host.opcodes(), "2");

    auto request = requestMeanwhile ([&] { return panel->selectProgram ("Warm", 1); });
    cycleUntilReady (request);
    EXPECT_TRUE (request.get());
    EXPECT_EQ (host.opcodes(), "2661");
}

TEST_F (PanelLoads, twoThreadsOfRequestsGetOneBatchAndOneReportEach)
{
    boot();
    const auto loadFifty = [&] (int first)
    {
        for (int number = first; number < first + 50; ++number)
            EXPECT_TRUE (panel->loadProgram (number));
    };

    auto low = std::async (std::launch::async, loadFifty, 0),
         high = std::async (std::launch::async, loadFifty, 50);
    std::atomic<bool> done { false };
    auto reader = std::async (std::launch::async,
                              [&]
                              {
                                  for (; ! done; platform::sleepMilliseconds (1))
                                  {
                                      screen();
                                      panel->restoreState ([] {});
                                  }
                              });
    cycleUntilReady (low);
    cycleUntilReady (high);
    done = true;

    std::set<std::string> programs;
    for (const auto& batch : core.batches())
        programs.insert (batch.at (2));
    EXPECT_EQ (core.batches().size(), 100u);
    EXPECT_EQ (programs.size(), 100u);
    EXPECT_EQ (reports(), 100);
}

TEST_F (PanelLoads, aBatchThatGoesWrongStillEndsInOneReportOnTheProgramPage)
{
    struct Case
    {
        const char* fault;
        std::function<void (FakeCore&)> arrange;
        bool isBrokenOff;
    };
    const Case cases[] {
        { "never ends", [] (FakeCore& fake) { fake.pollsPerBatch = INT32_MAX; }, true },
        { "a step throws", [] (FakeCore& fake) { fake.throwingBool = BoolId::runBatchStep; }, true },
        { "an unknown answer", [] (FakeCore& fake) { fake.forcedAnswer = "WHAT"; }, false },
        { "an answer that stays", [] (FakeCore& fake) { fake.forcedAnswer = "BTCH"; }, false },
        { "the set-ups throw", [] (FakeCore& fake) { fake.throwingBool = BoolId::parameterSelectSecondSlot; },
          false },
        { "the signal throws", [] (FakeCore& fake) { fake.throwingCommand = CommandId::clearMessages; },
          false },
    };

    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.fault);
        FakeEngine engine;
        engine.boot();
        c.arrange (engine.core);

        EXPECT_TRUE (engine.panel->selectProgram ("Warm", 1));
        EXPECT_EQ (engine.settle(), (std::vector { 25, 23, 0 }));
        engine.cycle (3);
        EXPECT_EQ (engine.host.countOf (EngineOpcode::batchExecuted), 1);
        EXPECT_EQ (holds (engine.core.takeWrites(), "setbs 224 = END"), c.isBrokenOff);
    }
}

TEST_F (PanelLoads, anActionThatThrowsPostsNothingAndFreesThePanel)
{
    boot();
    core.throwingCommand = CommandId::resetStore;
    EXPECT_FALSE (panel->selectProgram ("Warm", 1));
    EXPECT_FALSE (panel->selectProgram ("1- Any", 0));
    EXPECT_FALSE (panel->loadProgram (1));
    EXPECT_FALSE (panel->isBusy());

    core.throwingCommand.reset();
    EXPECT_TRUE (panel->selectProgram ("Bright", 1));
    settle();
    EXPECT_EQ (host.opcodes(), "61");
}

TEST (BrokenLink, aBootEndsInItsReportOrOnTheErrorPage)
{
    for (int call = 0;; ++call)
    {
        SCOPED_TRACE (call);
        FakeEngine engine;
        engine.open();
        engine.core.breakAtCall (call);
        engine.settle();
        if (! engine.core.hasBroken())
        {
            EXPECT_GT (call, 6 * FakeCore::kBootSteps);
            break;
        }

        EXPECT_EQ (engine.host.countOf (EngineOpcode::booted) + engine.host.bootFailures, 1);
        EXPECT_EQ (engine.host.bootFailures == 1, engine.page() == 22);
        ASSERT_FALSE (engine.panel->selectProgram ("Warm", 1));
    }
}

TEST (BrokenLink, aLoadEndsInFalseOrInOneReport)
{
    int refused = 0, reported = 0;
    for (int call = 0;; ++call)
    {
        SCOPED_TRACE (call);
        FakeEngine engine;
        engine.boot();
        engine.core.breakAtCall (call);

        const auto posted = engine.panel->selectProgram ("Warm", 1);
        engine.settle();
        if (! engine.core.hasBroken())
            break;

        ++(posted ? reported : refused);
        EXPECT_EQ (engine.host.countOf (EngineOpcode::batchExecuted), posted ? 1 : 0);
        ASSERT_FALSE (engine.panel->selectProgram ("Bright", 1));
    }
    EXPECT_GT (refused, 10);
    EXPECT_GT (reported, 10);
}

TEST_F (PanelLoads, closingEndsTheWaitsAndRefusesLaterActions)
{
    boot();
    panel->loadProgram (1);
    auto second = requestMeanwhile ([&] { return panel->selectProgram ("Warm", 1); });
    auto third = requestMeanwhile ([&] { return panel->reloadProgram (batch_step::dynamicReload); });

    panel->close();
    EXPECT_FALSE (second.get());
    EXPECT_FALSE (third.get());
    EXPECT_FALSE (panel->selectProgram ("1- Any", 0));
}

TEST_F (PanelLoads, closingInMidLoadBreaksTheBatchOff)
{
    core.pollsPerBatch = 50;
    holdBatchAtPoll (2);
    boot();
    panel->loadProgram (1);
    runUpToGate();

    panel->close();
    gate.signal();
    panel.reset();
    EXPECT_EQ (core.getbs (TextId::batchMessage), "poll 3");
    EXPECT_TRUE (holds (core.takeWrites(), "setbs 224 = END"));
}
