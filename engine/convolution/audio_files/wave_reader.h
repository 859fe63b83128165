// Reads the first two channels of a WAV or Wave64 file as doubles, at the file's rate or at another.
#pragma once

#include "engine/convolution/audio_files/multi_channel_buffer.h"
#include "engine/convolution/audio_files/wave_header.h"
#include "engine/storage/file_system.h"

namespace vorlan
{
// Belongs to one thread at a time, never the audio thread.
class WaveReader
{
public:
    // With a target rate of 0 nothing is converted.
    WaveReader (CoreRef<CoreFsys> files, CoreRef<CorePool> pool, std::int32_t targetRate = 0);

    // Reads and converts the whole file; a sample that is not a finite number reads as 0. On failure the
    // reader is closed, and the CoreAnsx names the file and its fault.
    // The caller must not hold the file system's lock: this takes it while it reads, though not to convert.
    void open (std::string_view path);

    // Returns the samples to the pool. What is known about the file stays.
    void close();

    // Like `close`, but the caller gets the samples: one channel for a mono file, else two.
    MultiChannelBuffer takeSamples();

    bool opened() const { return samples.channelCount() > 0; }

    // These describe the file, not the converted samples.
    std::int32_t frames() const { return fileFrames; }
    std::int32_t rate() const { return format.rate; }
    int channels() const { return format.channels; }
    bool isCutOff() const { return cutOff; } // its header promises more frames

    // Converted frames per frame of the file, and how many there are to read.
    double rateRatio() const { return ratio; }
    std::int32_t convertedFrames() const { return samples.frameCount(); }

    // The next frames, and zeros past the end. A mono file leaves `second` untouched. When both pointers are
    // equal, the second channel overwrites the first.
    void readBlock (std::int32_t count, double* first, double* second);

private:
    void load (std::string_view path);

    CoreRef<CoreFsys> files;
    CoreRef<CorePool> pool;
    std::int32_t targetRate;

    WaveFormat format;
    std::int32_t fileFrames = 0, position = 0;
    bool cutOff = false;
    double ratio = 1;
    MultiChannelBuffer samples;
};
} // namespace vorlan
