// WAV files in and out, block by block, so that an album need not fit into memory.
#pragma once

#include "tools/files/interrupt_delay.h"

#include <juce_audio_formats/juce_audio_formats.h>

namespace host
{
// A mono or stereo file, read as stereo.
class WaveInput
{
public:
    explicit WaveInput (const juce::File& file);

    double sampleRate() const { return reader->sampleRate; }
    juce::int64 length() const { return reader->lengthInSamples; }

    // Fills both channels of the block; behind the file's end there is silence.
    void read (juce::AudioBuffer<float>& block, juce::int64 start);

private:
    juce::File file;
    std::unique_ptr<juce::AudioFormatReader> reader;
};

// A stereo file of 32-bit floats. What was at its place stays until all is written.
class WaveOutput
{
public:
    WaveOutput (const juce::File& file, double sampleRate);

    void write (const juce::AudioBuffer<float>& block, int start, int count);
    void finish();

private:
    void stopIfInterrupted() const;
    [[noreturn]] void fail() const;

    const tools::InterruptDelay interrupts; // the draft goes before one ends the program
    juce::TemporaryFile draft;
    juce::FileOutputStream* stream = nullptr; // the writer's
    std::unique_ptr<juce::AudioFormatWriter> writer;
};
} // namespace host
