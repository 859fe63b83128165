// Reading WAV and Wave64 files: good ones, damaged ones, and at other rates.
#include "tests/engine/convolution/audio_files/wave_files.h"
#include "tests/support/mutation_fuzzer.h"
#include "tests/support/temporary_folder.h"

#include <future>
#include <numeric>

using namespace vorlan;
using namespace test;

namespace
{
using WaveReading = WaveFixture;

std::string pcm (int bits, std::initializer_list<std::int64_t> values)
{
    std::string bytes;
    for (const auto value : values)
        bytes += littleEndian (value, bits / 8);
    return bytes;
}

const auto kTwoFloatFrames = bytesOf<float> ({ 1, 2, 3, 4 });
const WaveFixture::Channels kTwoFrames { { 1, 3 }, { 2, 4 } };

// In both kinds of file, plain and extensible, with chunks that need padding and with the data first.
std::vector<std::string> everyForm (const FormatChunk& format, const std::string& data)
{
    std::vector<std::string> forms;
    for (const auto& chunks :
         { Chunks { { "fmt ", format.plain() }, { "data", data } },
           Chunks {
               { "JUNK", "odd" }, { "fmt ", format.extensible() }, { "data", data }, { "LIST", "after it" } },
           Chunks { { "data", data }, { "fmt ", format.plain() + std::string (2, '\0') } } })
        forms.insert (forms.end(), { wav (chunks), wave64 (chunks) });
    return forms;
}

std::string faultOf (const std::function<void()>& open)
{
    try
    {
        open();
        return "none";
    }
    catch (const CoreAnsx& error)
    {
        return error.what();
    }
}
} // namespace

TEST_F (WaveReading, decodesEverySampleFormatInEveryFormOfFile)
{
    struct Case
    {
        int tag, bits;
        std::string data;
        Channels expected;
    };
    const auto integers = [] (int bits, std::int64_t zero)
    {
        const auto full = std::int64_t (1) << (bits - 1);
        const auto step = 1 / double (full);
        return Case { 1,
                      bits,
                      pcm (bits, { zero - full, zero + full - 1, zero + 1, zero - 1 }),
                      { { -1, step }, { 1 - step, -step } } };
    };
    const auto infinite = std::numeric_limits<float>::infinity();

    for (const auto& c :
         { integers (8, 128),
           integers (16, 0),
           integers (24, 0),
           integers (32, 0),
           { 3, 32, bytesOf<float> ({ 0.1f, -8, infinite, NAN }), { { 0.1f, 0 }, { -8, 0 } } },
           { 3, 64, bytesOf<double> ({ 0.1, -8, -infinite, NAN }), { { 0.1, 0 }, { -8, 0 } } },
           { 3, 64, bytesOf<double> ({ 1e300, -1e300, 1, 1 }), { { 1e30, 1 }, { -1e30, 1 } } } })
        for (const auto& file : everyForm ({ c.tag, c.bits }, c.data))
            EXPECT_EQ (readAll (file), c.expected) << testing::PrintToString (file);
}

TEST_F (WaveReading, withBothPointersEqualYieldsTheRightChannelOrTheOnlyOne)
{
    const std::pair<int, Samples> cases[] = { { 1, { 0.125, 0.25 } }, { 2, { 0.25, -0.5 } } };
    for (const auto& [channels, expected] : cases)
    {
        auto reader =
            opened (wav ({ 1, 24, channels }, pcm (24, { 0x100000, 0x200000, 0x300000, -0x400000 })));
        Samples both (2);
        reader.readBlock (2, both.data(), both.data());
        EXPECT_EQ (both, expected);
    }
}

TEST_F (WaveReading, goesOnFromBlockToBlockAndGivesZerosPastTheEnd)
{
    const auto data = bytesOf<float> ({ 1, 2, 3, 4, 5, 6 });
    auto stereo = opened (wav ({}, data)), mono = opened (wav ({ .channels = 1 }, data));

    EXPECT_EQ (read (stereo, 1), Channels ({ 1 }, { 2 }));
    stereo.readBlock (-1, nullptr, nullptr);
    EXPECT_EQ (read (stereo, 3), Channels ({ 3, 5, 0 }, { 4, 6, 0 }));
    EXPECT_EQ (read (stereo, 1), Channels ({ 0 }, { 0 }));
    EXPECT_EQ (read (mono, 7), Channels ({ 1, 2, 3, 4, 5, 6, 0 }, Samples (7, kUntouched)));
}

