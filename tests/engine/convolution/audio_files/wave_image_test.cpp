// Audio files made in memory.
#include "engine/convolution/audio_files/wave_image.h"

#include "tests/engine/convolution/audio_files/wave_files.h"

using namespace vorlan;
using namespace test;

namespace
{
using WaveWriting = WaveFixture;

std::string fileOf (const WaveImage& image)
{
    return std::string (image.header()).append (image.data());
}
} // namespace

TEST_F (WaveWriting, oneStereoFrameMakes52BytesThatReadBackExactly)
{
    const double left = 0.1f, right = -1.5;
    WaveImage image (pool, 2, 48000, 1);
    EXPECT_EQ (image.writeFrames (1, &left, &right), 1);

    const auto file = fileOf (image);
    EXPECT_EQ (file.size(), 52u);
    EXPECT_EQ (file, wav ({ .rate = 48000 }, bytesOf<float> ({ 0.1f, -1.5f })));
    EXPECT_EQ (readAll (file), Channels ({ left }, { right }));
}

TEST_F (WaveWriting, appendsUpToTheRoomLeftAndLeavesTheRestSilent)
{
    const Samples left { 0.1, 0.2 }, right { -0.1, -0.2 };
    const std::pair<int, Samples> cases[] = { { 1, { 0.1, 0.2, 0.1 } },
                                              { 2, { 0.1, -0.1, 0.2, -0.2, 0.1, -0.1 } },
                                              { 3, { 0.1, -0.1, 0, 0.2, -0.2, 0, 0.1, -0.1, 0 } } };

    for (const auto& [channels, expected] : cases)
    {
        WaveWriter writer (pool, channels, 44100, 3, true);
        for (const auto& [count, written] : { std::pair { 2, 2 }, { -1, 0 }, { 2, 1 }, { 2, 0 } })
            EXPECT_EQ (writer.writeFrames (count, left.data(), channels > 1 ? right.data() : nullptr),
                       written);
        EXPECT_EQ (fileOf (writer), wav ({ 3, 64, channels }, bytesOf (expected))) << channels;
    }
    EXPECT_EQ (pool->allocated(), 0);
}

TEST_F (WaveWriting, aNegativeLengthMakesAnEmptyFile)
{
    EXPECT_EQ (fileOf (WaveImage (pool, 2, 44100, -5)), wav ({}, ""));
}

TEST_F (WaveWriting, refusesWhatCouldNotBeReadOrHeld)
{
    EXPECT_THROW (WaveImage (pool, 0, 44100, 1), CoreAnsx);
    EXPECT_THROW (WaveImage (pool, 2, 0, 1), CoreAnsx);
    EXPECT_THROW (WaveImage (pool, 2, 44100, 1 << 29), CoreAnsx);
}

TEST_F (WaveWriting, theHeaderIsWave64OnlyWhenTheRiffSizeWouldNotFit)
{
    const WaveFormat format { .isFloat = true, .bytesPerSample = 4, .channels = 2, .rate = 44100 };
    constexpr std::int32_t mostInWav = (UINT32_MAX - 36) / 8;
    EXPECT_EQ (makeWaveHeader (format, mostInWav).size(), 44u);

    const auto dataBytes = 8 * std::uint64_t (mostInWav + 1);
    auto expected = wave64 ({ { "fmt ", FormatChunk().plain() }, { "data", "" } });
    expected.replace (16, 8, littleEndian (104 + dataBytes, 8));
    expected.replace (96, 8, littleEndian (24 + dataBytes, 8));
    EXPECT_EQ (std::string_view (makeWaveHeader (format, mostInWav + 1)), expected);
}
