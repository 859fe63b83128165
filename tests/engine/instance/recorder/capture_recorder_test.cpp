// The recorder's files, under a clock that the test moves.
#include "engine/convolution/audio_files/wave_reader.h"
#include "engine/instance/recorder/capture_recorder.h"
#include "engine/runtime/files/folders.h"
#include "engine/runtime/files/text_files.h"
#include "engine/runtime/text/text_editing.h"
#include "tests/engine/instance/fake_processor.h"
#include "tests/support/allocation_watch.h"
#include "tests/support/temporary_folder.h"

#include <gtest/gtest.h>

namespace test
{
namespace
{
struct Recorder : testing::Test, FakeCore
{
    Recorder() : FakeCore (1) {}

    void open (int period, int length, int rate)
    {
        const auto valueAt = [this] (int position)
        {
            writerIsIn.signal();
            const CoreLock::Hold mayGoOn (holdWriter);
            return 0.25f * float (position);
        };
        recorder.emplace (
            core, ParameterSnapshot::Parameters { 2, valueAt },
            CaptureSettings { folder.path(), period, length, rate, [this] { return now.load(); } });
        captureFolder = recorder->captureFolder().text();
    }

    // The left channel counts its frames, in steps that a float holds exactly.
    void append (int frames, std::int16_t channels = 2)
    {
        Block<float> block ({ 0, -0.5f }, frames);
        for (auto& sample : block.channels[0])
            sample = float (framesSent++) / 0x100000;
        block.call.channels = channels;
        EXPECT_EQ (allocationsDuring ([&] { recorder->append (block.call); }), 0);
    }

    int filesAfterClosing()
    {
        recorder.reset();
        return int (listDirectory (captureFolder, "*.V2K").size());
    }

    std::array<std::vector<double>, 2> read (const char* name, int expectedRate)
    {
        const auto pool = CoreRef<CorePool>::make();
        const auto container = CoreRef<CoreFsys>::make (pool);
        EXPECT_TRUE (container->loadFile (captureFolder + name));

        WaveReader reader (container, pool);
        reader.open (".WAV");
        EXPECT_EQ (reader.rate(), expectedRate);
        std::array<std::vector<double>, 2> samples;
        samples.fill (std::vector<double> (reader.frames()));
        reader.readBlock (reader.frames(), samples[0].data(), samples[1].data());
        return samples;
    }

    std::string snapshot()
    {
        return replaceChar (readWholeFile (captureFolder + "PARAM.XML"), ' ', 0).text();
    }

    TemporaryFolder folder;
    std::atomic<std::int64_t> now { 5000 };
    CoreLock holdWriter;
    SharedEvent writerIsIn;
    std::optional<CaptureRecorder> recorder;
    std::string captureFolder;
    int framesSent = 0;
};

TEST_F (Recorder, writesTheStartOfAPeriodAfterTheFirstBlockPastItsEnd)
{
    open (10, 2, 48000);
    for (int block = 0; block < 100; ++block)
    {
        now += 100;
        append (4800);
    }
    EXPECT_FALSE (writerIsIn.wait (20));

    ++now;
    append (4800);
    ASSERT_EQ (filesAfterClosing(), 1);

    const auto [left, right] = read ("1.V2K", 48000);
    ASSERT_EQ (left.size(), 96000u);
    for (int i = 0; i < 96000; ++i)
        ASSERT_EQ (std::pair (left[i] * 0x100000, right[i]), std::pair (double (i), -0.5));
    EXPECT_NE (snapshot().find ("<MIX1>0</MIX1>\r\n<MIX2>0.25</MIX2>\r\n<ITEM>"), std::string::npos);
}

TEST_F (Recorder, aCaptureWaitsForTheNextPeriodWhileTheWriterIsBusy)
{
    open (1, 1, 100);
    holdWriter.acquire();
    now += 1001;
    append (100);
    writerIsIn.wait();

    now += 1000;
    append (100, 1);
    holdWriter.release();

    // The writer may need a moment to come free, and each try is a period of its own.
    writerIsIn.reset();
    for (int tries = 0; tries < 1000 && ! fileExists (captureFolder, "2.V2K"); ++tries)
    {
        now += 1000;
        append (0);
        platform::sleepMilliseconds (10);
    }
    ASSERT_EQ (filesAfterClosing(), 2);

    const auto [left, right] = read ("2.V2K", 100);
    EXPECT_EQ (left.front() * 0x100000, 100);
    EXPECT_EQ (right, left) << "one channel is recorded twice";
}

TEST_F (Recorder, writesNothingThatIsNotWhole)
{
    for (const auto& [period, length, frames] : { std::tuple (0, 1, 100), { 1, -1, 100 }, { 1, 1, 99 } })
    {
        open (period, length, 100);
        now += 5000;
        append (frames);
        EXPECT_EQ (filesAfterClosing(), 0);
    }

    open (1, 1, 100);
    append (100);
    recorder->setRate (200);
    now += 5000;
    append (199);
    EXPECT_EQ (filesAfterClosing(), 0) << "a new rate drops what there was";
}

TEST_F (Recorder, marksAFreshProjectWithItsOwnId)
{
    open (0, 0, 100);
    recorder->writeSnapshot();
    recorder->writeSnapshot();

    const std::string id (core.getbs (TextId::meta, element (0)));
    EXPECT_TRUE (captureFolder.ends_with ("/" + id + "/"));
    EXPECT_EQ (id.substr (6, 11), "0000005000_");
    EXPECT_EQ (core.getbs (TextId::meta, element (1)), "1");
}

TEST_F (Recorder, continuesAnotherRecordingUnderTheNextVersionButInItsOwnFolder)
{
    core.setbs (TextId::meta, "../other", element (0));
    core.setbs (TextId::meta, "3", element (1));
    open (0, 0, 100);

    for (int round = 0; round < 2; ++round)
    {
        recorder->writeSnapshot();
        EXPECT_EQ (core.getbs (TextId::meta, element (1)), "4");
        EXPECT_NE (snapshot().find ("<ITEM>../other</ITEM>\r\n<SYNCVERSION>4<"), std::string::npos);
    }
}
} // namespace
} // namespace test