TEST_F (WaveReading, takesTheFirstTwoOfManyChannelsThroughALongFile)
{
    for (const int channels : { 3, 64 })
    {
        const auto data = noise (3000 * channels, 1);
        Channels expected;
        for (std::size_t i = 0; i < data.size(); i += channels)
        {
            expected.first.push_back (data[i]);
            expected.second.push_back (data[i + 1]);
        }
        EXPECT_EQ (readAll (wav ({ 3, 64, channels }, bytesOf (data))), expected) << channels;
    }
}

TEST_F (WaveReading, readsLooseFilesAndContainerEntriesAndKeepsNothingAfterClosing)
{
    const TemporaryFolder folder;
    const auto file = wav ({ .rate = 96000 }, kTwoFloatFrames);
    folder.write ("loose.wav", file);
    files->setItemData ("packed.wav", file);
    ASSERT_TRUE (files->save (folder.path ("kernels.v2v")));

    const auto library = CoreRef<CoreFsys>::make (pool, folder.path());
    ASSERT_TRUE (library->loadFile (folder.path ("kernels.v2v")));
    const auto allocatedBefore = pool->allocated();

    WaveReader reader (library, pool);
    for (const auto* name : { "loose.wav", "packed.wav" })
    {
        reader.open (name);
        EXPECT_TRUE (reader.opened());
        EXPECT_EQ (std::tuple (reader.frames(), reader.rate(), reader.channels(), reader.rateRatio()),
                   std::tuple (2, 96000, 2, 1.0));
        EXPECT_EQ (read (reader, 2), kTwoFrames);

        reader.close();
        EXPECT_FALSE (reader.opened());
        EXPECT_EQ (read (reader, 1), Channels ({ 0 }, { 0 }));
        EXPECT_EQ (library->tellItem (library->openItem (name)), -1) << name;
        EXPECT_EQ (pool->allocated(), allocatedBefore) << name;
    }

    folder.write ("text.wav", "not audio");
    for (const auto* name : { "missing.wav", "text.wav" })
    {
        reader.open ("loose.wav");
        EXPECT_THROW (reader.open (name), CoreAnsx);
        EXPECT_FALSE (reader.opened());
        EXPECT_EQ (reader.frames(), 0);
        EXPECT_EQ (library->tellItem (library->openItem (name)), -1) << name;
    }
}

TEST_F (WaveReading, waitsForTheFileSystemsLockSinceAnItemHasOneReadPosition)
{
    std::future<Channels> reading;
    {
        const CoreLock::Hold hold (files->lock);
        reading = std::async (std::launch::async, [this] { return readAll (wav ({}, kTwoFloatFrames)); });
        EXPECT_EQ (reading.wait_for (std::chrono::milliseconds (50)), std::future_status::timeout);
    }
    EXPECT_EQ (reading.get(), kTwoFrames);
}

TEST_F (WaveReading, cutsADataChunkThatIsLongerThanTheFile)
{
    auto file = wav ({}, kTwoFloatFrames).replace (40, 4, littleEndian (UINT32_MAX, 4));
    ASSERT_EQ (file.size(), 60u);
    EXPECT_EQ (readAll (file), kTwoFrames);
    EXPECT_EQ (readAll (file + "partial"), kTwoFrames);

    file = wave64 ({ { "fmt ", FormatChunk().plain() }, { "data", kTwoFloatFrames } });
    EXPECT_EQ (readAll (file.replace (96, 8, littleEndian (UINT64_MAX, 8))), kTwoFrames);
}

