// What all modulators and simple stages promise: no allocation while they run, and no harm from any number.
#include "engine/stages/blending/blender.h"
#include "engine/stages/delay/delay_line_set.h"
#include "engine/stages/delay/delayer.h"
#include "engine/stages/gainpad/gain_pad_holder.h"
#include "engine/stages/modulators/dnm_modulator.h"
#include "engine/stages/modulators/env_modulator.h"
#include "engine/stages/modulators/fun_modulator.h"
#include "engine/stages/modulators/host_parameter.h"
#include "engine/stages/modulators/lfo_modulator.h"
#include "engine/stages/modulators/midi_controller_map.h"
#include "engine/stages/modulators/prm_modulator.h"
#include "tests/support/allocation_watch.h"
#include "tests/support/mutation_fuzzer.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
template <typename Entry>
CoreString keyInTurn (std::span<const Entry> table, std::size_t turn)
{
    return table[turn % table.size()].key;
}

// One of each kind, driven by MIDI through a host parameter. Over 64 turns every table row is used.
struct Chain
{
    explicit Chain (std::size_t turn)
    {
        const auto function = keyInTurn (FunctionTable::entries (FunctionTable::operators), turn);
        mix.activate();
        lfo.configure ({ 1, 20, 4, "MIX1",
                         keyInTurn (FunctionTable::entries (FunctionTable::waveforms), turn), 90, "MIX1" });
        fun.configure ({ "LFO1", "MIX1", function, turn % 2 == 0 });
        prm.configure ({ "MIX1", "FUN1", function });
        env.configure (
            { "MIX1", "LFO1", { 0, 1, 0.5, 0.25 }, { 20, 20, 20, 20 }, { 1, 2, 3, 4 }, 1, "ON", 1, "ON" });
        dnm.configure ({ "LFO1", "ENV1", "MIX1", turn % 2 == 0, true, 3, 24, 0 });
        pad.configure ({ .items = { { 0.5, "DNM1" }, { 2, "PRM1" } } });
        blender.set ({ "FUN1", "MIX1", keyInTurn (StereoToolTable::entries(), turn) });
        delayer.configure ({ 50000,
                             0,
                             2000,
                             "LFO1",
                             false,
                             false,
                             { { { "MIX1", "40000", keyInTurn (DelayTimeTable::entries(), turn) } } } },
                           8000);
        alignment.setLength (5);
    }

    // Returns the sum of its output.
    double runBlock (int index)
    {
        midi.receive (index % 40, { 0, 176, 127, std::uint8_t (index * 7 % 128) });
        if (const auto output = midi.advance (16)[0]; output.changed)
            mix.setNormalized (output.value);

        lfo.tick (0.01, 120);
        fun.update();
        prm.evaluate();
        env.tick (16);
        dnm.tick();
        pad.update();
        blender.update();
        delayer.tick (8000, 120);

        double sum = 0;
        for (int i = 0; i < 16; ++i)
        {
            double left = pad.leftGain(), right = -0.5;
            blender.processFrame (left, right);
            delayer.processFrame (left, right);
            alignment.processFrame (left, right);
            sum += left + right;
        }
        return sum;
    }

    SignalTableRef signals = SignalTableRef::make();
    CoreRef<CorePool> pool = CoreRef<CorePool>::make();
    MidiControllerMap midi;
    HostParameter mix { signals, HostParameterSettings::mix (1) };
    LfoModulator lfo { signals, 1 };
    FunModulator fun { signals, 1 };
    PrmModulator prm { signals, 1 };
    EnvModulator env { signals, 1 };
    DnmModulator dnm { signals, 1 };
    GainPadHolder pad { signals };
    Blender blender { signals };
    DelayerModulator delayer { signals, pool };
    DelayLineSet alignment { pool };
};

TEST (Modulation, allocatesNothingAndStaysFiniteWhileAllSourcesMove)
{
    for (std::size_t turn = 0; turn < 64; ++turn)
    {
        Chain chain (turn);
        double sum = 0;
        const auto allocations = test::allocationsDuring (
            [&]
            {
                for (int block = 0; block < 200; ++block)
                    sum += chain.runBlock (block);
            });
        EXPECT_EQ (allocations, 0) << turn;
        EXPECT_TRUE (std::isfinite (sum)) << turn;
    }
}

