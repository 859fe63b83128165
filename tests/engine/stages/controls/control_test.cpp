// The signals, the Controls that follow them, and the ChangeWatch.
#include "engine/stages/controls/change_watch.h"
#include "engine/stages/controls/control.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
TEST (Signals, standAtTheirPlacesUnderTheirNames)
{
    struct Case
    {
        const char* name;
        Signal signal;
        int index;
    };
    for (auto& c : { Case { "OFF", Signal::off, 0 },     { "LFO1", Signal::lfo1, 1 },
                     { "MIX1", Signal::mix1, 19 },       { "LSTO", Signal::lastOutput, 27 },
                     { "GAINOUT", Signal::gainOut, 29 }, { "IN_L", Signal::inLeft, 48 },
                     { "OUTR", Signal::outRight, 51 },   { "IN_P", Signal::inMid, 64 },
                     { "OUTP", Signal::outMid, 65 },     { "PRM13", Signal::prm13, 70 },
                     { "ERT5", Signal::ert5, 84 },       { "FUN9", Signal::fun9, 90 },
                     { "MIX10", Signal::mix10, 97 },     { "DELAYER1", Signal::delayer1, 98 },
                     { "FUN13", Signal::fun13, 101 },    { "RAWFUN6", Signal::rawFun6, 117 },
                     { "ON", Signal::on, 120 },          { "lfo1", Signal::off, 0 },
                     { "RTELFO1", Signal::off, 0 },      { "", Signal::off, 0 } })
    {
        EXPECT_EQ (findSignal (c.name), c.signal) << c.name;
        EXPECT_EQ (int (c.signal), c.index) << c.name;
    }

    for (auto [family, size] : { std::pair ("FUN", 24),
                                 { "EVF", 12 },
                                 { "EAT", 5 },
                                 { "PRM", 16 },
                                 { "RAWFUN", 8 },
                                 { "MIX", 10 } })
        for (int number = 0; number <= size + 1; ++number)
            EXPECT_EQ (numberedSignal (family, number) != Signal::off, number >= 1 && number <= size)
                << family << number;
}

TEST (Signals, areListedWithTheirLabels)
{
    std::array<CoreString, kSignalCount> labels, names;
    ModulationNameTable::copyNames (labels, names);
    EXPECT_EQ (labels[61].view(), "RTELFO2");
    EXPECT_EQ (names[61].view(), "RATELFO2");
    EXPECT_EQ (labels[99].view(), "EVF7");
    EXPECT_EQ (ModulationNameTable::entryRef (kSignalCount).key, "OFF");
}

TEST (Signals, startAnewAtALoadUnlessTheirPublishersSeeToThat)
{
    ModulationNameTable signals;
    for (int i = 0; i < kSignalCount; ++i)
        signals.publish (Signal (i), 0.5);
    signals.resetValues();

    for (auto [name, value] : { std::pair ("ON", 1.0),
                                { "OFF", -1 },
                                { "FUN12", 0 },
                                { "FUN24", 0 },
                                { "BUS2", -1 },
                                { "EVF6", -1 },
                                { "EVF12", 0 },
                                { "RAWFUN5", -1 },
                                { "RAWFUN8", 0 },
                                { "PRM16", -1 },
                                { "OUTR", -1 },
                                { "OUTP", 0.5 },
                                { "MIX1", 0.5 },
                                { "LFO4", -1 },
                                { "RATELFO4", 0 },
                                { "DELAYER1", 0 } })
        EXPECT_EQ (signals.value (findSignal (name)), value) << name;
}

TEST (Signals, keepTheirValueWhenTheNewOneIsNotFinite)
{
    ModulationNameTable signals;
    signals.publish (Signal::fun1, 3);
    signals.publish (Signal::fun1, std::nan (""));
    signals.publish (Signal::fun1, -HUGE_VAL);
    EXPECT_EQ (signals.value (Signal::fun1), 3);

    signals.publish (Signal::fun1, 1e-310);
    EXPECT_EQ (signals.value (Signal::fun1), 0);
}

TEST (Control, mapsAConstantOrASignalOntoItsRange)
{
    const auto signals = SignalTableRef::make();
    signals->publish (Signal::rateLfo1, 0.5);
    signals->publish (findSignal ("MISSPELT"), 0.5);
    signals->publish (Signal::on, 0.5);

    struct Case
    {
        const char* text;
        double low, high, value;
        bool constant, bound;
    };
    Control control (signals);
    for (auto& c : { Case { "", 0, 1, 0, false, false },
                     { "ON", 0, 24, 24, false, true },
                     { "0.5", 0, 1, 0.75, true, false },
                     { "OFF", 2, 4, 2, false, false },
                     { "RATELFO1", 4, 0, 1, false, true },
                     { "RTELFO1", 0, 4, 2, true, false },
                     { "OFF ", 0, 4, 2, true, false },
                     { "3", -1, 1, 3, true, false },
                     { "INFO", 0, 1, 0.5, true, false },
                     { "nan", 0, 1, 0.5, true, false },
                     { "OFF", 1e-310, 1, 0, false, false },
                     { "OFF", 2, HUGE_VAL, 2, false, false } })
    {
        control.assign (c.text, c.low, c.high);
        EXPECT_EQ (control.value(), c.value) << c.text;
        EXPECT_EQ (control.isConstant(), c.constant) << c.text;
        EXPECT_EQ (control.isBound(), c.bound) << c.text;
    }
    EXPECT_EQ (Control (signals, 3, 5).value(), 3);
}

TEST (Control, givesItsTextBackForASave)
{
    Control control (SignalTableRef::make());
    for (auto [assigned, saved] : { std::pair (" 0.25", "0.2500000000"), { "LFO2", "LFO2" }, { "", "" } })
    {
        control.assign (assigned);
        control.assign (control.sourceText());
        EXPECT_EQ (control.text().view(), saved);
        EXPECT_EQ (control.sourceText().view(), assigned);
    }
}

TEST (ChangeWatch, seesEachChangeOnce)
{
    ChangeWatch<2> watch;
    EXPECT_TRUE (watch.changed (0, 0));
    EXPECT_FALSE (watch.changed (0, 0));
    EXPECT_TRUE (watch.changed (0, 1e-300));
    EXPECT_FALSE (watch.changed (0, 1e-300));
    watch.forget();
    EXPECT_TRUE (watch.changed (0, 1e-300));
}
} // namespace
} // namespace vorlan
