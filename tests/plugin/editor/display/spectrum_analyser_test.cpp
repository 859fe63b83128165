// From blocks of samples to levels and curves.
#include "plugin/editor/display/spectrum_analyser.h"

#include "tests/support/allocation_watch.h"

#include <gtest/gtest.h>

#include <numbers>

namespace orvanthelium
{
namespace
{
std::vector<float> sineAtBin (double bin, float amplitude, int length = SpectrumFft::kSize)
{
    std::vector<float> samples (length);
    for (int i = 0; i < length; ++i)
        samples[i] = amplitude * float (std::sin (2.0 * std::numbers::pi * bin * i / SpectrumFft::kSize));
    return samples;
}

TEST (SpectrumFft, readsAFullScaleSineAsZeroDecibelsHoweverItIsCutIntoBlocks)
{
    const auto sine = sineAtBin (102, 1.0f, 12000);
    for (const std::size_t blockSize : { 1000, 60, 4000 })
    {
        SpectrumFft fft;
        for (std::size_t start = 0; start < sine.size(); start += blockSize)
            fft.produce (std::span (sine).subspan (start, blockSize));

        EXPECT_NEAR (fft.levelDb (102, -100.0f), 0.0f, 0.005f) << blockSize;
        EXPECT_NEAR (fft.levelDb (101, -100.0f), -7.41f, 0.005f) << blockSize;
        EXPECT_NEAR (fft.levelDb (103, -100.0f), -7.41f, 0.005f) << blockSize;
        EXPECT_EQ (fft.levelDb (500, -60.0f), -60.0f) << blockSize;
    }
}

TEST (SpectrumFft, takesOnlyTheStartOfAnOverlongBlock)
{
    auto block = sineAtBin (102, 1.0f);
    block.resize (3 * SpectrumFft::kSize);

    SpectrumFft fft;
    fft.produce (block);
    EXPECT_NEAR (fft.levelDb (102, -100.0f), 0.0f, 0.005f);
}

TEST (SpectrumFft, readsTheFloorWhileASampleIsNotFinite)
{
    for (const auto bad : { std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity() })
    {
        auto block = sineAtBin (102, 1.0f);
        block[2000] = bad;

        SpectrumFft fft;
        fft.produce (block);
        for (const auto bin : { 0, 102, 2047 })
            EXPECT_EQ (fft.levelDb (bin, -60.0f), -60.0f) << bad << " at " << bin;
    }
}

std::vector<juce::Point<float>> pointsOf (const juce::Path& path)
{
    std::vector<juce::Point<float>> points;
    for (juce::Path::Iterator point (path); point.next();)
        points.emplace_back (point.x1, point.y1);
    return points;
}

// The curves are 60 px wide each and the floor is -60 dB: one pixel is one decibel.
struct Rig
{
    static constexpr float kCentre = 90.0f, kHeight = 525.0f;

    explicit Rig (double rate = 48000.0, int blockSize = SpectrumFft::kSize) : sampleRate (rate)
    {
        analyser->setFloor (-60.0f);
        analyser->setBlockSizeFactor (512);
        feed.prepare (blockSize);
    }

    // A feed holds each block back until the next one begins.
    void push (std::vector<float> samples)
    {
        auto* channel = samples.data();
        feed.pushBuffer ({ &channel, 1, int (samples.size()) });
    }

    void process() { analyser->process ({ 30.0f, 16.0f, 120.0f, kHeight }, sampleRate); }

    void show (const std::vector<float>& block)
    {
        feed.prepare (SpectrumFft::kSize);
        push (block);
        push ({ 0.0f });
        process();
    }

    // 0 Hz is the one bin that every curve shows exactly once.
    float constantLevelDb() const { return pointsOf (analyser->rightPath)[1].x - kCentre - 60.0f; }

