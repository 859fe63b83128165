// The Fourier transform of real samples.
#include "bridges/real_fft.h"
#include "tests/bridges/signals.h"

#include <gtest/gtest.h>

#include <complex>
#include <cstdlib>
#include <numbers>
#include <optional>
#include <thread>

using namespace test;

namespace
{
Samples spectrumByDefinition (const Samples& samples)
{
    const auto size = samples.size();
    Samples pairs;
    for (std::size_t bin = 0; bin <= size / 2; ++bin)
    {
        std::complex<double> sum;
        for (std::size_t i = 0; i < size; ++i)
            sum += samples[i]
                   * std::polar (1.0, -2 * std::numbers::pi * double (bin * i % size) / double (size));
        pairs.insert (pairs.end(), { sum.real(), sum.imag() });
    }
    return pairs;
}

double roundTripError (int size)
{
    const bridges::RealFft fft (size);
    const auto samples = noise (size, 1);
    Samples spectrum (size + 2), back (size);
    fft.forward (samples.data(), spectrum.data());
    fft.inverse (spectrum.data(), back.data());
    for (auto& sample : back)
        sample /= fft.size();
    return largestDifference (back, samples);
}
} // namespace

TEST (RealFft, givesTheBinsOfTheDefinition)
{
    for (const auto size : { 2, 4, 32, 512 })
    {
        const auto samples = noise (size, 1);
        Samples spectrum (size + 2);
        bridges::RealFft (size).forward (samples.data(), spectrum.data());
        EXPECT_LT (largestDifference (spectrum, spectrumByDefinition (samples)), 1e-12) << size;
    }
}

TEST (RealFft, comesBackTimesItsSizeOnThreadsThatPlanAtOnce)
{
    std::vector<std::thread> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.emplace_back (
            [=]
            {
                for (int step = 0; step < 16; ++step)
                    EXPECT_LT (roundTripError (2 << (step + 4 * thread) % 16), 1e-14);
            });
    std::ranges::for_each (threads, &std::thread::join);
}

// A host may quit without releasing an instance, whose threads go on, also with loading a program.
TEST (RealFft, transformsAndPlansWhileTheProcessEnds)
{
    struct Instance
    {
        ~Instance()
        {
            const bool hasGoneOn = isRight (512);
            fft.emplace (1024);
            std::_Exit (hasGoneOn && isRight (1024) ? 0 : 1);
        }

        bool isRight (int size) const
        {
            const auto samples = noise (size, 1);
            Samples spectrum (size + 2);
            fft->forward (samples.data(), spectrum.data());
            return largestDifference (spectrum, spectrumByDefinition (samples)) < 1e-11;
        }

        std::optional<bridges::RealFft> fft;
    };

    const auto quit = []
    {
        static Instance instance; // made before the first plan, so destroyed after the plans' clean-up
        instance.fft.emplace (512);
        std::exit (1);
    };
    GTEST_FLAG_SET (death_test_style, "threadsafe"); // in a new process
    EXPECT_EXIT (quit(), testing::ExitedWithCode (0), "");
}
