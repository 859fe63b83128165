// WAV files through JUCE's reader and writer. Where these fail silently, a Failure is thrown.
#include "tools/host/wave_file.h"

#include "tools/host/failure.h"

namespace host
{
constexpr int lowestRate = 8000, highestRate = 768000;

WaveInput::WaveInput (const juce::File& fileToRead) : file (fileToRead)
{
    if (! file.existsAsFile())
        throw Failure (file, "no such file");

    auto stream = file.createInputStream();
    if (stream == nullptr)
        throw Failure (file, "cannot read the file");

    reader.reset (juce::WavAudioFormat().createReaderFor (stream.release(), true));
    if (reader == nullptr)
        throw Failure (file, "not a WAV file");
    if (reader->numChannels > 2)
        throw Failure (file,
                       juce::String (reader->numChannels) + " channels; only mono and stereo are played");
    if (sampleRate() < lowestRate || sampleRate() > highestRate)
        throw Failure (file, "a sample rate of " + juce::String (sampleRate(), 0) + " Hz cannot be played");
    if (length() > file.getSize() / std::max (1u, reader->numChannels * reader->bitsPerSample / 8))
        throw Failure (file, "the file is shorter than its header says");
}

void WaveInput::read (juce::AudioBuffer<float>& block, juce::int64 start)
{
    if (! reader->read (&block, 0, block.getNumSamples(), start, true, true))
        throw Failure (file, "cannot read the file");
}

WaveOutput::WaveOutput (const juce::File& file, double sampleRate) : draft (file)
{
    auto stream = file.isDirectory() ? nullptr : draft.getFile().createOutputStream();
    if (stream == nullptr)
        fail();

    writer.reset (juce::WavAudioFormat().createWriterFor (stream.release(), sampleRate, 2, 32, {}, 0));
}

void WaveOutput::write (const juce::AudioBuffer<float>& block, int start, int count)
{
    if (! writer->writeFromAudioSampleBuffer (block, start, count))
        fail();
}

void WaveOutput::finish()
{
    const auto flushed = writer->flush();
    writer.reset();
    if (! flushed || ! draft.overwriteTargetFileWithTemporary())
        fail();
}

void WaveOutput::fail() const
{
    throw Failure (draft.getTargetFile(), "cannot write the file");
}
} // namespace host