// Settings between commas, read as a document's values would be.
class Fields
{
public:
    explicit Fields (std::string_view all) : rest (all) {}

    CoreString text()
    {
        const auto field = rest.substr (0, rest.find (','));
        rest.remove_prefix (std::min (field.size() + 1, rest.size()));
        return field;
    }

    double number() { return text().toDouble(); }
    std::int32_t integer() { return saturatedInteger (number()); }
    std::int16_t shortInteger() { return saturatedInteger<std::int16_t> (number()); }

private:
    std::string_view rest;
};

const std::vector<std::string> kWildFields = { ",",    "-",    "0",           "e9",    "e308", "e-308",
                                               "inf,", "nan,", "2147483647,", "LFO1,", "ON," };

TEST (Fuzz, anyDelayerRunsAndGivesNoMoreThanItGets)
{
    const auto signals = SignalTableRef::make();
    const auto pool = CoreRef<CorePool>::make();
    pool->setLimit (1 << 20);
    DelayerModulator delayer (signals, pool);
    constexpr int rate = 100; // so low that the longest line is cheap to clear

    test::fuzz (
        { { "900000,10000,200000,LFO1,0,0,120,-3",
            "2000000,0,50000,ON,0,1,90,0,LFO1,900000,lfo,0.5,LFO1,tusko",
            "900000,0,2000,ON,1,0,120,5,LFO1,700000,tusko quantize 16,LFO1,0,21 values,1,400000,x" },
          kWildFields },
        [&] (const std::string& text)
        {
            Fields f (text);
            DelayerSettings settings { f.integer(), f.integer(),      f.integer(),
                                       f.text(),    f.integer() != 0, f.integer() != 0 };
            const auto tempo = f.number();
            const auto offset = f.integer();
            for (auto& term : settings.terms)
                if (const DelayTermSettings read { f.text(), f.text(), f.text() }; ! read.function.isEmpty())
                    term = read;

            try
            {
                delayer.configure (settings, rate);
            }
            catch (const CoreAnsx&)
            {
                EXPECT_FALSE (delayer.isActive());
            }

            delayer.setDelayOffset (offset);
            for (int i = 0; i < 200; ++i)
            {
                signals->publish (Signal::lfo1, 1.5 * std::sin (i / 7));
                delayer.tick (rate, tempo);
                double left = 1, right = -1;
                delayer.processFrame (left, right);
                ASSERT_LE (std::abs (left) + std::abs (right), 2 + 1e-12);
            }
        });
}

TEST (Fuzz, anyEnvelopeStaysWithinItsLevels)
{
    const auto signals = SignalTableRef::make();
    EnvModulator env (signals, 1);

    test::fuzz (
        { { "LFO1,LFO2,0,1,0.5,0.25,1000,500,500,300,1,3,1,2,1,1,ON,256",
            "ON,LFO1,0.3,-1,2,0,100,1,0,50,0,9,2,-1,0.5,2,LFO2,132" },
          kWildFields },
        [&] (const std::string& text)
        {
            Fields f (text);
            env.reset();
            env.tick (0);
            env.configure ({ f.text(),
                             f.text(),
                             { f.number(), f.number(), f.number(), f.number() },
                             { f.integer(), f.integer(), f.integer(), f.integer() },
                             { f.shortInteger(), f.shortInteger(), f.shortInteger(), f.shortInteger() },
                             f.number(),
                             "ON",
                             f.number(),
                             f.text() });
            const auto tickLength = f.number();

            double highest = 0;
            for (const auto level : env.settings().levels)
                highest = std::max (highest,
                                    std::abs (level) * std::max (std::abs (env.settings().levelFactor), 1.0));

            for (int i = 0; i < 100; ++i)
            {
                signals->publish (Signal::lfo1, std::sin (i * 0.2));
                signals->publish (Signal::lfo2, std::cos (i * 0.3));
                env.tick (tickLength);
                ASSERT_LE (bipolarToUnipolar (signals->value (Signal::env1)), highest * (1 + 1e-9) + 1e-9);
            }
        });
}
} // namespace
} // namespace vorlan
