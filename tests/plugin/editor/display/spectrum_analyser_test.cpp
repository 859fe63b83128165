// From the host's blocks to levels and curves.
#include "plugin/editor/display/spectrum_analyser.h"

#include "plugin/editor/display/display_geometry.h"
#include "tests/plugin/editor/display/display_fixture.h"
#include "tests/support/allocation_watch.h"

#include <numbers>

namespace orvanthelium
{
namespace
{
// At this rate the window holds 4096 samples, and bins are 5 Hz apart.
constexpr double kEvenRate = 40960.0;

std::vector<float> sine (double hertz, float amplitude, double sampleRate, double seconds)
{
    std::vector<float> samples (std::size_t (seconds * sampleRate));
    for (std::size_t i = 0; i < samples.size(); ++i)
        samples[i] = amplitude * float (std::sin (2.0 * std::numbers::pi * hertz * double (i) / sampleRate));
    return samples;
}

TEST (SpectrumFft, readsAFullScaleSineAsZeroDecibelsHoweverItIsCutIntoBlocks)
{
    const auto signal = sine (1000, 1.0f, kEvenRate, 0.3);
    for (const std::size_t blockSize : { 1000, 60, 4096, 5000 })
    {
        SpectrumFft fft (kEvenRate);
        for (auto rest = std::span (signal); ! rest.empty();)
        {
            const auto length = std::min (blockSize, rest.size());
            fft.produce (rest.first (length));
            rest = rest.subspan (length);
        }

        const auto levelDb = [&] (int bin) { return fft.highestLevelDb (bin, bin + 1, -60.0f); };
        EXPECT_NEAR (levelDb (200), 0.0f, 0.005f) << blockSize;
        EXPECT_NEAR (levelDb (198), -7.41f, 0.005f) << blockSize;
        EXPECT_NEAR (levelDb (202), -7.41f, 0.005f) << blockSize;
        EXPECT_EQ (levelDb (1000), -60.0f) << blockSize;
        EXPECT_NEAR (fft.highestLevelDb (150, 201, -60.0f), 0.0f, 0.005f) << blockSize;
    }
}

TEST (SpectrumFft, readsTheFloorWhileASampleIsNotFinite)
{
    for (const auto bad : { std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity() })
    {
        auto block = sine (1000, 1.0f, kEvenRate, 0.1);
        block[2000] = bad;

        SpectrumFft fft (kEvenRate);
        EXPECT_TRUE (fft.produce (block));
        EXPECT_EQ (fft.highestLevelDb (0, fft.numBins(), -60.0f), -60.0f) << bad;
    }
}

// A display of the window's size, fed through the processor. Its curves are 78.5 px wide each.
struct Spectrum : BandDisplay
{
    void startToWatch (double sampleRate, int blockSize = 512)
    {
        prepare ({ .sampleRate = sampleRate, .blockSize = blockSize, .offline = true });
        processor.isWatched = true;
        setBandCount (1);
        set ("Power_On", 0);
        set ("True_Phase", 1);
    }

    // A tick comes every 50 ms. `side` turns the right channel over.
    void watch (std::vector<float> samples, bool side = false)
    {
        const auto perTick = std::size_t (processor.getSampleRate() / 20);
        for (auto rest = std::span (samples); ! rest.empty();)
        {
            const auto part = rest.first (std::min (perTick, rest.size()));
            play (part, side);
            tick();
            rest = rest.subspan (part.size());
        }
    }

    void play (std::span<const float> samples, bool side = false)
    {
        juce::AudioBuffer<float> audio (2, int (samples.size()));
        audio.copyFrom (0, 0, samples.data(), int (samples.size()));
        audio.copyFrom (1, 0, samples.data(), int (samples.size()), side ? -1.0f : 1.0f);
        render (audio);
    }

    std::vector<float> tone (double hertz, double seconds) const
    {
        return sine (hertz, 0.25f, processor.getSampleRate(), seconds);
    }

    std::vector<float> silence (double seconds) const { return tone (0, seconds); }

    struct Peak
    {
        float levelDb, y;
    };

    // Where the curve, rounded as it is drawn, reaches furthest from the centre line, above the given height.
    static Peak peakOf (const juce::Path& curve, float lowestY = 541.0f)
    {
        const auto drawn = curve.createPathWithRoundedCorners (1000.0f);
        juce::Point<float> furthest;
        for (juce::PathFlatteningIterator line (drawn, {}, 0.05f); line.next();)
            if (line.x2 > furthest.x && line.y2 < lowestY)
                furthest = { line.x2, line.y2 };
        return { kFloorDb * (1.0f - (furthest.x - 108.5f) / 78.5f), furthest.y };
    }

    Peak midPeak() const { return peakOf (display->midAnalyser.rightPath); }

