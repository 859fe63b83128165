// Sample-rate conversion with a polyphase windowed sinc.
#include "engine/convolution/audio_files/rate_conversion.h"

#include "bridges/convolution_routines.h"
#include "bridges/windowed_sinc.h"
#include "engine/runtime/memory/engine_allocator.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace vorlan
{
namespace
{
constexpr int kZeroCrossings = 64; // on each side; kRinging in kernel_file.cpp has to match
constexpr double kKaiserBeta = 16; // as high as leaves 20 kHz in the pass band at 44.1 kHz

// The windowed sinc, sampled so finely that a cubic through four points is off by less than 1e-9. Rates
// without a large common divisor need new taps for nearly every output sample, and Bessel functions are too
// slow for that.
class SincTable
{
public:
    SincTable()
    {
        for (int i = 0; i < std::ssize (points); ++i)
            points[i] =
                bridges::windowedSinc (double (i - 1) / kStepsPerCrossing, kZeroCrossings, kKaiserBeta);
    }

    double at (double x) const
    {
        const auto place = std::min<double> (std::abs (x), kZeroCrossings) * kStepsPerCrossing;
        const auto index = int (place);
        const auto t = place - index;
        const auto* p = &points[index];

        // Lagrange's form, for points at -1, 0, 1 and 2.
        return t * (t - 1) * (p[3] * (t + 1) - p[0] * (t - 2)) * (1.0 / 6)
               + (t + 1) * (t - 2) * (p[1] * (t - 1) - p[2] * t) * 0.5;
    }

private:
    static constexpr int kStepsPerCrossing = 256;

    std::array<double, kZeroCrossings * kStepsPerCrossing + 4> points; // from one step before 0
};

// The dot product of the taps and the input from index `first` on. Outside its ends the input is silent.
double filtered (std::span<const double> taps, std::span<const double> input, std::int64_t first,
                 bridges::InstructionSet instructionSet)
{
    const auto begin = std::max<std::int64_t> (first, 0);
    const auto end = std::min<std::int64_t> (first + std::ssize (taps), std::ssize (input));
    return begin < end ? bridges::dotProduct (taps.subspan (begin - first, end - begin), &input[begin],
                                              instructionSet)
                       : 0.0;
}
} // namespace

void convertRate (std::span<const double> input, std::span<double> output, RateChange change)
{
    static const SincTable sinc;
    const auto instructionSet = bridges::bestInstructionSet();

    const auto bandwidth = std::min (change.ratio(), 1.0);
    const auto reach = int (std::ceil (kZeroCrossings / bandwidth));
    EngineVector<double> taps (2 * reach);

    // The ratio is rational, so the filter phases repeat: each is computed once.
    const auto divisor = std::gcd (change.from, change.to);
    const std::int64_t inputPeriod = change.from / divisor, outputPeriod = change.to / divisor;

    for (std::int64_t phase = 0; phase < std::min (outputPeriod, std::ssize (output)); ++phase)
    {
        const auto fraction = double (phase * inputPeriod % outputPeriod) / double (outputPeriod);
        for (int tap = 0; tap < 2 * reach; ++tap)
            taps[tap] = bandwidth * sinc.at ((tap + 1 - reach - fraction) * bandwidth);

        auto first = phase * inputPeriod / outputPeriod + 1 - reach;
        for (auto m = phase; m < std::ssize (output); m += outputPeriod, first += inputPeriod)
            output[m] = filtered (taps, input, first, instructionSet);
    }
}

bool RateConversionTable::holds (std::string_view rateName)
{
    static constexpr std::string_view names[] = { "32000", "44100",  "48000",  "64000",  "88200",
                                                  "96000", "176400", "192000", "352800", "384000" };
    return std::ranges::find (names, rateName) != std::end (names);
}
} // namespace vorlan
