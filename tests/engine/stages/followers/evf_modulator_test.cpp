// The envelope followers: their types, their way in and their way out.
#include "engine/stages/followers/evf_modulator.h"
#include "tests/bridges/signals.h"
#include "tests/engine/stages/fuzzed_settings.h"
#include "tests/support/allocation_watch.h"

#include <ebur128.h>
#include <gtest/gtest.h>

#include <map>
#include <numbers>

namespace
{
using namespace vorlan;
using namespace test;

constexpr int kRate = 48000, kTypeCount = 59;

EvfSettings typed (int type, int attack = 100, int release = 100)
{
    return { .detectorType = type,
             .minAttack = attack,
             .maxAttack = attack,
             .minRelease = release,
             .maxRelease = release };
}

// Loud and quiet in turns, and the same on every platform.
Samples bursts (int count)
{
    Samples samples;
    for (std::int64_t i = 0; i < count; ++i)
        samples.push_back (double ((i * i * 7 + i * 13) % 201 - 100) / 100 * (i / 150 % 2 != 0 ? 0.1 : 0.6));
    return samples;
}

Samples sine (double frequency, double amplitude, int count, double phase = 0, int rate = kRate)
{
    Samples samples (count);
    for (int i = 0; auto& sample : samples)
        sample = amplitude * std::sin (2 * std::numbers::pi * frequency / rate * i++ + phase);
    return samples;
}

double after (EvfModulator& evf, const Samples& samples)
{
    for (const auto sample : samples)
        evf.pushSample (sample);
    evf.tick();
    return evf.output();
}

struct Followers : testing::Test
{
    double measured (const EvfSettings& settings, const Samples& samples, int rate = kRate)
    {
        meter.configure (settings, rate);
        return after (meter, samples);
    }

    double unipolar (Signal signal) const { return bipolarToUnipolar (signals->value (signal)); }

