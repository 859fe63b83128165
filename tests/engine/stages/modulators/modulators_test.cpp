// The modulators LFO, FUN, DNM and PRM.
#include "engine/stages/modulators/dnm_modulator.h"
#include "engine/stages/modulators/fun_modulator.h"
#include "engine/stages/modulators/lfo_modulator.h"
#include "engine/stages/modulators/prm_modulator.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
struct WithSignals : testing::Test
{
    SignalTableRef signals = SignalTableRef::make();
};

// A rising sawtooth shows the phase itself.
struct Lfo : WithSignals
{
    static LfoSettings sawtooth (double hertz)
    {
        return { .maxRate = hertz, .rateSource = "ON", .shape = "Rise S" };
    }

    double after (double seconds, double tempo = 120)
    {
        lfo.tick (seconds, tempo);
        return signals->value (Signal::lfo2);
    }

    LfoModulator lfo { signals, 2 };
};

TEST_F (Lfo, runsFromItsStartPhaseAndPublishesItsRate)
{
    auto settings = sawtooth (12);
    settings.phaseFactor = 90;
    lfo.configure (settings);
    EXPECT_NEAR (after (0.01), 0.74, 1e-12);
    EXPECT_NEAR (after (0.02), -0.78, 1e-12);
    EXPECT_NEAR (signals->value (Signal::rateLfo2), -1.6e-11, 1e-15);

    lfo.configure (lfo.settings());
    EXPECT_NEAR (after (0.01), 0.74, 1e-12);
}

TEST_F (Lfo, lowersItsRateToTheTempoIfThereIsOne)
{
    struct Case
    {
        double factor, tempo, hertz;
    };
    for (auto& c : { Case { 1, 120, 1 },
                     { 1, 100, 1.2 },
                     { 4, 120, 1.25 },
                     { 0, 120, 1.3 },
                     { 1, 0, 1.3 },
                     { -1, -120, 1.3 } })
    {
        auto settings = sawtooth (1.3);
        settings.rateQuantize = c.factor;
        lfo.configure (settings);
        EXPECT_NEAR (after (0.1, c.tempo), c.hertz * 0.2, 1e-12) << c.factor << ' ' << c.tempo;
    }
}

TEST_F (Lfo, isShiftedByAPhaseSourceThatIsASignal)
{
    lfo.configure ({ .shape = "Rise S", .phaseFactor = 180, .phaseSource = "FUN1" });
    for (const auto source : { -1.0, 0.5, 0.5, 1.0 })
    {
        signals->publish (Signal::fun1, source);
        EXPECT_EQ (after (0.1), bipolarToUnipolar (source));
    }

    lfo.configure ({ .shape = "Rise S", .phaseFactor = 45, .phaseSource = "0" });
    EXPECT_EQ (after (0.1), 0.25);
}

TEST_F (Lfo, holdsItsOutputWithinBounds)
{
    lfo.configure ({ .shape = "3 Step", .phaseFactor = -170 });
    EXPECT_EQ (after (0), -1);
}

TEST_F (Lfo, keepsItsPhaseOverManyCycles)
{
    for (const auto hertz : { 1.0, -1.0 })
    {
        lfo.configure (sawtooth (hertz));
        for (int tick = 1; tick < 10000; ++tick)
            ASSERT_EQ (after (0.125), wrapBipolar (tick * hertz * 0.25)) << tick;
    }
}

TEST_F (Lfo, goesOnAfterAWildRate)
{
    lfo.configure ({ .minRate = -8, .maxRate = 8, .rateSource = "FUN1", .shape = "Rise S" });
    for (const auto wild : { 1e308, 1e30 })
    {
        signals->publish (Signal::fun1, wild);
        const auto before = after (0.01);
        signals->publish (Signal::fun1, 0.5);
        EXPECT_NEAR (after (0.01) - before, 0.08, 1e-12) << wild;
    }
}

TEST_F (Lfo, repeatsItsOwnRandomSteps)
{
    const auto steps = [this] (LfoModulator& random, Signal output)
    {
        random.configure ({ .maxRate = 1, .rateSource = "ON", .shape = "12 Ran" });
        std::vector<double> values;
        for (int i = 0; i < 8; ++i)
        {
            random.tick (0.1, 120);
            values.push_back (signals->value (output));
        }
        return values;
    };

    LfoModulator other (signals, 3);
    const auto first = steps (lfo, Signal::lfo2);
    EXPECT_NE (steps (other, Signal::lfo3), first);
    EXPECT_EQ (steps (lfo, Signal::lfo2), first);
}

struct Fun : WithSignals
{
    double updated()
    {
        fun.update();
        return signals->value (Signal::fun13);
    }

    FunModulator fun { signals, 13 };
};

TEST_F (Fun, evaluatesWhenAnythingHasChanged)
{
    fun.configure ({ "0.75", "LFO1", "a+b" });
    EXPECT_EQ (updated(), 0.75);
    signals->publish (Signal::fun13, 7);
    EXPECT_EQ (updated(), 7);

    signals->publish (Signal::lfo1, 0.5);
    EXPECT_EQ (updated(), 1);
    fun.configure ({ "0.75", "LFO1", "a+b", true });
    EXPECT_EQ (updated(), 1.25);

    fun.selectFunction ("A+B");
    EXPECT_EQ (fun.functionName(), "a");
    EXPECT_EQ (updated(), 0.75);
    fun.a.assign ("0.5");
    EXPECT_EQ (updated(), 0.5);
}

