// A tiny synthesizer. Each voice is a function of the time in seconds.
#include "tools/host/demo_signal.h"

#include "tools/host/wave_file.h"

#include <array>
#include <cmath>

namespace host
{
namespace
{
constexpr double sampleRate = 48000;
constexpr double beatSeconds = 0.5, barSeconds = 4 * beatSeconds;
constexpr double twoPi = juce::MathConstants<double>::twoPi;

// MIDI notes: A minor, F, C, G.
using Chord = std::array<int, 4>;
constexpr Chord chords[] = { { 57, 60, 64, 71 }, { 53, 60, 65, 69 }, { 48, 60, 64, 67 }, { 55, 59, 62, 69 } };

double hertz (int note)
{
    return juce::MidiMessage::getMidiNoteInHertz (note);
}

double sawtooth (double frequency, double time, int harmonics)
{
    double sum = 0;
    for (int harmonic = 1; harmonic <= harmonics; ++harmonic)
        sum += std::sin (twoPi * frequency * harmonic * time) / harmonic;
    return sum;
}

// The envelope of a note that is struck once in every period. It starts and ends at zero, to avoid clicks.
double strike (double time, double period, double decaySeconds)
{
    const auto age = std::fmod (time, period);
    return std::min ({ 1.0, age / 0.003, (period - age) / 0.02 }) * std::exp (-age / decaySeconds);
}

double kick (double time)
{
    const auto age = std::fmod (time, beatSeconds);
    return strike (time, beatSeconds, 0.09) * std::sin (twoPi * (48 * age - 2 * std::exp (-age / 0.025)));
}

double bass (const Chord& chord, double time)
{
    return strike (time, beatSeconds / 2, 0.3) * sawtooth (hertz (chord[0] - 24), time, 5);
}

double pad (const Chord& chord, double time, double detune)
{
    double sum = 0;
    for (const auto note : chord)
        sum += sawtooth (hertz (note) * detune, time, 12);
    return strike (time, barSeconds, 3) * sum;
}

double hiHat (double time, juce::Random& noise)
{
    return (0.1 + strike (time, beatSeconds / 2, 0.05)) * (noise.nextDouble() - 0.5);
}
} // namespace

void writeDemoSignal (const juce::File& file)
{
    WaveOutput output (file, sampleRate);
    juce::AudioBuffer<float> bar (2, int (barSeconds * sampleRate));
    juce::Random noise (1);

    for (const auto& chord : chords)
    {
        for (int i = 0; i < bar.getNumSamples(); ++i)
        {
            const auto time = i / sampleRate;
            const auto middle = 0.3 * kick (time) + 0.1 * bass (chord, time) + 0.025 * pad (chord, time, 1);
            bar.setSample (0, i,
                           float (middle + 0.02 * pad (chord, time, 0.997) + 0.12 * hiHat (time, noise)));
            bar.setSample (1, i,
                           float (middle + 0.02 * pad (chord, time, 1.003) + 0.12 * hiHat (time, noise)));
        }
        output.write (bar, 0, bar.getNumSamples());
    }
    output.finish();
}
} // namespace host