TEST_F (WaveReading, refusesAnUnsoundFileAndSaysWhy)
{
    const auto with = [] (const FormatChunk& format) { return wav (format, kTwoFloatFrames); };
    const auto good = FormatChunk().plain();

    const std::pair<std::string, std::string> cases[] = {
        { with ({ .channels = 0 }), "unsupported channel count 0" },
        { with ({ .channels = 65 }), "unsupported channel count 65" },
        { with ({ .blockSize = 4 }), "unsupported block size 4" },
        { with ({ .rate = 0 }), "unsupported sample rate 0" },
        { with ({ .rate = UINT32_MAX }), "unsupported sample rate -1" },
        { with ({ .rate = 100 }), "100 Hz cannot be converted to 44100 Hz" },
        { with ({ .rate = INT32_MAX }), "2147483647 Hz cannot be converted to 44100 Hz" },
        { with ({ 2, 16 }), "unsupported format tag 2" },
        { with ({ 1, 20 }), "unsupported bit depth 20" },
        { with ({ 1, 64 }), "unsupported bit depth 64" },
        { with ({ 1, 0 }), "unsupported bit depth 0" },
        { with ({ 3, 16 }), "unsupported bit depth 16" },
        { with ({}).replace (8, 4, "AVI "), "neither WAV nor Wave64" },
        { wav ({ { "fmt ", FormatChunk().extensible().replace (39, 1, "?") } }),
          "unsupported format tag 65534" },
        { wav ({ { "fmt ", good.substr (0, 14) }, { "data", "" } }), "the format chunk is incomplete" },
        { wav ({ { "fmt ", good } }), "the file ends before its data chunk" },
        { wav ({ { "data", kTwoFloatFrames } }), "the file ends before its format chunk" },
        { wave64 ({ { "JUNK", "" } }).replace (56, 8, littleEndian (0, 8)), "unsupported chunk size 0" }
    };
    for (const auto& c : cases)
        EXPECT_EQ (faultOf ([&] { opened (c.first, 44100); }), "Audio file take.wav: " + c.second);
}

TEST_F (WaveReading, refusesAFileThatEndsAnywhereInsideItsHeader)
{
    const Chunks chunks { { "fmt ", FormatChunk().extensible() }, { "data", "" } };
    for (const auto& header : { wav (chunks), wave64 (chunks) })
    {
        EXPECT_EQ (opened (header, 48000).frames(), 0);
        for (std::size_t length = 0; length < header.size(); ++length)
            EXPECT_THROW (opened (header.substr (0, length)), CoreAnsx) << length;
    }
}

TEST_F (WaveReading, convertsToTheTargetRateAndTellsHowToKeepAKernelsGain)
{
    // Kernels with a gain of 1 and -2, 2.5 and 5 ms into the file.
    Samples kernels (2 * 481);
    kernels[2 * 120] = 1;
    kernels[2 * 240 + 1] = -2;
    const auto file = wav ({ 3, 64, 2, 48000 }, bytesOf (kernels));

    for (const auto& [rate, frames] : { std::pair { 44100, 441 }, { 96000, 962 }, { 48000, 481 } })
    {
        auto reader = opened (file, rate);
        EXPECT_EQ (std::tuple (reader.frames(), reader.rate(), reader.rateRatio(), reader.convertedFrames()),
                   std::tuple (481, 48000, rate / 48000.0, frames));

        const auto [left, right] = read (reader, frames);
        EXPECT_NEAR (std::reduce (left.begin(), left.end()) / reader.rateRatio(), 1, 1e-7) << rate;
        EXPECT_NEAR (std::reduce (right.begin(), right.end()) / reader.rateRatio(), -2, 1e-7) << rate;
        EXPECT_NEAR (double (std::ranges::min_element (right) - right.begin()), 0.005 * rate, 0.5) << rate;
    }
    EXPECT_EQ (readAll (file, 48000), readAll (file));
}

TEST_F (WaveReading, survivesDamagedFiles)
{
    FuzzPlan plan {
        {}, { "RIFF", "WAVE", "fmt ", "data", littleEndian (0xFFFE, 2), littleEndian (UINT64_MAX, 8) }
    };
    for (const auto& format :
         { FormatChunk { 1, 8, 1 }, { 1, 24, 3, 48000 }, { 3, 32, 2, 32000 }, { 3, 64, 1 } })
        for (const auto& file : everyForm (format, bytesOf (noise (9, 1))))
            plan.seeds.push_back (file);

    int accepted = 0, refused = 0;
    const auto tryToRead = [&] (const std::string& file)
    {
        const auto fault = faultOf (
            [&]
            {
                auto reader = opened (file, 44100);
                EXPECT_LE (reader.frames() * reader.channels(), std::ssize (file));
                EXPECT_EQ (read (reader, reader.convertedFrames() + 1).first.back(), 0);
            });
        ++(fault == "none" ? accepted : refused);

        files->clear();
        EXPECT_EQ (pool->allocated(), 0);
    };

    fuzz (plan, tryToRead);
    EXPECT_GT (accepted, 100);
    EXPECT_GT (refused, 100);
}
