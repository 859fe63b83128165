// What the tests of the finished product share: running programs, and sound in files.
#pragma once

#include "tests/support/temporary_folder.h"
#include "tools/host/wave_file.h"

#include <gtest/gtest.h>

#include <complex>
#include <numbers>

namespace test
{
using Sound = juce::AudioBuffer<float>;

struct Outcome
{
    int exitCode = -1;
    juce::String output; // standard output and error
};

inline Outcome runProgram (juce::StringArray command)
{
#if ! JUCE_WINDOWS
    // JUCE reports a crash as exit code 0; a shell in between makes it 128 and more.
    const juce::String shell[] { "sh", "-c", "\"$@\"; exit $?", "sh" };
    command.strings.insertArray (0, shell, int (std::size (shell)));
#endif

    juce::ChildProcess process;
    if (! process.start (command))
        return { -1, "cannot start " + command.joinIntoString (" ") };

    auto output = process.readAllProcessOutput();
    process.waitForProcessToFinish (-1);
    output += process.readAllProcessOutput(); // on Windows the first read may miss a program's last words
    return { int (process.getExitCode()), output };
}

// Under Wine a path of the build machine needs the drive that stands for its root.
inline juce::File fileAt (const std::string& path)
{
    return juce::File::getCurrentWorkingDirectory().getChildFile (
        juce::String (path).replaceCharacter ('/', juce::File::getSeparatorChar()));
}

inline juce::File inRepository (const std::string& path)
{
    return fileAt (REPOSITORY_FOLDER + path);
}

inline Sound noise (int length)
{
    Sound sound (2, length);
    juce::Random random (7);
    for (int channel = 0; channel < 2; ++channel)
        for (int i = 0; i < length; ++i)
            sound.setSample (channel, i, random.nextFloat() - 0.5f);
    return sound;
}

inline void writeSound (const juce::File& file, const Sound& sound, double sampleRate = 48000)
{
    host::WaveOutput output (file, sampleRate);
    output.write (sound, 0, sound.getNumSamples());
    output.finish();
}

inline Sound readSound (const juce::File& file)
{
    host::WaveInput input (file);
    Sound sound (2, int (input.length()));
    input.read (sound, 0);
    return sound;
}

inline constexpr double kTurn = 2 * std::numbers::pi;

// The level of one frequency in the left channel, which must hold a whole number of its periods.
inline double levelDb (const Sound& sound, double hertz, int sampleRate)
{
    std::complex<double> sum;
    for (int i = 0; i < sound.getNumSamples(); ++i)
        sum += std::polar (1.0, kTurn * hertz * i / sampleRate) * double (sound.getSample (0, i));
    return 20 * std::log10 (2 * std::abs (sum) / sound.getNumSamples());
}

// Infinite when the lengths differ or a sample is not a number.
inline float largestDifference (const Sound& a, const Sound& b)
{
    if (a.getNumSamples() != b.getNumSamples())
        return INFINITY;

    float largest = 0;
    for (int channel = 0; channel < 2; ++channel)
        for (int i = 0; i < a.getNumSamples(); ++i)
        {
            const auto difference = std::abs (a.getSample (channel, i) - b.getSample (channel, i));
            largest = std::isnan (difference) ? INFINITY : std::max (largest, difference);
        }
    return largest;
}
} // namespace test
