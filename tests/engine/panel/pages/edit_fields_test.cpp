// What the value fields of the edit pages write.
#include "tests/engine/panel/pages/edit_rig.h"

#include "engine/stages/controls/signals.h"

namespace test
{
namespace
{
// The tests turn one field of an edit page at a time and compare the program's text before and
// after. A row of the tables goes through expectTurns(), which boots if the test has not, opens
// the page, drops what has changed so far and then takes the changes after each turn. Rows build
// on the state that the rows before them left, so their order matters. Fields that pick from a
// list get their positions from option(), and signal lists from source(). Tests that boot by
// themselves run on the rig's ordinary program, the others on the awkward one, whose odd values
// must survive their neighbours' turns.
constexpr double option (int index, int count)
{
    // The half aims at the middle of an option's share, away from both neighbours: option (5, 8)
    // is 5.5 / 8 = 0.6875, between 0.625 and 0.75.
    return (index + 0.5) / count;
}

// This holds only while the source fields list the signals in the order of the enum, with
// kSignalCount entries.
constexpr double source (Signal signal)
{
    return option (int (signal), kSignalCount);
}

// These must equal the lengths of the lists in the fields. If a list grew from 33 to 40 entries,
// option (2, 33) = 0.0758 would fall on entry 3 instead of 2.
constexpr int kWaveforms = 33, kOperators = 63, kDetectors = 59;
// The same field can answer to two slots: at 22, 2 of the FUNs the value slot picks a signal, and
// this one sets a number.
constexpr int kNumber = control_slot::number;

struct Turn
{
    int column, row;
    double position;
    // Compared as a whole with takeChanges(), so a key that changes unexpectedly fails the test
    // too. Empty means that the turn must write nothing.
    std::string_view changes;
    int slot = control_slot::value;
};

struct EditFields : EditRig
{
    // Each turn changes exactly the keys that it names, even where the page writes a whole element.
    void expectTurns (std::string_view button, std::initializer_list<Turn> turns)
    {
        // A test that needs the ordinary program boots before it calls this. Otherwise the awkward
        // program must be in its file before the boot reads it.
        if (! engine)
        {
            useAwkwardProgram();
            boot();
        }

        open (button);
        // This sets the starting point. Without it the first turn would be charged with every key
        // of the document.
        takeChanges();
        for (const auto& t : turns)
        {
            turn (t.column, t.row, t.position, t.slot);
            EXPECT_EQ (takeChanges(), t.changes) << "the field at " << t.column << ", " << t.row;
        }
    }
};

TEST_F (EditFields, ofTheGlobalPageWriteTheirOwnKeyAlone)
{
    // The settings must be in place before expectTurns() boots. At 44100 Hz, 4000 microseconds are
    // 176 samples; half of them, 88, last 1995.46 microseconds, hence the 1995 below.
    configure ("<FORCEOFFSET>1000</FORCEOFFSET><AHEADLENGTH>4000</AHEADLENGTH>");
    // The pads run from -40 to 40 dB, so 0.25 gives -20. A mix runs from -1 to 1: 0.75 gives 0.5,
    // which MIX8 keeps to itself until its switch, one row later, puts it into the text. Switching
    // MIX1 off takes its key out.
    expectTurns ("GLOB", { { 10, 1, 0.25, "GAINPADIN=-20" },
                           { 10, 2, 1, "GAINPADOUT=40" },
                           { 42, 1, 0.5, "FEEDBACKFACTOR=50" },
                           { 42, 2, source (Signal::lfo2), "FEEDBACKSOURCE=LFO2" },
                           { 42, 3, 0.5, "LOOKAHEAD=1995" }, // half of 176 samples
                           { 42, 4, 0.5, "GAINDRYFACTOR=-96.25" },
                           { 42, 5, source (Signal::mix3), "GAINDRYSOURCE=MIX3" },
                           { 10, 11, source (Signal::env1), "LOOKAHEADSOURCE=ENV1" },
                           { 11, 9, 0.75, "MIX2=0.5" },
                           { 53, 9, 0.75, "" }, // its switch is off
                           { 53, 8, 1, "MIX8=0.5" },
                           { 4, 8, 0, "no MIX1" } });
}

TEST_F (EditFields, ofAnLfoWriteTheirOwnKeyAlone)
{
    // Both rates span 0 to 24 Hz, so 0.5 is 12 and 0.75 is 18, while the program's maximum of 40
    // stays until its own field is turned. The quantize field writes its option's value and not
    // its index; the shape field writes a name.
    expectTurns ("LFOS", { { 4, 4, 0.5, "LFO1/MINRATE=12" },
                           { 13, 4, 0.75, "LFO1/MAXRATE=18" },
                           { 22, 4, option (5, 8), "LFO1/RATEQUANTIZE=16" },
                           { 22, 4, 0, "LFO1/RATEQUANTIZE=0" },
                           { 26, 4, source (Signal::mix3), "LFO1/SOURCE=MIX3" },
                           { 35, 4, option (2, kWaveforms), "LFO1/SHAPE=Square" },
                           { 43, 4, 0.25, "LFO1/PHASEFACTOR=90" },
                           { 51, 4, source (Signal::fun9), "LFO1/PHASESOURCE=FUN9" } });

    // Rows 4 to 7 hold the four LFOs, so row 7 is element 3. Half of 360 degrees is 180.
    turn (43, 7, 0.5);
    EXPECT_EQ (core().getbd (DoubleId::lfoPhase, element (3)), 180);
}

TEST_F (EditFields, ofAFunKeepWhatTheOthersCannotShow)
{
    // The program's A is 1.23456789, beyond the knob's range of -1 to 1. The turns of B and of the
    // function would report a change of A if the page wrote it back as it shows it.
    expectTurns ("FUNS", { { 22, 2, source (Signal::lfo1), "FUN1/B=LFO1" },
                           { 22, 2, 0.75, "FUN1/B=0.5", kNumber },
                           { 40, 2, option (3, kOperators), "FUN1/FUN=a+b" },
                           { 4, 2, source (Signal::on), "FUN1/A=ON" },
                           { 4, 9, 0, "", kNumber }, // where that knob stands already
                           { 4, 9, 1, "FUN8/A=1", kNumber },
                           { 22, 9, 0.5, "FUN8/B=0", kNumber },
                           { 22, 2, 0, "FUN1/B=-1", kNumber } });

    // The decibels are 20 log10 ((value + 1) / 2): 1 gives 0.0, 0 gives -6.0, and -1, which has no
    // logarithm, shows the floor of -192.6.
    EXPECT_EQ (row (2), "1:  ON                -1.0000  (-192.6) a+b");
    EXPECT_EQ (row (9), "8:  1.00000  ( 0.0)   0        (-6.0)   a");
}

TEST_F (EditFields, ofAFollowerKeepWhatTheOthersCannotShow)
{
    // Times are in microseconds, and the maximum runs from 1000 to 5000000, with its middle at
    // 2500500. The release's maximum is turned before its minimum: at 13605.5 it would be pushed
    // up by a minimum of 600000, and that turn would report two keys.
    expectTurns ("EVFS", { { 14, 9, 0.5, "EVF1/OUTPUTBALANCE=0.5" },
                           { 13, 2, option (2, kDetectors), "EVF1/EXP=2" },
                           { 14, 3, 1, "EVF1/MINATTACK=600000" },
                           { 14, 4, 1, "" }, // the value already lies beyond that end
                           { 14, 4, 0.5, "EVF1/MAXATTACK=2500500" },
                           { 14, 5, source (Signal::mix1), "EVF1/ATTACKSOURCE=MIX1" },
                           { 14, 7, 1, "EVF1/MAXRELEASE=5000000" },
                           { 14, 6, 1, "EVF1/MINRELEASE=600000" },
                           { 14, 8, source (Signal::mix2), "EVF1/RELEASESOURCE=MIX2" },
                           { 45, 5, source (Signal::mix3), "EVF1/DATTACKSOURCE=MIX3" },
                           { 45, 8, source (Signal::mix4), "EVF1/DRELEASESOURCE=MIX4" },
                           { 14, 10, 0.5, "EVF1/FILTERFREQUENCY=2500" },
                           { 26, 10, 1, "EVF1/FILTERORDER=8" },
                           { 45, 10, source (Signal::mix5), "EVF1/FILTERSOURCE=MIX5" } });
}

TEST_F (EditFields, ofAnEnvelopeKeepWhatTheOthersCannotShow)
{
    // The start level has two slots: one sets a number, the other picks JOIN, stored as -1. Times
    // begin at a whole number of samples, 44 / 44100 s = 997.732 microseconds. The attack level of
    // 2 and the curve of 12 lie beyond their fields and must last until those are turned.
    expectTurns ("ENVS", { { 10, 7, 0.5, "ENV1/LEVEL/SUSTAIN=0.5" },
                           { 10, 1, source (Signal::mix1), "ENV1/CONTROL/ACTIVSOURCE=MIX1" },
                           { 30, 1, source (Signal::mix2), "ENV1/CONTROL/DEACTIVSOURCE=MIX2" },
                           { 10, 4, 0.25, "ENV1/LEVEL/START=0.25", kNumber },
                           { 10, 4, 1, "ENV1/LEVEL/START=-1" }, // JOIN
                           { 10, 5, 0.25, "ENV1/LEVEL/ATTACK=0.25" },
                           { 10, 6, 0.25, "ENV1/LEVEL/BREAK=0.25" },
                           { 10, 8, 0.25, "ENV1/LEVEL/COMMON/MODFACTOR=0.25" },
                           { 10, 9, source (Signal::mix3), "ENV1/LEVEL/COMMON/MODSOURCE=MIX3" },
                           { 30, 4, 1, "ENV1/TIME/ATTACK=600000" },
                           { 30, 5, 0, "ENV1/TIME/DECAY=997.732" }, // 44 samples
                           { 30, 6, 1, "ENV1/TIME/SLOPE=600000" },
                           { 30, 7, 1, "ENV1/TIME/RELEASE=600000" },
                           { 30, 8, 0.5, "ENV1/TIME/COMMON/MODFACTOR=0.5" },
                           { 30, 9, source (Signal::mix4), "ENV1/TIME/COMMON/MODSOURCE=MIX4" },
                           { 40, 4, option (1, 10), "ENV1/CURVE/ATTACK=1" },
                           { 40, 5, option (2, 10), "ENV1/CURVE/DECAY=2" },
                           { 40, 6, option (3, 10), "ENV1/CURVE/SLOPE=3" },
                           { 40, 7, 1, "ENV1/CURVE/RELEASE=9" } });
}

TEST_F (EditFields, ofADnmKeepWhatTheOthersCannotShow)
{
    // The type decides which of two keys holds the ratio's source. Changing it carries the 0.25
    // over to the other key and removes the old one, so the later turn of the ratio source writes
    // RATIOEXPSOURCE. The curve is stored as one less than its option's index.
    expectTurns ("DYNS", { { 14, 6, option (3, 10), "DNM1/RATIOCURVE=2" },
                           { 14, 2, source (Signal::evf2), "DNM1/INPUTSOURCE=EVF2" },
                           { 14, 3, 1, "DNM1/RATIOEXPSOURCE=0.25 no DNM1/RATIOCOMSOURCE" },
                           { 14, 4, source (Signal::mix1), "DNM1/THRESHOLDSOURCE=MIX1" },
                           { 14, 5, source (Signal::mix2), "DNM1/RATIOEXPSOURCE=MIX2" },
                           { 14, 7, 0.5, "DNM1/RANGELIMIT=25" },
                           { 14, 8, 1, "DNM1/GAINPADFACTOR=50" },
                           { 25, 7, 0.5, "DNM2/RANGELIMIT=25" } });
}

TEST_F (EditFields, ofAPrmKeepWhatTheOthersCannotShow)
{
    // Choosing the first label leaves an empty key in the text rather than removing it, so the
    // change reads "PRELABEL=" and not "no".
    expectTurns ("PARM", { { 40, 5, source (Signal::mix2), "DISPLAY/PRM1/B=MIX2" },
                           { 40, 4, option (4, kOperators), "DISPLAY/PRM1/FUN=a-b" },
                           { 10, 5, 0.25, "DISPLAY/PRM1/A=-0.5", kNumber },
                           { 10, 4, option (3, 9), "DISPLAY/PRM1/PRELABEL=3" },
                           { 10, 4, 0, "DISPLAY/PRM1/PRELABEL=" } });
}

TEST_F (EditFields, followThePointer)
{
    boot();
    open ("GLOB");
    // Ten pixels upwards raise the pad from 0 to 9.6 dB. The engine holds it as a factor: 10 ^
    // (9.6 / 20) = 3.020.
    panel->drag (10, 1, 0, -10);

    EXPECT_EQ (row (1).substr (0, 18), "PAD IN:   9.600 dB");
    EXPECT_NEAR (core().getbd (DoubleId::gainPadIn), 3.020, 0.0005);
}

TEST_F (EditFields, leaveAFollowersTimesAndSourcesWhenItsTypeChanges)
{
    boot();
    open ("EVFS");
    // Three short drags make separate changes of the type, each of them a chance to overwrite the
    // neighbours.
    for (int time = 0; time < 3; ++time)
        panel->drag (13, 2, 0, -2);

    EXPECT_EQ (core().getbh (ShortId::evfDetector, element (0)), 5);
    // The engine counts this time in samples: 600 at 44100 Hz are the 14 ms that the page shows.
    // The source 0.5 is a number, which the page can only show as OFF.
    EXPECT_EQ (core().getbl (LongId::evfMinAttack, element (0)), 600);
    EXPECT_EQ (core().getbs (TextId::evfAttackSource, element (0)).toDouble(), 0.5);
}

TEST_F (EditFields, raiseAFollowersMaximumToItsMinimum)
{
    boot();
    // A minimum of 600 ms lies above the maximum of 50 ms and takes it along; the map's order puts
    // MAXATTACK first. The release's maximum, turned right down, stops at its minimum of 100 ms.
    expectTurns ("EVFS", { { 14, 3, 1, "EVF1/MAXATTACK=600000 EVF1/MINATTACK=600000" },
                           { 14, 7, 0, "EVF1/MAXRELEASE=100000" } });

    EXPECT_EQ (row (4), "Att Max:      600 ms");
    EXPECT_EQ (row (7), "Rel Max:      100 ms");
    EXPECT_DOUBLE_EQ (core().getbd (DoubleId::evfAttackMinimum, element (0)),
                      core().getbd (DoubleId::evfAttackMaximum, element (0)))
        << "the follower has taken them up";
}

TEST_F (EditFields, showTheRateThatTheOtherRateOfAnLfoHasPushed)
{
    boot();
    // The rates push each other both ways: a minimum of 12 lifts the maximum from 5, then a
    // maximum of 6 pulls the minimum down from 12.
    expectTurns ("LFOS", { { 4, 4, 0.5, "LFO1/MAXRATE=12 LFO1/MINRATE=12" },
                           { 13, 4, 0.25, "LFO1/MAXRATE=6 LFO1/MINRATE=6" } });
    EXPECT_EQ (row (4).substr (0, 20), "1:  6.00 Hz  6.00 Hz");
}

TEST_F (EditFields, storeAWaveformByTheNameThatALoadKnows)
{
    boot();
    open ("LFOS");
    turn (35, 4, option (3, kWaveforms));
    pressOn ("EXIT");
    pressOn ("SAVE");

    // The second boot reads the saved file, so the shape returns only if the stored name is one
    // that loading understands.
    boot();
    open ("LFOS");
    EXPECT_EQ (text (TextId::lfoShape, element (0)), "+Squar");
    EXPECT_EQ (row (4).substr (35, 6), "+Squar");
}

TEST_F (EditFields, belongToTheElementThatWasSteppedTo)
{
    boot();

    struct Case
    {
        std::string_view page;
        int count;
        Turn turn;
    };

    for (const auto& c : { Case { "EVFS", 12, { 14, 9, 1, "EVF12/OUTPUTBALANCE=1" } },
                           { "ENVS", 2, { 10, 5, 1, "ENV2/LEVEL/ATTACK=1" } } })
    {
        // The number has up to two digits from column 53 on; stoi() stops at the blank after a
        // single one.
        const auto shownNumber = [&] { return std::stoi (row (1).substr (53, 2)); };
        open (c.page);
        pressOn ("<<");
        EXPECT_EQ (shownNumber(), 1);

        // This presses two times more than the way from 1 to the last element needs, to show that
        // the stepping stops there.
        for (int step = 0; step <= c.count; ++step)
            pressOn (">>");
        // expectTurns() opens the page again, so the chosen element must outlast leaving it.
        pressOn ("EXIT");

        expectTurns (c.page, { c.turn });
        EXPECT_EQ (shownNumber(), c.count);
        pressOn ("<<");
        EXPECT_EQ (shownNumber(), c.count - 1);
    }
    EXPECT_EQ (row (6).substr (0, 15), "Break:    0.750") << "the first envelope has been read again";
}

TEST_F (EditFields, setTheRateOnlyWhileItsSwitchIsOn)
{
    boot();
    const auto engineRate = core().getbl (LongId::programRate);
    // With the switch off the field shows the engine's own rate, and a turn must change neither
    // the text nor the display.
    expectTurns ("GLOB", { { 10, 3, 1, "" } });
    EXPECT_EQ (row (3).substr (0, 18), "RATE:     5.804 ms");

    turn (10, 4, 1);
    EXPECT_TRUE (core().getbb (BoolId::programRateFromProgram));
    EXPECT_EQ (core().getbl (LongId::programRate), engineRate);

    turn (10, 3, 0.1);
    // The changes reach back to before the switch was turned and may hold its key as well, so only
    // the rate is looked for.
    EXPECT_NE (takeChanges().find ("PROGRAMRATE=20041"), std::string::npos);
    EXPECT_GT (core().getbl (LongId::programRate), 2 * engineRate);

    turn (10, 4, 0);
    EXPECT_FALSE (core().getbb (BoolId::programRateFromProgram));
}

TEST_F (EditFields, doNotTakeOverADragThatAReloadHasInterrupted)
{
    boot();
    open ("GLOB");
    // The press and the moves are sent one by one, so that the pointer is still down when the
    // first move changes the smoothing and reloads the program.
    panel->setPointer (0, 0, true);
    panel->send (PanelEvent::of (PressEvent { 10, 5 }));
    panel->cycle();

    for (const auto y : { -3, -20 })
    {
        panel->setPointer (0, y, true);
        panel->settle();
    }
    EXPECT_EQ (takeReports(), "1");
    // The factor 1 is 0 dB. The second move must not go on as a drag of this field.
    EXPECT_EQ (core().getbd (DoubleId::gainPadIn), 1);
}

TEST_F (EditFields, reloadTheProgramOnlyForItsFirstSmoothing)
{
    boot();
    open ("GLOB");

    struct Case
    {
        int option;
        std::string_view reports;
    };

    // Only the step from off to a smoothing reloads. Going on to another one, or back to off,
    // takes effect without a load.
    for (const auto& c : { Case { 1, "1" }, { 31, "" }, { 0, "" } })
    {
        takeReports();
        turn (10, 5, option (c.option, 32));
        EXPECT_EQ (takeReports(), c.reports);
        EXPECT_EQ (panel->page(), int (PageNumber::global));
        // Option 0 is off and is held as -1, so the types count from option 1.
        EXPECT_EQ (core().getbh (ShortId::crossfadeType), c.option - 1);
    }
}
} // namespace
} // namespace test
