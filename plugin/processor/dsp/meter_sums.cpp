// The sums behind the meters and the gain match: levels above 200 Hz, and correlation, also of each band.
#include "plugin/processor/dsp/meter_sums.h"

#include "bridges/vector_dispatch.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <bit>
#include <cmath>
#include <optional>
#include <utility>

namespace orvanthelium
{
namespace
{
double rmsOf (double sumOfSquares, std::size_t count)
{
    return count > 0 ? std::sqrt (sumOfSquares / double (count)) : 0;
}

template <typename Sample>
double rmsOf (std::span<Sample> samples)
{
    return bridges::runOn (bridges::bestInstructionSet(),
                           [=]<int>
                           {
                               double sumOfSquares = 0;
                               for (const auto sample : samples)
                                   sumOfSquares += sample * sample;
                               return rmsOf (sumOfSquares, samples.size());
                           });
}

// The block's sums, added to those of what came before it.
template <typename Sample>
StereoEnergies energiesOf (StereoBlock<Sample> block, StereoEnergies before = {})
{
    return bridges::runOn (bridges::bestInstructionSet(),
                           [=]<int>
                           {
                               auto sums = before;
                               sums.numSamples += block.size();
                               for (std::size_t i = 0; i < block.size(); ++i)
                               {
                                   const auto left = float (block.left[i]), right = float (block.right[i]);
                                   sums.leftRight += left * right;
                                   sums.leftLeft += left * left;
                                   sums.rightRight += right * right;
                               }
                               return sums;
                           });
}

// Nothing when both channels are silent, or so far out of range that the sums overflow.
std::optional<float> correlationOf (const StereoEnergies& sums)
{
    constexpr auto silence = 0.0001;
    const auto [leftRight, leftLeft, rightRight, numSamples] = sums;
    if (rmsOf (leftLeft, numSamples) < silence && rmsOf (rightRight, numSamples) < silence)
        return std::nullopt;

    const auto energies = leftLeft * rightRight;
    if (! std::isfinite (energies))
        return std::nullopt;

    const auto correlation = energies > 0 ? leftRight / std::sqrt (energies) : 1.0f;
    return float (std::rint (correlation * 1.0e6) / 1.0e6);
}
} // namespace

template <typename Sample>
float meanChannelRms (std::span<Sample> first, std::span<Sample> second)
{
    return float ((rmsOf (first) + rmsOf (second)) / 2);
}

template <typename Sample>
float computeCorrelation (StereoBlock<Sample> output, int outputChannelCount)
{
    return outputChannelCount == 2 ? correlationOf (energiesOf (output)).value_or (0.0f) : 0.0f;
}

void BandCorrelation::prepare (double sampleRate)
{
    leastSamples = std::size_t (sampleRate / 10);
    restart();
}

void BandCorrelation::restart()
{
    published = 1;
    sums = {};
}

template <typename Sample>
void BandCorrelation::measure (StereoBlock<Sample> band)
{
    sums = energiesOf (band, sums);
    if (sums.numSamples >= leastSamples)
        published = correlationOf (std::exchange (sums, {})).value_or (1.0f);
}

void GainMatchMeter::prepare (double sampleRate)
{
    filter.setCutoff (usableCutoff (200, sampleRate), sampleRate);
    pieceLength = std::max<std::size_t> (1, std::size_t (sampleRate) / pieces.size());
    restart();
}

void GainMatchMeter::restart()
{
    filter.clear();
    pieces = {};
    samplesInPiece = finishedPieces = 0;
}

template <typename Sample>
void GainMatchMeter::measure (StereoBlock<Sample> first, std::atomic<float>& firstDb,
                              StereoBlock<Sample> second, std::atomic<float>& secondDb)
{
    for (std::size_t start = 0; start < first.size();)
    {
        const auto length = std::min (first.size() - start, pieceLength - samplesInPiece);
        const auto partOf = [=] (StereoBlock<Sample> block) -> StereoBlock<Sample> {
            return { block.left.subspan (start, length), block.right.subspan (start, length) };
        };

        const auto energies = filteredEnergies (partOf (first), partOf (second));
        auto& piece = pieces[finishedPieces % pieces.size()];
        piece = { piece.first + energies.first, piece.second + energies.second };
        start += length;
        samplesInPiece += length;

        if (samplesInPiece == pieceLength)
        {
            ++finishedPieces;
            publish (firstDb, secondDb);
            pieces[finishedPieces % pieces.size()] = {};
            samplesInPiece = 0;
        }
    }
    filter.snapToZero();
}

template <typename Sample>
GainMatchMeter::Energies GainMatchMeter::filteredEnergies (StereoBlock<Sample> first,
                                                           StereoBlock<Sample> second)
{
    using Sums [[gnu::vector_size (4 * sizeof (double))]] = double;
    std::array<double, 4> squares;

    bridges::runOn (bridges::bestInstructionSet(),
                    [=, this, &squares]<int>
                    {
                        auto highpass = filter; // a local copy can stay in registers
                        Sums sums {};
                        for (std::size_t i = 0; i < first.size(); ++i)
                        {
                            const auto high =
                                highpass.process (Frame { float (first.left[i]), float (first.right[i]),
                                                          float (second.left[i]), float (second.right[i]) });
                            sums += __builtin_convertvector(high * high, Sums);
                        }
                        filter = highpass;
                        squares = std::bit_cast<std::array<double, 4>> (sums);
                    });
    return { squares[0] + squares[1], squares[2] + squares[3] };
}

void GainMatchMeter::publish (std::atomic<float>& firstDb, std::atomic<float>& secondDb) const
{
    Energies sum;
    for (const auto& piece : pieces)
        sum = { sum.first + piece.first, sum.second + piece.second };

    const auto numSamples = 2 * pieceLength * std::min (finishedPieces, pieces.size());
    firstDb = juce::Decibels::gainToDecibels (float (rmsOf (sum.first, numSamples)));
    secondDb = juce::Decibels::gainToDecibels (float (rmsOf (sum.second, numSamples)));
}

template float meanChannelRms (std::span<float>, std::span<float>);
template float meanChannelRms (std::span<double>, std::span<double>);
template float computeCorrelation (StereoBlock<float>, int);
template float computeCorrelation (StereoBlock<double>, int);
template void BandCorrelation::measure (StereoBlock<float>);
template void BandCorrelation::measure (StereoBlock<double>);
template void GainMatchMeter::measure (StereoBlock<float>, std::atomic<float>&, StereoBlock<float>,
                                       std::atomic<float>&);
template void GainMatchMeter::measure (StereoBlock<double>, std::atomic<float>&, StereoBlock<double>,
                                       std::atomic<float>&);
} // namespace orvanthelium
