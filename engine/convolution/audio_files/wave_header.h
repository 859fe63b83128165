// The headers of WAV and Wave64 files: read from any source of bytes, and written. Unsupported
// formats are refused here.
#pragma once

#include "engine/runtime/memory/engine_allocator.h"

#include <cstdint>
#include <functional>
#include <string_view>

namespace vorlan
{
struct WaveFormat
{
    static constexpr int kMostChannels = 64;

    bool isFloat = false;
    int bytesPerSample = 0, channels = 0;
    std::int32_t rate = 0;

    int bytesPerFrame() const { return bytesPerSample * channels; }

    // Throws a CoreAnsx that says what is wrong, unless the engine can read and write this format.
    void check() const;
};

struct WaveLayout
{
    WaveFormat format;
    std::int64_t dataOffset = 0;
    std::int64_t frames = 0; // the whole ones that are really there
    bool isCutOff = false;   // the header promises more
};

// Gives exactly that many bytes, valid until the next call, or throws CoreAnsx.
using ReadBytes = std::function<std::string_view (std::int64_t offset, int count)>;

// Throws a CoreAnsx that says what is wrong with the file.
WaveLayout readWaveHeader (std::int64_t fileSize, const ReadBytes&);

// All that comes before the samples: 44 bytes of WAV, or 104 of Wave64 when WAV's sizes cannot hold the data.
EngineBytes makeWaveHeader (const WaveFormat&, std::int32_t frames);
} // namespace vorlan
