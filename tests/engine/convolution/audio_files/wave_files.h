// Audio files put together byte by byte, and a file system to read them from.
#pragma once

#include "engine/convolution/audio_files/wave_reader.h"
#include "tests/bridges/tones.h"

#include <gtest/gtest.h>

namespace test
{
inline std::string littleEndian (std::uint64_t value, int bytes)
{
    std::string result;
    for (; bytes > 0; --bytes, value >>= 8)
        result += char (value);
    return result;
}

inline std::string guid (std::uint32_t first, int second, int third, std::uint64_t rest)
{
    const auto tail = littleEndian (rest, 8);
    return littleEndian (first, 4) + littleEndian (second, 2) + littleEndian (third, 2)
           + std::string (tail.rbegin(), tail.rend());
}

template <typename Sample>
std::string bytesOf (const std::vector<Sample>& samples)
{
    return { reinterpret_cast<const char*> (samples.data()), samples.size() * sizeof (Sample) };
}

struct FormatChunk
{
    int tag = 3, bits = 32, channels = 2;
    std::uint32_t rate = 44100;
    int blockSize = channels * bits / 8;

    std::string plain() const { return withTag (tag); }

    std::string extensible() const
    {
        return withTag (0xFFFE) + littleEndian (22, 2) + littleEndian (bits, 2) + littleEndian (0, 4)
               + guid (tag, 0, 0x10, 0x800000AA00389B71);
    }

    std::string withTag (int statedTag) const
    {
        return littleEndian (statedTag, 2) + littleEndian (channels, 2) + littleEndian (rate, 4)
               + littleEndian (rate * blockSize, 4) + littleEndian (blockSize, 2) + littleEndian (bits, 2);
    }
};

using Chunks = std::vector<std::pair<std::string, std::string>>;

inline std::string wav (const Chunks& chunks)
{
    std::string body = "WAVE";
    for (const auto& [id, content] : chunks)
        body += id + littleEndian (content.size(), 4) + content + std::string (content.size() % 2, '\0');
    return "RIFF" + littleEndian (body.size(), 4) + body;
}

inline std::string wave64 (const Chunks& chunks)
{
    const auto tail = guid (0, 0xACF3, 0x11D3, 0x8CD100C04F8EDB8A).substr (4);
    auto body = "wave" + tail;
    for (const auto& [id, content] : chunks)
        body += id + tail + littleEndian (24 + content.size(), 8) + content
                + std::string (-content.size() % 8, '\0');
    return guid (0x66666972, 0x912E, 0x11CF, 0xA5D628DB04C10000) + littleEndian (24 + body.size(), 8) + body;
}

inline std::string wav (const FormatChunk& format, const std::string& data)
{
    return wav ({ { "fmt ", format.plain() }, { "data", data } });
}

struct WaveFixture : testing::Test
{
    // What a destination holds where the reader has not written.
    static constexpr double kUntouched = 77;

    using Channels = std::pair<Samples, Samples>;

    vorlan::WaveReader opened (std::string_view bytes, int targetRate = 0) const
    {
        files->setItemData ("take.wav", bytes);
        vorlan::WaveReader reader (files, pool, targetRate);
        reader.open ("take.wav");
        return reader;
    }

    static Channels read (vorlan::WaveReader& reader, int count)
    {
        Channels channels { Samples (count, kUntouched), Samples (count, kUntouched) };
        reader.readBlock (count, channels.first.data(), channels.second.data());
        return channels;
    }

    Channels readAll (std::string_view bytes, int targetRate = 0) const
    {
        auto reader = opened (bytes, targetRate);
        return read (reader, reader.convertedFrames());
    }

    vorlan::CoreRef<vorlan::CorePool> pool = vorlan::CoreRef<vorlan::CorePool>::make();
    vorlan::CoreRef<vorlan::CoreFsys> files = vorlan::CoreFsys::constructBare (pool);
};
} // namespace test