    static constexpr float kFloorDb = -60.0f - 360.0f / 519.0f;
};

TEST_F (Spectrum, showsEveryToneAtItsLevelAndFrequency)
{
    for (const double rate : { 44100, 48000, 96000, 192000 })
    {
        startToWatch (rate);
        for (double hertz = 20.0; hertz < 20000.0; hertz *= 1.31)
        {
            SCOPED_TRACE (juce::String (hertz) + " Hz at " + juce::String (rate));
            for (const auto side : { false, true })
            {
                watch (tone (hertz, 0.4), side);
                const auto peak =
                    peakOf (side ? display->sideAnalyser.rightPath : display->midAnalyser.rightPath);
                EXPECT_NEAR (peak.levelDb, -12.3f, 0.4f);
                EXPECT_NEAR (peak.y, frequencyToY (float (hertz), 19.0f, 513.0f), 2.5f);
            }
        }
    }
}

TEST_F (Spectrum, looksTheSameHoweverTheHostCutsTheSound)
{
    juce::Path expected;
    for (const int blockSize : { 512, 16, 64, 441, 2048 })
    {
        startToWatch (48000, blockSize);
        watch (silence (0.5));
        watch (tone (110, 0.5));
        if (expected.isEmpty())
            expected = display->midAnalyser.rightPath;
        EXPECT_TRUE (display->midAnalyser.rightPath == expected) << blockSize;
        EXPECT_LT (peakOf (display->midAnalyser.rightPath, 300.0f).levelDb, -55.0f) << blockSize;
    }
}

TEST_F (Spectrum, fallsInThreeTenthsOfASecondAtEveryRate)
{
    for (const double rate : { 44100, 96000, 192000 })
    {
        startToWatch (rate);
        watch (tone (1000, 0.5));
        watch (silence (0.2)); // of which the window takes the first half to forget the tone
        EXPECT_NEAR (midPeak().levelDb, -35.0f, 5.0f) << rate;
        watch (silence (0.25));
        EXPECT_NEAR (midPeak().levelDb, kFloorDb, 1.0f) << rate;
    }
}

TEST_F (Spectrum, showsNoClickWhereAStalledWindowHasMissedSound)
{
    startToWatch (48000);
    const auto signal = tone (110, 1.15);
    play (std::span (signal).first (48000)); // more than the feed holds
    watch ({ signal.begin() + 48000, signal.end() });
    EXPECT_NEAR (midPeak().levelDb, -12.3f, 0.4f);
    EXPECT_LT (peakOf (display->midAnalyser.rightPath, 300.0f).levelDb, -55.0f);
}

TEST_F (Spectrum, comesBackWithoutTheSoundThatPlayedWhileItWasHidden)
{
    startToWatch (48000);
    watch (tone (1000, 0.2));
    set ("MS_View", 0);
    watch (tone (1000, 0.5));
    set ("MS_View", 1);
    watch (silence (0.15));
    EXPECT_NEAR (midPeak().levelDb, kFloorDb, 0.1f);
}

// Feeds an analyser directly. The curves are 60 px wide each and the floor is -60 dB: one pixel is one
// decibel.
struct Rig
{
    static constexpr float kCentre = 90.0f, kTop = 16.0f, kHeight = 525.0f;

    void push (std::vector<float> samples)
    {
        auto* channel = samples.data();
        feed.pushBuffer ({ &channel, 1, int (samples.size()) });
    }

    void process()
    {
        analyser.setFloor (-60.0f);
        analyser.process ({ 30.0f, kTop, 120.0f, kHeight }, sampleRate);
    }

    void show (const std::vector<float>& samples)
    {
        feed.prepare (int (samples.size()) - 1); // a feed holds each block back until the next one begins
        push (samples);
        process();
    }

    float peakDb() const { return analyser.rightPath.getBounds().getRight() - kCentre - 60.0f; }

    double sampleRate = kEvenRate;
    BlockFifo feed { 0 };
    SpectrumAnalyser analyser { feed };
};

TEST (SpectrumAnalyser, tracesMirroredCurvesThatReachBeyondTheScale)
{
    for (const auto rate : { 44100.0, 192000.0 })
    {
        Rig rig { .sampleRate = rate };
        rig.show (sine (200, 0.1f, rate, 0.1));

        const auto right = rig.analyser.rightPath;
        auto mirrored = rig.analyser.leftPath;
        mirrored.applyTransform (juce::AffineTransform::scale (-1.0f, 1.0f, Rig::kCentre, 0.0f));
        EXPECT_EQ (mirrored.toString(), right.toString());

        EXPECT_EQ (right.getBounds().getX(), Rig::kCentre);
        EXPECT_LT (right.getBounds().getY(), Rig::kTop);
        EXPECT_GT (right.getBounds().getBottom(), Rig::kTop + Rig::kHeight);
    }
}

TEST (SpectrumAnalyser, ignoresLevelsFromTwelveDecibelsUp)
{
    Rig rig;
    for (const auto decibels : { 11.9f, 12.1f })
        rig.show (sine (1000, juce::Decibels::decibelsToGain (decibels), kEvenRate, 0.2));
    EXPECT_NEAR (rig.peakDb(), 11.9f, 0.01f);
}

TEST (SpectrumAnalyser, buildsNoCurveWithoutASampleRateOrNewSound)
{
    Rig rig { .sampleRate = 0.0 };
    rig.show (sine (1000, 1.0f, kEvenRate, 0.2));
    EXPECT_TRUE (rig.analyser.rightPath.isEmpty());

    rig.sampleRate = kEvenRate;
    rig.show (sine (1000, 1.0f, kEvenRate, 0.2));
    const auto shown = rig.analyser.rightPath;
    EXPECT_FALSE (shown.isEmpty());
    rig.process();
    EXPECT_TRUE (rig.analyser.rightPath == shown);
}

TEST (SpectrumAnalyser, allocatesNothingOnceWarm)
{
    Rig rig;
    rig.feed.prepare (400);
    rig.push (sine (1000, 1.0f, kEvenRate, 0.15));
    rig.process();
    ASSERT_FALSE (rig.analyser.rightPath.isEmpty());

    for (const auto hertz : { 30.0, 7000.0, 400.0 })
    {
        rig.push (sine (hertz, 0.5f, kEvenRate, 0.05));
        EXPECT_EQ (test::allocationsDuring ([&] { rig.process(); }), 0);
        EXPECT_EQ (rig.feed.getNumReadyBlocks(), 0);
    }
}
} // namespace
} // namespace orvanthelium
