// WAV files through JUCE's reader and writer. Where these fail silently, a Failure is thrown.
#include "tools/host/wave_file.h"

#include "tools/files/playable_audio.h"
#include "tools/host/failure.h"

#include <filesystem>

namespace host
{
namespace
{
// Unlike a write, a rename would also replace a write-protected file, or a device.
bool mayBeReplaced (const juce::File& file)
{
    const std::filesystem::path path (reinterpret_cast<const char8_t*> (file.getFullPathName().toRawUTF8()));
    return ! file.exists() || (std::filesystem::is_regular_file (path) && file.hasWriteAccess());
}
} // namespace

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

    // The reader would make noise of any other.
    const auto bits = reader->bitsPerSample;
    if (reader->usesFloatingPointData ? bits < 32 : bits % 8 != 0)
        throw Failure (file, "unsupported bit depth " + juce::String (bits));

    const auto channels = std::uint16_t (reader->numChannels); // the reader takes 32768 and more for negative
    const auto frameBytes = std::max (1u, channels * bits / 8);
    const auto fault = tools::whyUnplayable (channels, juce::int64 (sampleRate()), length(),
                                             length() > file.getSize() / frameBytes);
    if (! fault.empty())
        throw Failure (file, fault);
}

void WaveInput::read (juce::AudioBuffer<float>& block, juce::int64 start)
{
    if (! reader->read (&block, 0, block.getNumSamples(), start, true, true))
        throw Failure (file, "cannot read the file");
}

WaveOutput::WaveOutput (const juce::File& file, double sampleRate) : draft (file)
{
    auto newStream = mayBeReplaced (file) ? draft.getFile().createOutputStream() : nullptr;
    if (newStream == nullptr)
        fail();

    stream = newStream.get();
    writer.reset (juce::WavAudioFormat().createWriterFor (newStream.release(), sampleRate, 2, 32, {}, 0));
}

void WaveOutput::write (const juce::AudioBuffer<float>& block, int start, int count)
{
    stopIfInterrupted();
    if (! writer->writeFromAudioSampleBuffer (block, start, count))
        fail();
}

void WaveOutput::finish()
{
    const auto size = stream->getPosition();
    const bool headerIsWritten = writer->flush();
    stream->flush();
    const bool isFlushed = headerIsWritten && stream->getStatus().wasOk();
    writer.reset();

    stopIfInterrupted();

    // The stream doesn't tell of a write that was cut short, but the file's size does.
    if (! isFlushed || draft.getFile().getSize() != size || ! draft.overwriteTargetFileWithTemporary())
        fail();
}

void WaveOutput::stopIfInterrupted() const
{
    if (interrupts.isPending())
        throw Failure ("interrupted");
}

void WaveOutput::fail() const
{
    throw Failure (draft.getTargetFile(), "cannot write the file");
}
} // namespace host