TEST_F (Fun, keepsItsSignalWhereAnOperatorHasNoValue)
{
    signals->publish (Signal::fun13, 0.25);
    for (const auto* function : { "warp(a,b)", "Quantize b to a" })
    {
        fun.configure ({ "0", "0", function });
        EXPECT_EQ (updated(), 0.25) << function;
    }
}

// Its input is 6.02 dB above its threshold.
struct Dnm : WithSignals
{
    static DnmSettings compressor()
    {
        return { .thresholdSource = "0", .inputSource = "ON", .ratioSource = "0.25", .rangeLimit = 24 };
    }

    double ticked()
    {
        dnm.tick();
        return signals->value (Signal::dnm2);
    }

    DnmModulator dnm { signals, 2 };
};

TEST_F (Dnm, turnsTheOvershootIntoAGain)
{
    struct Case
    {
        void (*change) (DnmSettings&);
        double expected;
    };
    const Case cases[] = {
        { [] (DnmSettings&) {}, 0.1892071150 },
        { [] (DnmSettings& s) { s.curveEnabled = true, s.curveOrder = 2; }, 0.5920768001 },
        { [] (DnmSettings& s) { s.compression = false, s.ratioSource = "0.5"; }, 3 },
        { [] (DnmSettings& s) { s.thresholdSource = "1", s.gainPad = 6; }, 1 },
        { [] (DnmSettings& s) { s.rangeLimit = 4, s.gainPad = 23; }, 19 },
        { [] (DnmSettings& s) { s.rangeLimit = -4, s.curveEnabled = true, s.gainPad = 20; }, 19 },
        { [] (DnmSettings& s) { s.curveEnabled = true, s.curveOrder = 0; }, 0.7554686751 },
        { [] (DnmSettings& s) { s.curveEnabled = true, s.curveOrder = 12; }, 0.2521435736 },
    };
    for (const auto& c : cases)
    {
        auto settings = compressor();
        c.change (settings);
        dnm.configure (settings);
        EXPECT_NEAR (ticked(), c.expected, 1e-9) << "case " << &c - cases;
    }
}

TEST_F (Dnm, keepsItsSignalWhereTheGainIsInfinite)
{
    dnm.configure (compressor());
    const auto before = ticked();
    dnm.edits().compression = false;
    dnm.edits().ratioSource = "0";
    dnm.applyEdits();
    EXPECT_EQ (ticked(), before);
}

TEST_F (Dnm, editsWaitUntilTheyAreAppliedAndEndWithAReset)
{
    dnm.configure (compressor());
    dnm.edits().ratioSource = "1";
    EXPECT_NEAR (ticked(), 0.1892071150, 1e-9);
    EXPECT_EQ (dnm.sourceText (DnmModulator::Source::ratio).view(), "0.25");

    dnm.edits().gainPad = 20;
    dnm.applyEdits();
    EXPECT_NEAR (ticked(), 19, 1e-9);

    dnm.reset();
    dnm.edits().inputSource = "1"; // a constant doesn't enable it
    dnm.applyEdits();
    EXPECT_EQ (ticked(), -1);
    EXPECT_EQ (dnm.settings().gainPad, 0);
}

struct Prm : WithSignals
{
    PrmModulator prm { signals, 14 };
};

TEST_F (Prm, showsItsSignalAsAValueAndABar)
{
    struct Case
    {
        double source, barMin, barMax, value, bar;
    };
    prm.configure ({ "MIX1", "0.5", "a*b", { .label = "Drive", .minValue = 20, .maxValue = 100 } });
    for (auto& c : { Case { -1, 20, 100, 40, 0.25 },
                     { 1, 20, 100, 80, 0.75 },
                     { 1.5, 100, 20, 50, 0.625 },
                     { 0, 70, 90, 60, 0 },
                     { 0, 90, 70, 60, 1 },
                     { 0, 0, 30, 60, 1 },
                     { 0, 59.5, 59.5, 60, 0.5 } })
    {
        signals->publish (Signal::mix1, c.source);
        prm.display.barMin = c.barMin;
        prm.display.barMax = c.barMax;
        prm.evaluate();
        EXPECT_DOUBLE_EQ (prm.displayValue(), c.value);
        EXPECT_DOUBLE_EQ (prm.barPosition(), c.bar) << c.barMin << " to " << c.barMax;
    }
}

TEST_F (Prm, isEvaluatedWhileActiveWhetherShownOrNot)
{
    prm.evaluate();
    EXPECT_EQ (signals->value (Signal::prm14), 0);

    prm.configure ({ .a = "0.5", .display = { .maxValue = 4 } });
    prm.evaluate();
    EXPECT_EQ (prm.displayValue(), 0);
    prm.setShown (true);
    EXPECT_EQ (prm.displayValue(), 3);
    EXPECT_EQ (prm.display.label.view(), "NULL");

    prm.setShown (false);
    prm.a.assign ("0.25");
    prm.evaluate();
    EXPECT_FALSE (prm.isVisible());
    EXPECT_EQ (signals->value (Signal::prm14), 0.25);

    prm.reset();
    prm.setShown (false);
    prm.evaluate();
    EXPECT_EQ (signals->value (Signal::prm14), 0.25);
    prm.setShown (true);
    EXPECT_TRUE (prm.isOnDisplay());
    EXPECT_EQ (prm.display.maxValue, 0);
}
} // namespace
} // namespace vorlan
