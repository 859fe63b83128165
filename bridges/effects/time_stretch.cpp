// Time stretch by WSOLA (waveform-similarity overlap-add), with Hann grains of 20 ms at half overlap.
#include "bridges/effects/time_stretch.h"

#include "bridges/convolution_routines.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace bridges
{
namespace
{
constexpr int kHopsPerSecond = 100;

class Stretcher
{
public:
    Stretcher (StereoChannels samples, int frames, int hopFrames) : sourceFrames (frames), hop (hopFrames)
    {
        for (int side = 0; side < 2; ++side)
        {
            source[side].assign (samples[side], samples[side] + frames);
            source[side].resize (std::max (frames, 2 * hop));
        }

        for (std::size_t i = 0; i < source[0].size(); ++i)
            power.push_back (source[0][i] * source[0][i] + source[1][i] * source[1][i]);
        for (int i = 0; i < hop; ++i)
            falling.push_back (0.5 + 0.5 * std::cos (std::numbers::pi * i / hop));
    }

    // The output starts as zeros.
    void render (StereoChannels output, int frames, double ratio) const
    {
        for (int position = 0; position < frames; position += hop)
        {
            const StereoChannels here { output[0] + position, output[1] + position };
            const auto length = std::min (2 * hop, frames - position);

            // The first grain does not fade in: it holds the kernel's attack.
            if (position == 0)
                addGrain (here, 0, length, false);
            else
                addGrain (here, bestStart (here, position / ratio, length), length, true);
        }
    }

private:
    // The start of the best matching grain, within half a hop of the place. Near the end of the source it is
    // earlier, so that the whole grain lies inside.
    int bestStart (StereoChannels written, double place, int length) const
    {
        const auto reach = hop / 2, latest = std::max (sourceFrames - length, 0);
        const auto centre = int (std::min<double> (place, latest));
        const auto last = std::min (centre + reach, latest), overlap = std::min (length, hop);

        auto best = centre;
        auto bestLikeness = likeness (written, centre, overlap);
        for (auto start = std::max (centre - reach, 0); start <= last; ++start)
            if (const auto candidate = likeness (written, start, overlap); candidate > bestLikeness)
            {
                best = start;
                bestLikeness = candidate;
            }
        return best;
    }

    // The cross-correlation of the source with the output's fading end, normalised by the source's level
    // under the same fade. Otherwise the earliest, loudest part of a decaying kernel would always match best.
    double likeness (StereoChannels written, int start, int overlap) const
    {
        const auto product = [=, this] (const double* weights, const std::vector<double>& values) {
            return dotProduct ({ weights, std::size_t (overlap) }, &values[start], instructionSet);
        };

        const auto energy = product (falling.data(), power);
        return energy > 0
                   ? (product (written[0], source[0]) + product (written[1], source[1])) / std::sqrt (energy)
                   : 0;
    }

    void addGrain (StereoChannels output, int start, int length, bool fadesIn) const
    {
        for (int i = 0; i < length; ++i)
        {
            const auto weight = i >= hop ? falling[i - hop] : fadesIn ? 1 - falling[i] : 1;
            for (int side = 0; side < 2; ++side)
                output[side][i] += weight * source[side][start + i];
        }
    }

    const int sourceFrames, hop;
    const InstructionSet instructionSet = bestInstructionSet();
    std::array<std::vector<double>, 2> source; // at least one grain long
    std::vector<double> power;                 // of both channels together
    std::vector<double> falling;               // the second half of the window
};
} // namespace

int stretchInPlace (StereoChannels samples, int sampleRate, int sourceFrames, int room, double ratio)
{
    if (room <= 0)
        return 0;

    const auto frames = ratio > 0 ? int (room * std::min (ratio, 1.0)) : 0;
    const auto hop = std::clamp (sampleRate / kHopsPerSecond, 1, room);
    const Stretcher stretcher (samples, std::clamp (sourceFrames, 0, room), hop);

    for (auto* channel : samples)
        std::fill_n (channel, room, 0.0);
    stretcher.render (samples, frames, ratio);
    return frames;
}
} // namespace bridges
