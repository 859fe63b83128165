// A WAV file of floating-point samples, made in memory.
#pragma once

#include "engine/convolution/audio_files/wave_header.h"
#include "engine/runtime/memory/pool_buffer.h"

namespace vorlan
{
// The file is its header followed by its data. Frames that were not written are silent.
class WaveImage
{
public:
    // Throws CoreAnsx for a format that WaveReader would refuse, and when the pool has no block for the data.
    WaveImage (const CoreRef<CorePool>& pool, int channels, std::int32_t rate, std::int32_t frames,
               bool doublePrecision = false);

    // Appends as many as there is room for, and returns how many. A mono image does not look at `right`.
    std::int32_t writeFrames (std::int32_t count, const double* left, const double* right);

    std::string_view header() const { return headerBytes; }
    std::string_view data() const { return { samples.as<char>().data(), samples.as<char>().size() }; }

private:
    WaveFormat format;
    EngineBytes headerBytes;
    CoreBuffer samples;
    std::int32_t framesWritten = 0;
};

// Audio is only ever written into memory, so the image is all that a writer consists of.
using WaveWriter = WaveImage;
} // namespace vorlan
