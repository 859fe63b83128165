// The crossovers: they split a stereo block into one to four frequency bands.
#include "plugin/processor/dsp/crossovers/band_splitter.h"

#include <algorithm>
#include <functional>
#include <numeric>

namespace orvanthelium
{
namespace
{
// In samples, per linear-phase stage: half its low-pass's order.
constexpr std::array stageLatencies { 720, 128, 64 };

int latencyOfStages (std::size_t first, std::size_t end)
{
    return std::accumulate (stageLatencies.begin() + first, stageLatencies.begin() + end, 0);
}

// With more than two bands the first low-pass is one tap shorter, behind the same delay. The bands still
// add up to the input, since the upper ones are what it leaves over.
int orderOfStage (std::size_t stage, std::size_t bandCount)
{
    return 2 * stageLatencies[stage] - (stage == 0 && bandCount > 2 ? 1 : 0);
}

template <typename Sample>
void store (Frame frame, StereoBlock<Sample> block, std::size_t index)
{
    block.left[index] = frame[0];
    block.right[index] = frame[1];
}

template <typename Sample>
void addUp (std::span<const StereoBlock<Sample>> bands, StereoBlock<Sample> sum)
{
    std::ranges::copy (bands.front().left, sum.left.begin());
    std::ranges::copy (bands.front().right, sum.right.begin());
    for (const auto& band : bands.subspan (1))
        combine (sum, band, std::plus());
}
} // namespace

int splitLatency (int bandCount, bool linearPhase)
{
    return linearPhase ? latencyOfStages (0, std::size_t (bandCount - 1)) : 0;
}

void BandSplitter::prepare (double newSampleRate, int maximumBlockSize, bridges::InstructionSet instructions)
{
    sampleRate = newSampleRate;
    tree = {};

    for (std::size_t stage = 0; stage < crossoverCount; ++stage)
        complementDelays[stage].prepare (stageLatencies[stage]);
    for (std::size_t band = 0; band < alignmentDelays.size(); ++band)
        alignmentDelays[band].prepare (latencyOfStages (band + 1, crossoverCount));

    forBoth (paths,
             [&] (auto& path)
             {
                 for (auto& band : path.bands)
                     band.prepare (maximumBlockSize);
                 path.sum.prepare (maximumBlockSize);
                 for (std::size_t stage = 0; stage < crossoverCount; ++stage)
                     path.lowpasses[stage].prepare (sampleRate, 2 * stageLatencies[stage], instructions);
             });
}

void BandSplitter::clear()
{
    tree = {};
    for (auto& delay : complementDelays)
        delay.clear();
    for (auto& delay : alignmentDelays)
        delay.clear();
    forBoth (paths,
             [] (auto& path)
             {
                 for (auto& lowpass : path.lowpasses)
                     lowpass.clear();
             });
}

template <typename Sample>
SplitBands<Sample> BandSplitter::splitIntoBands (StereoBlock<Sample> input, const SplitSettings& settings)
{
    auto& path = std::get<Path<Sample>> (paths);
    SplitBands<Sample> split { .bands = {}, .sum = path.sum.first (input.size()) };

    const auto bands = std::span (split.bands).first (std::size_t (settings.bandCount));
    for (std::size_t band = 0; band < bands.size(); ++band)
        bands[band] = path.bands[band].first (input.size());

    auto cutoffs = settings.frequencies;
    for (auto& cutoff : cutoffs)
        cutoff = usableCutoff (cutoff, sampleRate);

    if (bands.size() == 1)
        bands.front() = input;
    else if (settings.linearPhase)
        splitLinearPhase<Sample> (input, bands, cutoffs);
    else if (bands.size() == 2)
        splitLinkwitzRiley<2, Sample> (input, bands, cutoffs);
    else if (bands.size() == 3)
        splitLinkwitzRiley<3, Sample> (input, bands, cutoffs);
    else
        splitLinkwitzRiley<4, Sample> (input, bands, cutoffs);

    addUp<Sample> (bands, split.sum);
    return split;
}

// A band that doesn't pass through a crossover gets that crossover's all-pass instead, so all stay in phase.
template <std::size_t bandCount>
std::array<Frame, bandCount> BandSplitter::LinkwitzRileyTree::process (Frame input)
{
    if constexpr (bandCount == 2)
    {
        const auto [low, high] = crossovers[0].process (input);
        return { low, high };
    }
    else if constexpr (bandCount == 3)
    {
        const auto [low, rest] = crossovers[0].process (input);
        const auto [middle, high] = crossovers[1].process (rest);
        return { allpassLower.process (low).all, middle, high };
    }
    else
    {
        const auto [lowerHalf, upperHalf] = crossovers[1].process (input);
        const auto [low, middle] = crossovers[0].process (allpassLower.process (lowerHalf).all);
        const auto [middleHigh, high] = crossovers[2].process (allpassUpper.process (upperHalf).all);
        return { low, middle, middleHigh, high };
    }
}

// Each filter waits for its own previous sample: with all of them in one loop those waits overlap.
template <std::size_t bandCount, typename Sample>
void BandSplitter::splitLinkwitzRiley (StereoBlock<Sample> input, Bands<Sample> bands,
                                       const CrossoverFrequencies& cutoffs)
{
    auto filters = tree; // a local copy can stay in registers

    for (std::size_t i = 0; i + 1 < bandCount; ++i)
        filters.crossovers[i].setCutoff (cutoffs[i], sampleRate);
    filters.allpassLower.setCutoff (cutoffs[bandCount - 2], sampleRate);
    filters.allpassUpper.setCutoff (cutoffs[0], sampleRate);

    for (std::size_t i = 0; i < input.size(); ++i)
    {
        const auto frames = filters.process<bandCount> (frameOf (input.left[i], input.right[i]));
        for (std::size_t band = 0; band < bandCount; ++band)
            store (frames[band], bands[band], i);
    }

    for (auto& crossover : filters.crossovers)
        crossover.snapToZero();
    filters.allpassLower.snapToZero();
    filters.allpassUpper.snapToZero();
    tree = filters;
}

// Each stage takes the low band off what the stage before it left over.
template <typename Sample>
void BandSplitter::splitLinearPhase (StereoBlock<Sample> input, Bands<Sample> bands,
                                     const CrossoverFrequencies& cutoffs)
{
    const auto stageCount = bands.size() - 1;

    for (std::size_t stage = 0; stage < stageCount; ++stage)
    {
        const auto source = stage == 0 ? input : bands[stage];
        const auto lower = bands[stage], upper = bands[stage + 1];
        auto& lowpass = std::get<Path<Sample>> (paths).lowpasses[stage];

        complementDelays[stage].process (source, upper, stageLatencies[stage]);
        lowpass.design (cutoffs[stage], orderOfStage (stage, bands.size()));
        lowpass.process (source, lower);
        combine (upper, lower, std::minus());

        if (stage + 1 < stageCount)
            alignmentDelays[stage].process (lower, lower, latencyOfStages (stage + 1, stageCount));
    }
}

template SplitBands<float> BandSplitter::splitIntoBands (StereoBlock<float>, const SplitSettings&);
template SplitBands<double> BandSplitter::splitIntoBands (StereoBlock<double>, const SplitSettings&);
} // namespace orvanthelium
