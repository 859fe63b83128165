// A host for a processor's audio: stereo calls of mixed lengths, in either precision.
#pragma once

#include "engine/stages/controls/signal_table.h"
#include "tests/bridges/signals.h"
#include "tests/engine/processor/processor_fixture.h"

namespace test
{
using Stereo = std::array<Samples, 2>;

// Values that a float holds exactly.
inline Stereo stereoNoise (int frames, double level = 0.5)
{
    Stereo signal { noise (frames, 1), noise (frames, 2) };
    for (auto& side : signal)
        for (auto& sample : side)
            sample = std::round (sample * level * 65536) / 65536;
    return signal;
}

inline Stereo constant (int frames, double left, double right)
{
    return { Samples (frames, left), Samples (frames, right) };
}

inline Stereo impulse (int frames, double left, double right)
{
    auto signal = constant (frames, 0, 0);
    signal[0][0] = left;
    signal[1][0] = right;
    return signal;
}

// The result is as long as the signal.
inline Stereo delayed (Stereo signal, int delay, double gain = 1)
{
    for (auto& side : signal)
    {
        side.insert (side.begin(), delay, 0.0);
        side.resize (side.size() - delay);
        for (auto& sample : side)
            sample *= gain;
    }
    return signal;
}

inline double largestDifference (const Stereo& first, const Stereo& second)
{
    return std::max (largestDifference (first[0], second[0]), largestDifference (first[1], second[1]));
}

struct AudioRig : ProcessorRig
{
    // Loads needn't wait for a fade that no audio runs.
    AudioRig() { keys["FADEINBYPASS"] = "0"; }

    void addKeys (const Keys& more)
    {
        for (const auto& [key, value] : more)
            keys[key] = value;
    }

    // Boots, and plays silence until the fade is over.
    void start()
    {
        boot();
        settle();
    }

    // Processes the signal in place, in calls of these lengths in turn.
    template <typename Sample = double>
    Stereo run (const Stereo& signal, const std::vector<int>& lengths = { 1, 7, 64, 480, 3000 })
    {
        std::vector<Sample> left (signal[0].begin(), signal[0].end()),
            right (signal[1].begin(), signal[1].end());
        for (std::size_t done = 0, turn = 0; done < left.size(); ++turn)
        {
            const auto frames = std::min (std::size_t (lengths[turn % lengths.size()]), left.size() - done);
            call (left.data() + done, right.data() + done, int (frames));
            done += frames;
        }
        return { Samples (left.begin(), left.end()), Samples (right.begin(), right.end()) };
    }

    template <typename Sample>
    void call (Sample* left, Sample* right, int frames, std::int16_t hostWord = 0)
    {
        void* const channels[] = { left, right };
        processor->process ({ .inputs = channels,
                              .outputs = channels,
                              .frames = frames,
                              .hostWord = hostWord,
                              .doublePrecision = std::is_same_v<Sample, double> });
    }

    // The outputs at which constant inputs settle.
    std::array<double, 2> outputFor (double left, double right)
    {
        const auto output = run (constant (4096, left, right), { 512 });
        return { output[0].back(), output[1].back() };
    }

    double signal (vorlan::Signal which) const { return parts().program.signals().value (which); }
};

struct AudioFixture : testing::Test, AudioRig
{
};

inline const Keys kZeroLatency { { "ZEROLATENCY", "1" } };
inline const Keys kBusyWorker { { "THREADS", "1" }, { "THREADSMINDIM", "64" }, { "NODROP", "1" } };

// A clipper that leaves quiet signals alone. Its latency is one sample less than the number that it gathers.
inline std::string externalStage (int gathered)
{
    return tag ("EXTERNAL1", tag ("FUN", "basicclipper") + tag ("CONSTSTRING1", "tanhmys")
                                 + tag ("CONST1", std::to_string (gathered)) + tag ("CONST2", "1")
                                 + tag ("CONST3", "-6") + tag ("CONST4", "1000") + tag ("CONST7", "2"));
}
} // namespace test
