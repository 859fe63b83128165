// Mixing, finishing and publishing of vector nodes.
#include "engine/stages/vectors/con_modulator.h"
#include "tests/engine/convolution/unit_rig.h"
#include "tests/engine/stages/fuzzed_settings.h"
#include "tests/engine/stages/vectors/node_rig.h"
#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <thread>

namespace
{
using namespace vorlan;
using namespace test;

// Drives single nodes and small trees through NodeRig and checks the kernels they publish. A test
// moves the source, ticks the tree with step or brings it to rest with settled, and then reads the
// result with kernelOf. The writeCount of a node shows whether a tick wrote anything, which is how
// the tests tell a resting node from one that mixes the same values again. What a node sends to a
// sync bus is read back by onBus, which sums the entry into silent buffers.
struct Vectors : testing::Test, NodeRig
{
    Samples onBus (int entry, int length, int position = 0)
    {
        auto kernels = both (Samples (length));
        context.bank->sumKernels ({ entry, entry }, position, outputAt (kernels), length,
                                  SyncBusBank::WhenBusy::wait);
        return kernels[0];
    }
};

TEST_F (Vectors, glideToTheirTargetAndThenMixNoMore)
{
    const auto node = root ({ { 1 }, { 2 }, { 4 } }, { .source = "MIX1", .liquidFactor = 0.5 });
    const auto writesBefore = node->writeCount;
    const auto mixes = [&] { return node->writeCount - writesBefore; };

    move (-0.75);
    // The target is 1.25, a quarter of the way from the first input to the second. The kernel
    // starts at 0 and each tick covers half of what is left: 0.625, then 0.625 + 0.3125, and so
    // on.
    for (const auto expected : { 0.625, 0.9375, 1.09375 })
    {
        step (*node);
        EXPECT_EQ (kernelOf (*node), Samples { expected });
    }

    for (int i = 0; i < 100; ++i)
        step (*node);
    // Of 103 ticks only 67 write. By then the distance has been halved 67 times, to less than
    // 1e-20 of what it was, and the node rests. The second move takes 67 as well, although the
    // kernel goes further.
    EXPECT_EQ (mixes(), 67u);
    EXPECT_DOUBLE_EQ (kernelOf (*node)[0], 1.25);

    move (1);
    for (int i = 0; i < 100; ++i)
        step (*node);
    EXPECT_EQ (mixes(), 2 * 67u);
    EXPECT_DOUBLE_EQ (kernelOf (*node)[0], 4);
}

TEST_F (Vectors, chooseTheInputsAroundThePosition)
{
    struct Case
    {
        double position;
        int mode;
        double kernel, bus;
    };

    // Out of order, and with a position that three inputs share: the first of those counts.
    Settings settings { .inputs = { { 2, 1 }, { 0, 0 }, { 0, 9 }, { 0, 9 }, { 1, 0.5 } },
                        .source = "MIX1",
                        .minimum = -1,
                        .maximum = 1,
                        .busSource = "BUS2" };
    // Each input has a place and a bus value. At 0.25 in mode 0 the kernels 1 and 2 blend to 1.25,
    // and the bus values 0 and 0.5 to 0.125, which is -0.75 on the bipolar bus. Mode 1 takes the
    // nearer input, 2 the lower and 3 the upper one. Positions beyond the ends count as the ends,
    // and an unknown mode chooses nothing.
    for (const auto& c : { Case { 0.25, 0, 1.25, -0.75 },
                           { 1.5, 0, 3, 0.5 },
                           { -3, 0, 1, -1 },
                           { 9, 0, 4, 1 },
                           { 1, 3, 2, 0 },
                           { 0.25, 1, 1, -1 },
                           { 0.5, 1, 2, 0 },
                           { 0.75, 2, 1, -1 },
                           { 0.25, 3, 2, 0 },
                           { 0.5, 7, 0, -1 } })
    {
        settings.switchMode = SwitchMode (c.mode);
        move (c.position);
        EXPECT_EQ (settled (*root ({ { 4 }, { 1 }, { 50 }, { 60 }, { 2 } }, settings))[0], c.kernel)
            << c.position << " in mode " << c.mode;
        EXPECT_EQ (signals->value (Signal::bus2), c.bus) << c.position << " in mode " << c.mode;
    }
}

// A step of a parameter as a position: exactly, from a host's float, and from the text of a save.
std::array<double, 3> positionsOf (double step)
{
    // A float rarely holds the step exactly: 0.7 becomes about 0.69999999, just below the input
    // that is meant.
    const auto fromHost = unitToBipolar (float (step));
    return { unitToBipolar (step), fromHost, CoreString::constructFromDouble (fromHost).toDouble() };
}

TEST_F (Vectors, takeTheInputThatAStepOfAParameterMeans)
{
    for (const auto mode : { SwitchMode::lower, SwitchMode::upper })
        for (int last = 1; last <= 24; ++last)
        {
            std::vector<Samples> kernels;
            // Each kernel holds its own index, so the mixed sample names the input that was taken.
            for (int index = 0; index <= last; ++index)
                kernels.push_back ({ double (index) });

            const auto node = root (kernels, { .source = "MIX1", .switchMode = mode });
            for (int index = 0; index <= last; ++index)
                for (const auto position : positionsOf (double (index) / last))
                {
                    move (position);
                    // Without some tolerance the lower mode would fall to the previous input when
                    // the position was rounded down, and the upper mode would go on to the next
                    // one when it was rounded up.
                    EXPECT_EQ (settled (*node)[0], index) << "of " << last << " at " << position;
                }
        }

    const Settings apart { .inputs = { { 0.1 }, { 1.1 } }, .source = "ON", .switchMode = SwitchMode::lower };
    EXPECT_EQ (settled (*root ({ { 1 }, { 2 } }, apart))[0], 2);
}

TEST_F (Vectors, takeTheNearerInputAndMidwayAlwaysTheUpper)
{
    const auto node =
        root ({ { 0 }, { 1 }, { 2 }, { 3 } }, { .source = "MIX1", .switchMode = SwitchMode::nearest });
    // Four inputs have three gaps, hence the division by 3. The midpoint 2.5 / 3 is rounded down
    // by a float to about 0.83333331 and must still give input 3, while 0.49999 of a gap is far
    // enough from the middle to stay with the lower input.
    for (int lower = 0; lower < 3; ++lower)
        for (const auto& [place, nearest] :
             { std::pair { lower + 0.499'99, lower }, { lower + 0.5, lower + 1 } })
            for (const auto position : positionsOf (place / 3))
            {
                move (position);
                EXPECT_EQ (settled (*node)[0], nearest) << "at " << position;
            }
}

TEST_F (Vectors, applyGainsAndPan)
{
    struct Case
    {
        Settings settings;
        double left, right;
    };
    // With no source the inputs are summed, 1 + 2 = 3, and the right channel is -0.5 times the
    // left. With both sources at "0" the pad is halfway between 1 and 0.5 and the gain is 0.5: 3 *
    // 0.75 * 0.5 = 1.125. Pan moves one channel into the other with sine and cosine: a third to
    // the right is 30 degrees, so left is 3 * cos 30 and right is -1.5 + 3 * sin 30 = 0.
    const Case cases[] {
        { {}, 3, -1.5 },
        { { .gainPadFactor = 0.5 }, 1.5, -0.75 },
        { { .gainPadFactor = 0.5, .gainPadSource = "OFF" }, 3, -1.5 },
        { { .gainPadFactor = 0.5, .gainPadSource = "0", .gainSource = "0" }, 1.125, -0.5625 },
        { { .panFactor = 1, .panSource = "1" }, 0, 1.5 },
        { { .panFactor = 1, .panSource = "-1" }, 1.5, 0 },
        { { .panFactor = 1.0 / 3, .panSource = "1" }, 1.5 * std::sqrt (3.0), 0 }
    };
    for (const auto& c : cases)
    {
        const auto node = root ({ { 1 }, { 2 } }, c.settings);
        EXPECT_NEAR (settled (*node)[0], c.left, 1e-15) << &c - cases;
        EXPECT_NEAR (kernelOf (*node, 1)[0], c.right, 1e-15) << &c - cases;
    }
}

TEST_F (Vectors, followAGainWhileThePositionStandsStill)
{
    const auto node = root ({ { 1 }, { 3 } }, { .source = "0", .liquidSource = "OFF", .gainSource = "MIX1" });
    for (const auto gain : { 1.0, 0.25, 0.25, 0.5 })
    {
        // The mix of the inputs stays at 2, so a node that looked for changes of the position
        // alone would miss the new gain.
        move (unitToBipolar (gain));
        step (*node);
        EXPECT_EQ (kernelOf (*node)[0], 2 * gain);
    }
}

TEST_F (Vectors, comeBackWholeFromAnyGain)
{
    const auto node =
        root ({ { 1 } }, { .liquidFactor = 0.5, .gainPadFactor = 1e50, .gainPadSource = "MIX1" });
    for (const auto source : { 1, -1 })
    {
        move (source);
        for (int i = 0; i < 100; ++i)
            step (*node);
    }
    // A kernel that glided down from 1e50 by halves would still be near 8e19 after 100 ticks. The
    // gain must therefore not be part of what glides.
    EXPECT_NEAR (kernelOf (*node)[0], 1, 1e-9);
}

TEST_F (Vectors, convergeWhateverTheLiquidSourceSays)
{
    for (const auto* source : { "3", "1e300", "-9" })
    {
        // Such sources lie far outside -1 to 1. Used unlimited, they could make the glide
        // overshoot further at each tick or never arrive.
        const auto node = root ({ { 1 } }, { .liquidFactor = 0.5, .liquidSource = source });
        for (int i = 0; i < 5000; ++i)
            step (*node);
        EXPECT_NEAR (kernelOf (*node)[0], 1, 1e-12) << source;
    }
}

TEST_F (Vectors, settleATreeSoThatTheNextTickFindsNothingToDo)
{
    move (-1);
    const Settings slow { .source = "MIX1", .liquidFactor = 0.5, .divider = 3 };
    const auto node =
        root (inner ({ .liquidSource = "OFF" }, leaf ({ { 1 }, { 3 } }, slow), leaf ({ { 10 } })), 1);
    EXPECT_EQ (settled (*node), Samples { 11 });

    const auto writes = node->writeCount;
    // Three ticks are a full period of the slow child, so its turn to work is among them.
    for (int i = 0; i < 3; ++i)
        step (*node);
    EXPECT_EQ (node->writeCount, writes);

    // The child works at every third tick, and the parent follows it.
    move (1);
    // The child goes from 1 towards 3 by halves, 2, 2.5, 2.75, and the other child adds 10.
    for (const auto expected : { 12.0, 12.0, 12.0, 12.5, 12.5, 12.5, 12.75 })
    {
        step (*node);
        EXPECT_EQ (kernelOf (*node)[0], expected);
    }
}

TEST_F (Vectors, tickChildrenThatAreNotHeardLessOften)
{
    const Settings following { .source = "MIX1", .liquidSource = "OFF" };
    for (const bool hearsOne : { true, false })
    {
        Settings settings { .divider = 0, .childDivider = 4 };
        if (hearsOne)
            settings.source = "-1";
        const auto node = root (
            inner (settings, leaf ({ { 0 }, { 8 } }, following), leaf ({ { 0 }, { 8 } }, following)), 1);
        for (int tick = 0; tick < 7; ++tick)
        {
            move (tick / 4.0 - 1);
            node->tick (true, tick == 6);
            EXPECT_EQ (node->child (0).mixedLeft()[0], tick);
            // An unheard child works at ticks 0 and 4 and keeps its kernel in between. The second
            // argument of tick, true at tick 6, makes it work out of turn. With no source both
            // children are heard and follow at each tick.
            EXPECT_EQ (node->child (1).mixedLeft()[0], tick == 6 || ! hearsOne ? tick : tick / 4 * 4);
        }
    }
}

TEST_F (Vectors, fadeOnceAndThenRestAlsoWhenTheSetsFlip)
{
    for (const bool flips : { false, true })
    {
        const auto node = root ({ Samples (8, 1.0) }, { .fadeOutCurve = 2 });
        node->buildFadeIn (3);
        node->buildFadeOut (3);
        node->allocSwapBuffers();

        const auto run = [&] (int ticks)
        {
            for (int tick = 0; tick < ticks; ++tick)
            {
                // Each set has its own buffers, so each has to be written and faded once, and
                // neither a second time.
                node->selectBufferSet (flips ? tick % 2 : 0);
                step (*node);
            }
            return std::pair (kernelOf (*node), node->writeCount);
        };
        const auto early = run (100);
        // The fade-in is the plain ramp 0, 0.5, 1; curve 2 squares the fade-out, so its middle is
        // 0.25. Fading a finished kernel again would turn these into 0.25 and 0.0625.
        EXPECT_LT (largestDifference (early.first, Samples { 0, 0.5, 1, 1, 1, 1, 0.25, 0 }), 1e-15);
        EXPECT_EQ (run (9900), early);
        // The runs before this end on set 1 when the sets flip; a single tick ends on set 0 and so
        // checks that one too.
        EXPECT_EQ (run (1), early);
    }
}

TEST_F (Vectors, areHeardThroughAPlayerWhenThePositionOrAFadeChanges)
{
    move (-1);
    const auto node = root ({ Samples (4, 1.0), Samples (4, 3.0) }, { .source = "MIX1" });
    settled (*node);

    UnitRig unit ({});
    unit.player.node = node;
    unit.kernels = asInput (node->sets[0].kernels);
    ASSERT_TRUE (unit.player.reinitAlgorithm());

    const auto response = [&]
    {
        // Silence gives the player time to finish its change to the new kernel. After that a
        // single 1 as input brings out the kernel itself.
        for (int tick = 0; tick < 40; ++tick)
        {
            step (*node);
            node->sets[0].dirty = true;
            unit.play (both (Samples (128)), 128);
        }
        return unit.play (both ({ 1, 0, 0, 0 }), 4)[0];
    };

    EXPECT_EQ (response(), Samples (4, 1.0));
    move (1);
    EXPECT_LT (largestDifference (response(), Samples (4, 3.0)), 1e-12);
    // The position stands still here, so the new fade alone has to make the node write.
    node->buildFadeOut (3);
    EXPECT_LT (largestDifference (response(), Samples { 3, 3, 1.5, 0 }), 1e-12);
}

TEST_F (Vectors, mixTheWholeOfEitherLengthInANestedTree)
{
    const Settings direct { .liquidSource = "OFF" };
    auto node = inner (direct, leaf ({ { 1, 2, 3, 4, 5, 6 } }, direct), leaf ({ { 10 } }, direct));

    node->resize (6, 2);
    EXPECT_EQ (settled (*node), (Samples { 11, 2, 3, 4, 5, 6 }));

    node->allocSwapBuffers();
    node->resize (2, 8);
    node->buildCrossfadeRamp (5);
    // A child works at the longer of the two lengths, so that either set can be filled from one
    // mix.
    EXPECT_EQ (node->child (1).workLength, 8);
    EXPECT_EQ (settled (*node), (Samples { 11, 2 }));

    // The node has converged, and the second set is as long as the first has become.
    node->selectLength (1);
    node->selectBufferSet (1);
    step (*node);
    // The ramp 1, 0.75, 0.5, 0.25, 0 covers the last five of eight samples: 5 * 0.75 = 3.75 and 6
    // * 0.5 = 3. It is laid on the second set alone; the first kept its 11 and 2.
    EXPECT_EQ (kernelOf (*node), (Samples { 11, 2, 3, 4, 3.75, 3, 0, 0 }));
}

TEST_F (Vectors, askTheirChildrenForLengthsThatTheyLack)
{
    // A length of -1 is asked of the children, and the longest answer counts, 7 before 6. The
    // fade-out goes with the node or child that gave the length: the root's own -1 stands beside
    // its 5, and its 1 gives way to the child's 3.
    const auto node = inner ({ .lengths = { 5, -1 }, .fadeOuts = { -1, 1 } },
                             leaf ({ { 1 } }, { .lengths = { 9, 7 }, .fadeOuts = { 4, 3 } }),
                             leaf ({ { 1 } }, { .lengths = { 9, 6 } }));
    EXPECT_EQ (std::pair (node->maxLengthTime (0), node->fadeOutTimeOf (0)), std::pair (5, -1));
    EXPECT_EQ (std::pair (node->maxLengthTime (1), node->fadeOutTimeOf (1)), std::pair (7, 3));
}

TEST_F (Vectors, normaliseTheirInputs)
{
    struct Case
    {
        std::vector<Samples> inputs;
        double limiter, handle, target, first, second;
    };
    // With a limiter of 1 each input is brought to the target by itself. With 0 both share one
    // gain, taken from a peak that the handle places between the two: a third of the way from 0.5
    // to 2 is 1, so nothing changes. Half a limiter mixes both ways: with handle 1 the first input
    // is (0.25 + 1) / 2 = 0.625. Silent inputs stay silent instead of being divided by zero.
    const Case cases[] {
        { { { 0.5 }, { 2 } }, 1, 0, 0.8, 0.8, 0.8 },   { { { 0.5 }, { 2 } }, 0, 0, 1, 1, 4 },
        { { { 0.5 }, { 2 } }, 0, 1.0 / 3, 1, 0.5, 2 }, { { { 0.5 }, { 2 } }, 0.5, 1, 1, 0.625, 1 },
        { { { 0 }, { 2 } }, 0.5, 0, 1, 0, 1 },         { { { 0 }, { 0 } }, 1, 0, 1, 0, 0 },
        { { { 0.5 }, { 2 } }, 1, 0, 0, 0, 0 }
    };
    for (const auto& c : cases)
    {
        const auto node =
            root (inner ({}, leaf (c.inputs,
                                   { .source = "MIX1", .limiterMix = c.limiter, .gainHandle = c.handle })),
                  1);
        node->normaliseGains (c.target);
        move (-1);
        EXPECT_NEAR (settled (*node)[0], c.first, 1e-15) << &c - cases;
        move (1);
        EXPECT_NEAR (settled (*node)[0], c.second, 1e-15) << &c - cases;
    }
}

TEST_F (Vectors, takeTheInputsOfATwinAndClearTheirStart)
{
    const auto tree = [&] { return root (inner ({}, leaf ({ { 1, 2, 3, 4 } })), 4); };
    const auto head = tree(), tail = tree();
    tail->clearInputs (3);
    EXPECT_EQ (settled (*tail), (Samples { 0, 0, 0, 4 }));

    head->prepareStretch();
    head->stretch (0);
    // The twin gets the inputs as they were before the head's stretch to nothing, and its own
    // earlier clearing is undone as well.
    tail->copyInputsFrom (*head);
    tail->clearInputs (1);
    EXPECT_EQ (settled (*tail), (Samples { 0, 2, 3, 4 }));
}

TEST_F (Vectors, publishToTheBusWhenTheyOrTheEntryHaveChanged)
{
    context.bank = CoreRef<SyncBusBank>::make (pool);
    const Settings child { .liquidSource = "OFF", .gainSource = "MIX1", .syncBus = 4 };
    const auto node = root (inner ({ .liquidSource = "OFF", .syncBus = 3, .forcePositive = true },
                                   leaf ({ { 0, -2, 2, 2 } }, child)),
                            4);
    node->buildFadeOut (2);
    node->setSyncPosition (1);

    move (1);
    step (*node);
    // The root sends its faded kernel from position 1 on, -2, 2, 0, and turns the sign so that it
    // begins with a positive sample. The child below sends the same range without fade or turn.
    EXPECT_EQ (onBus (3, 3), (Samples { 2, -2, 0 }));
    EXPECT_EQ (onBus (4, 3), (Samples { -2, 2, 2 }));

    move (0);
    step (*node);
    EXPECT_EQ (onBus (4, 3), (Samples { -1, 1, 1 }));

    step (*node);
    // The node is at rest by now, so an entry that has lost its content is what makes it write
    // again.
    context.bank->resetEntry (3);
    step (*node);
    EXPECT_EQ (onBus (3, 3), (Samples { 1, -1, 0 }));
}

// A pool that stops in its allocation keeps `reserve` inside the entry's lock.
TEST_F (Vectors, passByABusyEntryAndWriteItAtALaterTick)
{
    static std::atomic<bool> stalls, isInside;
    // Statics keep their values when the test is repeated in one process, so they are set anew.
    stalls = isInside = false;
    const auto take = [] (std::uint32_t bytes)
    {
        // Reports that it is inside only while stalling is asked for; other allocations pass
        // straight through.
        for (isInside = stalls.load(); stalls;)
            std::this_thread::yield();
        return bridges::allocateAligned (bytes);
    };
    context.bank = CoreRef<SyncBusBank>::make (
        CoreRef<CorePool>::make (CorePool::BlockSource { take, bridges::freeAligned }));

    const auto node = root ({ { 1, 2 } }, { .liquidSource = "OFF", .syncBus = 3 });
    ConModulator reader (signals, context.bank);
    reader.configure ({ .busIndex = 3, .target = "BUS1" });
    signals->publish (Signal::bus1, 0.5);

    stalls = true;
    std::jthread loader ([&] { context.bank->reserve (3, 100'000); });
    while (! isInside)
        std::this_thread::yield();

    // If the node or the reader waited for the lock, the test would hang here, because the loader
    // is released further down.
    step (*node);
    reader.tick();
    EXPECT_EQ (signals->value (Signal::bus1), 0.5);

    stalls = false;
    loader.join();
    // The kernel has not changed since, so the node must have kept in mind that its write is still
    // due.
    step (*node);
    EXPECT_EQ (onBus (3, 2), (Samples { 1, 2 }));
}

TEST_F (Vectors, giveAllTheirMemoryBack)
{
    auto node = root (inner ({}, leaf ({ { 1, 2 }, { 3 } })), 4);
    node->buildFadeOut (2);
    node->prepareStretch();
    EXPECT_GT (pool->allocated(), 0);

    node->resize (8);
    node.reset();
    EXPECT_EQ (pool->allocated(), 0);
}

TEST_F (Vectors, allocateNothingWhileTheirSourcesMove)
{
    context.bank = CoreRef<SyncBusBank>::make (pool);
    const Settings moving { .source = "MIX1",
                            .busSource = "BUS1",
                            .gainSource = "MIX1",
                            .panFactor = 1,
                            .panSource = "MIX1",
                            .syncBus = 0 };
    const auto node =
        root (inner (moving, leaf ({ noise (64, 1), noise (64, 2) }, moving), leaf ({ noise (64, 3) })), 64);
    // Ramps and swap buffers are made before the measured run, which then covers mixing, panning,
    // both sets and the buses.
    node->buildFadeIn (8);
    node->allocSwapBuffers();

    const auto run = [&]
    {
        for (int tick = 0; tick < 100; ++tick)
        {
            move (std::sin (tick));
            node->selectBufferSet (tick % 2);
            step (*node);
        }
    };
    EXPECT_EQ (allocationsDuring (run), 0);
}

VectorNodeSettings nodeSettingsFrom (FuzzedSettings& words)
{
    // Braces evaluate their parts from left to right, so the words are taken in this order. The
    // seed text of the fuzz test lists them in the same order and has to change together with it.
    return { .inputs = { { words.number(), words.number() }, { words.number(), words.number() } },
             .source = words.text(),
             .minimum = words.number(),
             .maximum = words.number(),
             .switchMode = SwitchMode (words.integer()),
             .busSource = words.text(),
             .busMinimum = words.number(),
             .busMaximum = words.number(),
             .liquidFactor = words.number(),
             .liquidSource = words.text(),
             .gainPadFactor = words.number(),
             .gainPadSource = words.text(),
             .gainSource = words.text(),
             .panFactor = words.number(),
             .panSource = words.text(),
             .limiterMix = words.number(),
             .gainHandle = words.number(),
             .syncBus = words.integer(),
             .syncChannel = words.integer(),
             .forcePositive = words.flag(),
             .divider = words.integer(),
             .childDivider = words.integer(),
             .fadeInCurve = words.integer(),
             .fadeOutCurve = words.integer() };
}

void runFuzzedTree (const std::string& text)
{
    FuzzedSettings words (text);
    const auto pool = FuzzedSettings::limitedPool();
    NodeRig rig { pool };
    rig.context.bank = CoreRef<SyncBusBank>::make (pool);
    rig.context.stretch = { words.integer() % 100'000, words.integer(), words.integer() };

    const auto first = words.size(), second = words.size(), fadeIn = words.size(), fadeOut = words.size();
    const auto level = words.number(), ratio = words.number();
    const auto leafSettings = nodeSettingsFrom (words), rootSettings = nodeSettingsFrom (words);
    const auto node =
        rig.inner (rootSettings, rig.leaf ({ noise (40, 1), { 0 } }, leafSettings), rig.leaf ({ { 1 } }));
    // Odd sizes or the limited pool may end any of these calls in an error. The rest then runs on
    // a tree that is half prepared, which must still tick.
    try
    {
        node->resize (first, second);
        node->normaliseGains (level);
        node->buildFadeIn (fadeIn);
        node->buildFadeOut (fadeOut);
        node->setSyncPosition (fadeIn);
        node->prepareStretch();
    }
    catch (const CoreAnsx&)
    {
    }

    if (node->workLength < 1000)
        node->stretch (ratio);
    node->settle();
    for (int tick = 0; tick < 6; ++tick)
    {
        // One tick takes the raw number from the text as its source; the others stay between -1
        // and 1.
        rig.move (tick == 2 ? level : std::sin (tick));
        // Ticks 0 to 2 use the first length and ticks 3 to 5 the second.
        node->selectLength (tick / 3);
        step (*node);
    }
    EXPECT_TRUE (
        std::ranges::all_of (node->mixedLeft(), [] (double sample) { return std::isfinite (sample); }));
}

TEST (VectorFuzz, anySettingsRunOrEndInAnError)
{
    const std::string node = " 0 0 1 1 MIX1 0 1 0 BUS1 0 1 0.5 ON 0.5 ON MIX1 1 MIX1 0.5 0 3 -1 1 2 2 2 22";
    // Nine words come before the two nodes: three for the stretch, four sizes, the level and the
    // ratio.
    fuzz ({ .seeds = { "300 2 100 32 48 4 8 1 1.5" + node + node },
            .tokens = FuzzedSettings::tokens(),
            .rounds = 600 },
          runFuzzedTree);
}
} // namespace