    double sampleRate;
    BlockFifo feed { 0 };
    std::unique_ptr<SpectrumAnalyser> analyser = std::make_unique<SpectrumAnalyser> (feed);
};

std::vector<float> constantAt (float decibels)
{
    return std::vector (SpectrumFft::kSize, 0.5f * juce::Decibels::decibelsToGain (decibels));
}

TEST (SpectrumAnalyser, tracesASineAsMirroredCurvesThatPeakAtItsLevelAndHeight)
{
    Rig rig (40960.0); // bins of 10 Hz
    rig.show (sineAtBin (20, 0.1f));

    const auto right = pointsOf (rig.analyser->rightPath), left = pointsOf (rig.analyser->leftPath);
    const auto peak = *std::ranges::max_element (right, {}, &juce::Point<float>::x);
    EXPECT_NEAR (peak.x, Rig::kCentre + 40.0f, 0.01f);
    EXPECT_NEAR (peak.y, Rig::kHeight * 2.0f / 3.0f - 2.0f, 2.0f); // 200 to 210 Hz

    EXPECT_EQ (right.front(), juce::Point (Rig::kCentre, 16.0f + Rig::kHeight));
    EXPECT_EQ (right.back(), juce::Point (Rig::kCentre, 0.0f));
    ASSERT_EQ (left.size(), right.size());
    for (std::size_t i = 0; i < left.size(); ++i)
        EXPECT_LT (left[i].getDistanceFrom (right[i].withX (2.0f * Rig::kCentre - right[i].x)), 1e-3f) << i;
}

TEST (SpectrumAnalyser, thinsTheBinsOutAndFollowsAChangeOfRate)
{
    Rig rig (44100.0);
    rig.show (constantAt (0.0f));
    EXPECT_NEAR (double (pointsOf (rig.analyser->rightPath).size()), 135.0, 10.0);
    EXPECT_EQ (pointsOf (rig.analyser->rightPath)[2].y, 572.0f); // 10.8 Hz

    rig.sampleRate = 96000.0;
    rig.show (constantAt (0.0f));
    EXPECT_EQ (pointsOf (rig.analyser->rightPath)[2].y, 512.0f); // 23.4 Hz
}

TEST (SpectrumAnalyser, risesAtOnceAndFallsInStepsThatSuitRateAndBlockSize)
{
    struct Case
    {
        double rate;
        int blockSize, steps;
    };
    for (const auto& c : { Case { 44100, 512, 28 },
                           { 48000, 256, 57 },
                           { 48000, 1024, 14 },
                           { 88200, 512, 72 },
                           { 176400, 2048, 36 },
                           { 192000, 2048, 43 },
                           { 32000, 256, 57 },
                           { 96000, 128, 28 } })
    {
        Rig rig;
        rig.analyser->setSampleRateFactor (c.rate);
        rig.analyser->setBlockSizeFactor (c.blockSize);
        rig.show (constantAt (0.0f));
        EXPECT_NEAR (rig.constantLevelDb(), 0.0f, 1e-3f);

        for (int step = 1; step <= c.steps + 1; ++step)
        {
            rig.show (constantAt (-100.0f));
            ASSERT_NEAR (rig.constantLevelDb(), -60.0f * float (std::min (step, c.steps)) / float (c.steps),
                         1e-3f)
                << c.rate << " Hz, " << c.blockSize << " samples, step " << step;
        }
    }
}

TEST (SpectrumAnalyser, letsABinFallOneStepForEachOfItsPoints)
{
    Rig rig (44100.0); // the second and third point after the start both show bin 1
    rig.show (sineAtBin (1, 1.0f));
    const auto before = pointsOf (rig.analyser->rightPath)[3].x - Rig::kCentre;

    for (int block = 0; block < 7; ++block)
        rig.show (constantAt (-100.0f));
    EXPECT_NEAR (pointsOf (rig.analyser->rightPath)[3].x - Rig::kCentre, before * 14.0f / 28.0f, 1e-3f);
}

TEST (SpectrumAnalyser, countsEveryBlockThatWaitsAndShowsTheNewest)
{
    Rig rig;
    rig.push (constantAt (0.0f));
    for (int block = 0; block < 8; ++block)
        rig.push (constantAt (-100.0f));
    rig.process();
    EXPECT_NEAR (rig.constantLevelDb(), -60.0f * 7.0f / 28.0f, 1e-3f);

    const auto shown = rig.analyser->rightPath;
    rig.process();
    EXPECT_TRUE (rig.analyser->rightPath == shown);
}

TEST (SpectrumAnalyser, ignoresLevelsFromTwelveDecibelsUp)
{
    Rig rig;
    rig.show (constantAt (11.9f));
    rig.show (constantAt (12.1f));
    EXPECT_NEAR (rig.constantLevelDb(), 11.9f, 1e-3f);
}

TEST (SpectrumAnalyser, buildsNoCurveWithoutASampleRate)
{
    Rig rig (0.0);
    rig.show (constantAt (0.0f));
    EXPECT_TRUE (rig.analyser->rightPath.isEmpty());
    EXPECT_TRUE (rig.analyser->leftPath.isEmpty());
}

TEST (SpectrumAnalyser, allocatesNothingOnceWarm)
{
    Rig rig (48000.0, 64);
    rig.push (sineAtBin (102, 1.0f, 65));
    rig.process();
    ASSERT_FALSE (rig.analyser->rightPath.isEmpty());

    for (const auto bin : { 3, 700, 40 })
    {
        rig.push (sineAtBin (bin, 0.5f, 2400));
        EXPECT_EQ (test::allocationsDuring ([&] { rig.process(); }), 0);
        EXPECT_EQ (rig.feed.getNumReadyBlocks(), 0);
    }
}
} // namespace
} // namespace orvanthelium