    CoreRef<CorePool> pool = CoreRef<CorePool>::make();
    SignalTableRef signals = SignalTableRef::make();
    EvfModulator meter { pool }, follower { pool, signals, 5 };
};

TEST_F (Followers, riseAsTheirTimesSay)
{
    struct Case
    {
        EvfSettings settings;
        int count;
        double input, expected;
    };
    for (const auto& c : { Case { typed (0), 100, 1, 0.6321205588 },
                           { typed (5), 100, 1, 8.0 / 9 },
                           { typed (1), 100, 0.5, 0.3975300488 },
                           { typed (4), 100, 0.5, 0.5615261191 },
                           { typed (30, 100, 50), 25, 0.5, 0.3535533906 },
                           { typed (9), 100, 1, 0 },
                           { typed (59), 100, 1, 0 },
                           { typed (-1), 100, 1, 0 } })
        EXPECT_NEAR (measured (c.settings, Samples (c.count, c.input)), c.expected, 1e-10)
            << c.settings.detectorType;
}

TEST_F (Followers, ofEveryEnvelopeTypeFollowBurstsAndCountTheirCharge)
{
    // From a plain model of each algorithm, sample by sample.
    struct Case
    {
        int type;
        double output;
        int attackRun, releaseRun, chargeCount;
    };
    const Case cases[] { { 0, 0.1908562598, 48, 69, 53 },   { 1, 0.2684231076, 39, 69, 44 },
                         { 2, 0.5892354117, 0, 197, 323 },  { 3, 0.2994410161, 48, 69, 53 },
                         { 4, 0.3791577173, 39, 69, 44 },   { 5, 0.1119551952, 42, 69, 47 },
                         { 6, 0.1581409165, 42, 69, 47 },   { 7, 0.4884455388, 64, 69, 69 },
                         { 8, 0.2189962113, 44, 69, 49 },   { 10, 0.1917231969, 0, 378, 119 },
                         { 11, 0.2996612529, 0, 378, 119 }, { 12, 0.4036874727, 0, 378, 119 },
                         { 13, 0.4815666670, 0, 378, 119 }, { 14, 0.5305116647, 0, 378, 119 },
                         { 15, 0.2140329074, 2, 91, 14 },   { 16, 0.3160400793, 2, 91, 14 },
                         { 17, 0.4086343363, 2, 91, 14 },   { 18, 0.4807013812, 2, 91, 14 },
                         { 19, 0.5306545988, 2, 91, 14 },   { 20, 0.1223954813, 1, 381, 6 },
                         { 21, 0.1986183396, 1, 381, 6 },   { 22, 0.2933057897, 1, 381, 6 },
                         { 23, 0.3785943022, 1, 381, 6 },   { 24, 0.4415256348, 1, 381, 6 },
                         { 25, 0.4607271765, 0, 477, 6 },   { 26, 0.5169420519, 0, 477, 6 },
                         { 27, 0.5209582861, 0, 477, 6 },   { 28, 0.5097323075, 0, 477, 6 },
                         { 29, 0.4933578111, 0, 477, 6 },   { 30, 0.1715907275, 60, 69, 65 },
                         { 31, 0.2113641405, 3, 1, 5 },     { 32, 0.0883381969, 1, 103, 29 },
                         { 33, 0.1783485766, 0, 154, 25 },  { 34, 0.2113641405, 3, 1, 5 },
                         { 35, 0.0883381969, 1, 103, 29 },  { 36, 0.4566418254, 0, 0, 0 },
                         { 37, 0.3241752958, 0, 0, 0 } };
    for (const auto& c : cases)
    {
        auto settings = typed (c.type, 40, 90);
        settings.order = 3;
        settings.smooth = 0.01;
        settings.overshoot = 0.1;
        settings.minChargeAttack = 2;
        settings.minChargeRelease = 5;
        EXPECT_NEAR (measured (settings, bursts (520)), c.output, 1e-10) << c.type;

        settings.enableEatErtKs = true;
        follower.configure (settings, kRate);
        after (follower, bursts (520));
        EXPECT_NEAR (unipolar (Signal::evf5), c.output, 1e-10) << c.type;

        const auto samplesOn = [&] (Signal signal)
        { return int (std::lround (unipolar (signal) * 1000 * kRate)); };
        EXPECT_EQ (std::tuple (samplesOn (Signal::eat5), samplesOn (Signal::ert5), samplesOn (Signal::ect5)),
                   std::tuple (c.attackRun, c.releaseRun, c.chargeCount))
            << c.type;
    }
}

TEST_F (Followers, ofTheMeterTypesHaveTheirBallisticsAndTheirScale)
{
    for (const auto& [type, expected] : std::vector<std::pair<int, double>> {
             { 38, 0.129150 }, { 41, 0.559538 }, { 42, 0.536959 }, { 43, 0.186341 }, { 47, 0.580677 } })
        EXPECT_NEAR (measured (typed (type), bursts (4800)), expected, 2e-5) << type;

    const auto tone = sine (997, 1, kRate);
    for (const int type : { 39, 40, 41, 42, 43, 44, 47 })
        EXPECT_NEAR (measured (typed (type), tone), 1, 0.015) << type;
}

TEST_F (Followers, measureLoudness)
{
    const auto tone = sine (997, 0.5, 12 * kRate);
    for (const auto& [type, expected] : { std::pair { 45, 0.353 },
                                          { 46, 0.353 },
                                          { 48, 0.499 },
                                          { 49, 0.499 },
                                          { 52, 0.353 },
                                          { 53, 0.499 },
                                          { 55, 0.708 },
                                          { 56, 0.111 },
                                          { 57, 0.157 } })
        EXPECT_NEAR (measured (typed (type), tone), expected, type == 52 ? 0.004 : 0.002) << type;
}

TEST_F (Followers, forgetALoudnessWindowStepByStep)
{
    constexpr int rate = 8000, step = rate / 100;
    const auto tone = sine (997, 0.5, 4 * rate, 0, rate);
    for (const auto& [type, steps] : { std::pair { 48, 300 }, { 49, 40 } })
    {
        const auto loud = measured (typed (type), tone, rate);
        EXPECT_EQ (after (meter, Samples (step / 2)), loud) << type;
        EXPECT_NEAR (after (meter, Samples (step * steps / 2)) / loud, std::sqrt (0.5), 0.005) << type;
        EXPECT_LT (after (meter, Samples (step * steps)), 1e-3) << type;
    }
}

TEST_F (Followers, showTheLoudnessThatTheLibraryFindsInWholeBlocks)
{
    // Noise that wanders through 80 dB, in part below the gates.
    constexpr int rate = 8000, seconds = 60;
    auto samples = noise (seconds * rate, 1);
    for (int i = 0; auto& sample : samples)
        sample = float (sample * dbToGain (40 * std::sin (i++ * 4e-5) - 40));

    auto* library = ebur128_init (1, rate, EBUR128_MODE_I | EBUR128_MODE_LRA | EBUR128_MODE_HISTOGRAM);
    ebur128_set_channel (library, 0, EBUR128_CENTER);
    std::map<int, EvfModulator> meters;
    for (const int type : { 53, 55, 57 })
        meters.try_emplace (type, pool).first->second.configure (typed (type), rate);

    for (auto rest = std::span (samples); ! rest.empty(); rest = rest.subspan (rate / 2))
    {
        const Samples next (rest.begin(), rest.begin() + rate / 2);
        ebur128_add_frames_double (library, next.data(), next.size());
        double integrated = 0, range = 0, threshold = 0;
        ebur128_loudness_global (library, &integrated);
        ebur128_loudness_range (library, &range);
        ebur128_relative_threshold (library, &threshold);

        for (const auto& [type, decibels] :
             { std::pair { 53, integrated + 3 }, { 55, -range - 3 }, { 57, threshold + 3 } })
            EXPECT_NEAR (after (meters.at (type), next), dbToGain (decibels), 1e-12)
                << type << ", " << rest.size() / rate << " s before the end";
    }
    ebur128_destroy (&library);
}

TEST_F (Followers, gateTheirLoudnessAndMeasureItsRange)
{
    // Equal parts at -9 dB, 6 dB less, and 40 dB less, which falls below both gates.
    constexpr int rate = 8000;
    Samples programme;
    for (const auto amplitude : { 0.5, 0.25, 0.005 })
        std::ranges::copy (sine (997, amplitude, 30 * rate, 0, rate), std::back_inserter (programme));

    const auto loud = measured (typed (45), { programme.begin(), programme.begin() + 4 * rate }, rate);
    EXPECT_NEAR (measured (typed (52), programme, rate) / loud, std::sqrt (1.25 / 2), 0.01);
    EXPECT_NEAR (measured (typed (54), programme, rate), 0.5, 0.01);

    // Too early to tell.
    programme.resize (4 * rate);
    EXPECT_LT (measured (typed (52), programme, rate), 1e-9);
    EXPECT_EQ (measured (typed (54), programme, rate), 1);
}

TEST_F (Followers, findThePeaksBetweenSamples)
{
    const auto tone = sine (kRate / 4, 1, 400, std::numbers::pi / 4);
    EXPECT_NEAR (measured (typed (51), tone), 0.707, 0.001);
    EXPECT_GT (measured (typed (50), tone), 0.99);

    // The first reading holds the onset; one without new samples repeats the last.
    measured (typed (40), tone);
    EXPECT_NEAR (after (meter, tone), 1, 0.002);
    EXPECT_NEAR (after (meter, {}), 1, 0.002);
    after (meter, Samples (48));
    EXPECT_EQ (after (meter, Samples (1)), 0);
}

TEST_F (Followers, holdAPeakForHalfASecond)
{
    EXPECT_EQ (measured (typed (44), Samples (16, 0.5)), 0.5);
    EXPECT_EQ (after (meter, Samples (kRate / 2)), 0.5);
    EXPECT_NEAR (gainToDb (after (meter, Samples (kRate)) / 0.5), -15, 0.01);
}

TEST_F (Followers, clampAndKeepWhatDoesNotFillAGroupOfFour)
{
    EXPECT_EQ (measured (typed (51), { 0.25, 0, 0, 0, 3, 0 }), 0.25);
    EXPECT_EQ (after (meter, { 0, 0 }), 1);
}

TEST_F (Followers, correlateTheTwoOutputs)
{
    for (const auto& [rightGain, expected] : { std::pair { 0.5, 1.0 }, { -1, 0 }, { 0, 0.5 } })
    {
        follower.configure (typed (58), kRate);
        for (const auto sample : sine (200, 1, 4800))
            follower.feed (1, -1, sample, sample * rightGain);
        EXPECT_NEAR (after (follower, {}), expected, 0.002) << rightGain;
    }
}

TEST_F (Followers, surviveRatesThatTheirDetectorsWereNotMadeFor)
{
    for (int type = 0; type < kTypeCount; ++type)
        for (const int rate : { 0, 10, 3000 })
            EXPECT_TRUE (std::isfinite (measured (typed (type), bursts (300), rate)))
                << type << " at " << rate;
    for (const int rate : { 16, 3'000'000 })
        EXPECT_EQ (measured (typed (51), bursts (300), rate), 0) << rate;
}

TEST_F (Followers, mixTheirInputByItsBalances)
{
    struct Case
    {
        EvfSettings settings;
        double level;
    };
    const Case cases[] { { {}, 1.5 },
                         { { .outputBalance = 1 }, 6 },
                         { { .outputBalance = -1 }, 15 },
                         { { .outputBalance = 0.5, .stereoBalance = 0 }, 2.5 },
                         { { .stereoBalance = 1, .inputAdjust = 20 }, 20 },
                         { { .source = "MIX1" }, 0.75 } };
    signals->publish (Signal::mix1, 0.5);
    for (const auto& c : cases)
    {
        auto settings = c.settings;
        settings.detectorType = 0;
        settings.busSource = "BUS2";
        follower.configure (settings, kRate);
        for (int frame = 0; frame < 3; ++frame)
            follower.feed (-1, -2, -4, -8);
        follower.tick();
        EXPECT_NEAR (unipolar (Signal::bus2), c.level, 1e-12) << &c - cases;
    }
}

TEST_F (Followers, areHeldToOneBeforeTheirAdjustButMetersAreNot)
{
    auto settings = typed (20, 1, 1);
    settings.adjust = 20;
    follower.configure (settings, kRate);
    EXPECT_NEAR (after (follower, Samples (50, 3.0)), 0.1, 1e-12);
    EXPECT_NEAR (measured (settings, Samples (50, 3.0)), 0.3, 1e-12);
}

TEST_F (Followers, withDirectRoutingAreOnlyReadByAFullTick)
{
    auto settings = typed (1, 1, 1);
    settings.routingDirect = true;
    EXPECT_NEAR (measured (settings, Samples (50, 0.5)), 0.25, 1e-12);
    meter.tick (true);
    EXPECT_NEAR (meter.output(), 0.5, 1e-12);
}

TEST_F (Followers, takeTimesAndCoefficientsFromSignals)
{
    auto settings = typed (0);
    settings.maxAttack = 300;
    settings.attackSource = "MIX1";
    settings.releaseCoefSource = "MIX2";
    signals->publish (Signal::mix1, -1);
    signals->publish (Signal::mix2, -0.5);
    follower.configure (settings, kRate);

    signals->publish (Signal::mix1, 0);
    follower.tick();
    const auto risen = after (follower, Samples (200, 1.0));
    EXPECT_NEAR (risen, 1 - std::exp (-1), 1e-12);
    EXPECT_NEAR (after (follower, Samples (2)), risen * 0.75 * 0.75, 1e-12);

    settings.attackCoefSource = "MIX2";
    follower.configure (settings, kRate);
    EXPECT_NEAR (after (follower, Samples (2, 1.0)), 1 - 0.75 * 0.75, 1e-12);
}

TEST_F (Followers, estimateTheirTimesAndCanBeReplacedBySignals)
{
    auto settings = typed (0, 100, 400);
    settings.enableEatErt = true;
    follower.configure (settings, kRate);
    const auto risen = after (follower, Samples (250, 0.5));
    EXPECT_NEAR (unipolar (Signal::eat5) * 100 * kRate, 250, 1e-6);
    EXPECT_NEAR (unipolar (Signal::ert5) * 100 * kRate, -400 * std::log (risen / 0.5), 1e-6);

    // Scaled by the input at the tick before.
    settings.attackOutputSource = "ON";
    settings.releaseOutputSource = "MIX1";
    follower.configure (settings, kRate);
    EXPECT_EQ (after (follower, Samples (250, 0.5)), 0);
    EXPECT_EQ (after (follower, { 0.5 }), 0.5);
    EXPECT_EQ (after (follower, { 0.1 }), 0.25);
}

TEST_F (Followers, filterTheirInput)
{
    struct Case
    {
        int type, order;
        double frequency;
        bool bypassed;
        double gainDb;
    };
    for (const auto& c : { Case { 0, 1, 100, false, 0 },
                           { 0, 2, 100, false, -23.52 },
                           { 0, 2, 8000, false, -0.20 },
                           { 0, 99, 1000, false, -20.48 },
                           { 1, 0, 100, false, -19.19 },
                           { 1, 0, 6400, false, -1.59 },
                           { 0, 8, 100, true, 0 } })
    {
        auto settings = typed (30, 1, 4800);
        settings.filterSource = "MIX1";
        settings.filterFrequency = 2000;
        settings.filterType = c.type;
        settings.filterOrder = c.order;
        follower.configure (settings, kRate);

        for (const auto sample : sine (c.frequency, 0.5, 9600))
            follower.feed (sample, sample, 0, 0, c.bypassed);
        EXPECT_NEAR (gainToDb (after (follower, {}) / std::sqrt (0.125)), c.gainDb, 0.01)
            << c.type << " " << c.order << " " << c.frequency;
    }
}

TEST_F (Followers, filterNothingOfAnEarlierProgram)
{
    for (const int filterType : { 0, EvfSettings::kTiltFilter })
    {
        auto settings = typed (0, 1, 1);
        settings.filterSource = "ON";
        settings.filterFrequency = 20;
        settings.filterOrder = 8;
        settings.filterType = filterType;
        for (int program = 0; program < 2; ++program)
        {
            follower.configure (settings, kRate);
            EXPECT_EQ (after (follower, Samples (16)), 0) << filterType;
            after (follower, Samples (500, 1.0));
        }
    }
}

TEST_F (Followers, runSixStagesAtMost)
{
    const auto withOrder = [&] (int order)
    {
        auto settings = typed (31);
        settings.order = order;
        return measured (settings, bursts (300));
    };
    EXPECT_EQ (withOrder (0), 0);
    const auto withSix = withOrder (6);
    EXPECT_NE (withOrder (5), withSix);
    EXPECT_EQ (withOrder (1000), withSix);
    EXPECT_EQ (meter.settings().order, 1000);
}

TEST_F (Followers, growTheirAverageUpToTheLongestRelease)
{
    auto settings = typed (30, 1, 50);
    settings.maxRelease = 100;
    settings.releaseSource = "MIX1";
    for (const auto& [source, length] : { std::pair { 1e6, 100.0 }, { -1, 50 }, { 0.2, 80 } })
    {
        signals->publish (Signal::mix1, -1);
        follower.configure (settings, kRate);
        signals->publish (Signal::mix1, source);
        follower.tick();
        signals->publish (Signal::mix1, -1);
        follower.tick();
        EXPECT_NEAR (after (follower, Samples (25, 1.0)), std::sqrt (25 / length), 1e-12) << source;
    }
}

TEST_F (Followers, comeBackFromWildSignalsAndSamples)
{
    auto times = typed (0, 10, 10), coefficients = times, filtered = times;
    times.maxAttack = times.maxRelease = 20;
    times.attackSource = times.releaseSource = "MIX1";
    coefficients.attackCoefSource = coefficients.releaseCoefSource = "MIX1";
    filtered.filterSource = "MIX2";
    filtered.filterFrequency = 1000;
    filtered.filterOrder = 2;

    for (const auto& settings : { times, coefficients, filtered })
        for (const auto wild : { -3.1, 30.0, 1e300 })
        {
            follower.configure (settings, kRate);
            signals->publish (Signal::mix1, wild);
            signals->publish (Signal::mix2, wild);
            follower.tick();
            after (follower, bursts (60));

            signals->publish (Signal::mix1, -1);
            signals->publish (Signal::mix2, 1);
            follower.tick();
            EXPECT_LT (after (follower, Samples (600)), 1e-9) << wild;
        }

    for (int type = 0; type < kTypeCount; ++type)
    {
        auto samples = bursts (400);
        samples[1] = samples[2] = samples[3] = 0;
        const auto expected = measured (typed (type), samples);
        std::ranges::copy (Samples { NAN, INFINITY, -2e9 }, samples.begin() + 1);
        EXPECT_EQ (measured (typed (type), samples), expected) << type;
    }
}

TEST_F (Followers, takeEditsAtAReconfigureAndKeepTheRest)
{
    auto settings = typed (20, 1, 1);
    settings.busSource = "BUS1";
    settings.releaseSource = "MIX1";
    settings.filterSource = "ON";
    settings.filterFrequency = 1000;
    follower.configure (settings, kRate);

    follower.editSettings().detectorType = 51;
    follower.editSettings().attackCoefSource = "";
    EXPECT_NEAR (after (follower, Samples (400, 0.5)), 0.5, 1e-12);

    follower.editSettings().filterOrder = 2;
    follower.tick();
    EXPECT_LT (after (follower, Samples (400, 0.5)), 1e-6);

    follower.reconfigure();
    EXPECT_EQ (after (follower, { 0.75, 0, 0, 0.25 }), 0.75);
    EXPECT_EQ (unipolar (Signal::bus1), 0.25);
    EXPECT_EQ (follower.releaseControl().text(), "MIX1");
    EXPECT_FALSE (follower.settings().coefSourcesOn());

    follower.clear();
    EXPECT_EQ (after (follower, Samples (50, 1.0)), 0);
    EXPECT_EQ (signals->value (Signal::evf5), -1);
    EXPECT_EQ (follower.settings().detectorType, 9);
    EXPECT_EQ (follower.settings().minAttack, 0);
    EXPECT_TRUE (follower.releaseControl().text().isEmpty());
    EXPECT_EQ (pool->allocated(), 0);
}

TEST_F (Followers, ofNoTypeAllocateWhileTheirTimesMove)
{
    // Eight seconds, so that the loudness types fill their windows.
    constexpr int rate = 4000;
    const auto samples = noise (rate / 2, 1);
    for (int type = 0; type < kTypeCount; ++type)
    {
        auto settings = typed (type, 10, 10);
        settings.maxAttack = settings.maxRelease = 1000;
        settings.attackSource = settings.releaseSource = settings.filterSource = "MIX1";
        settings.enableEatErt = settings.enableEatErtKs = true;
        signals->publish (Signal::mix1, -1);
        follower.configure (settings, rate);

        const auto run = [&]
        {
            for (int tick = 0; tick < 16; ++tick)
            {
                signals->publish (Signal::mix1, std::sin (tick));
                after (follower, samples);
            }
        };
        EXPECT_EQ (allocationsDuring (run), 0) << type;
    }
}

EvfSettings followerSettingsFrom (FuzzedSettings& words)
{
    return { .detectorType = words.integer(),
             .minAttack = words.integer(),
             .maxAttack = words.integer(),
             .minRelease = words.size(),
             .maxRelease = words.size(),
             .attackSource = words.text(),
             .releaseSource = words.text(),
             .source = words.text(),
             .outputBalance = words.number(),
             .stereoBalance = words.number(),
             .inputAdjust = words.number(),
             .routingDirect = words.flag(),
             .filterSource = words.text(),
             .filterFrequency = words.number(),
             .filterOrder = words.integer(),
             .filterType = words.integer(),
             .attackCoefSource = words.text(),
             .releaseCoefSource = words.text(),
             .order = words.integer(),
             .smooth = words.number(),
             .overshoot = words.number(),
             .minChargeAttack = words.integer(),
             .minChargeRelease = words.integer(),
             .adjust = words.number(),
             .busSource = words.text(),
             .attackOutputSource = words.text(),
             .releaseOutputSource = words.text(),
             .enableEatErt = words.flag(),
             .enableEatErtKs = words.flag() };
}

void runFuzzedFollower (const std::string& text)
{
    FuzzedSettings words (text);
    const auto signals = SignalTableRef::make();
    EvfModulator follower (FuzzedSettings::limitedPool(), signals, 1);
    const auto rate = words.number(), wild = words.number();
    try
    {
        follower.configure (followerSettingsFrom (words), rate);
    }
    catch (const CoreAnsx&)
    {
        EXPECT_FALSE (follower.isActive());
    }

    for (const auto source : { 0.5, wild, -1.0 })
    {
        signals->publish (Signal::mix1, source);
        for (const auto sample : bursts (70))
            follower.feed (sample, source, -sample, sample);
        follower.tick (source > 0);
        EXPECT_TRUE (std::isfinite (follower.output()));
    }
}

TEST (FollowerFuzz, anySettingsRunOrEndInAnError)
{
    FuzzPlan plan { .seeds = {}, .tokens = FuzzedSettings::tokens(), .rounds = 1500 };
    for (int type = 0; type < kTypeCount; ++type)
        plan.seeds.push_back (
            "8000 3 " + std::to_string (type)
            + " 5 50 5 50 MIX1 MIX1 - 0.5 0.5 3 1 MIX1 900 4 0 OFF OFF 3 0.01 0.1 2 5 1 BUS1 - - 1 1");
    fuzz (plan, runFuzzedFollower);
}
} // namespace
