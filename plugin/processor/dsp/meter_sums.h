// The sums behind the meters and the gain match: levels above 200 Hz, and correlation, also of each band.
#pragma once

#include "plugin/processor/dsp/crossovers/linkwitz_riley.h"
#include "plugin/processor/dsp/stereo_block.h"

#include <array>
#include <atomic>

namespace orvanthelium
{
// The mean of the two channels' RMS values. An empty channel counts as a silent one.
template <typename Sample>
float meanChannelRms (std::span<Sample> first, std::span<Sample> second);

// The output's correlation, with six decimals: -1 to 1, give or take the rounding of its sums. Silence reads
// 0, and so does any channel count but 2.
template <typename Sample>
float computeCorrelation (StereoBlock<Sample> output, int outputChannelCount);

struct StereoEnergies
{
    float leftRight = 0, leftLeft = 0, rightRight = 0;
    std::size_t numSamples = 0;
};

// A band's correlation, measured like the output's, but over at least 100 ms: over less, even a low band
// whose channels agree reads negative now and then. Silence reads 1, and so does a band before its first
// reading.
class BandCorrelation
{
public:
    explicit BandCorrelation (std::atomic<float>& valueToPublish) : published (valueToPublish) {}

    void prepare (double sampleRate);

    // Forgets what it has heard, and publishes 1.
    void restart();

    template <typename Sample>
    void measure (StereoBlock<Sample> band);

private:
    std::atomic<float>& published;
    StereoEnergies sums;
    std::size_t leastSamples = 0;
};

// The levels of two stereo signals, which the gain match makes equal: the energy of the last second above 200
// Hz. One filter serves all four channels.
class GainMatchMeter
{
public:
    void prepare (double sampleRate);

    // Forgets what it has heard.
    void restart();

    // Publishes both levels every 50 ms (-100 dB at least). The blocks have the same length, and are only
    // read.
    template <typename Sample>
    void measure (StereoBlock<Sample> first, std::atomic<float>& firstDb, StereoBlock<Sample> second,
                  std::atomic<float>& secondDb);

private:
    struct Energies
    {
        double first = 0, second = 0;
    };

    template <typename Sample>
    Energies filteredEnergies (StereoBlock<Sample> first, StereoBlock<Sample> second);
    void publish (std::atomic<float>& firstDb, std::atomic<float>& secondDb) const;

    LinkwitzRileyHighpass filter;

    std::array<Energies, 20> pieces; // a ring of 50 ms each
    std::size_t pieceLength = 1, samplesInPiece = 0, finishedPieces = 0;
};
} // namespace orvanthelium
