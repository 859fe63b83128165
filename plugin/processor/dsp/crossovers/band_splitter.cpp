// The crossovers: they split a stereo block into one to four frequency bands.
#include "plugin/processor/dsp/crossovers/band_splitter.h"

#include "bridges/vector_dispatch.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <utility>

namespace orvanthelium
{
namespace
{
// The latency of each linear-phase stage, in samples: half the order of its low-pass.
constexpr std::array stageLatencies { 720, 128, 64 };

int latencyOfStages (std::size_t first, std::size_t end)
{
    return std::accumulate (stageLatencies.begin() + first, stageLatencies.begin() + end, 0);
}

template <typename Sample>
void store (Frame frame, StereoBlock<Sample> block, std::size_t index)
{
    block.left[index] = frame[0];
    block.right[index] = frame[1];
}
} // namespace

int splitLatency (int bandCount, bool linearPhase)
{
    return linearPhase ? latencyOfStages (0, std::size_t (bandCount - 1)) : 0;
}

void BandSplitter::prepare (double newSampleRate, int maximumBlockSize,
                            bridges::InstructionSet newInstructions)
{
    sampleRate = newSampleRate;
    instructions = newInstructions;
    tree = {};
    tunedTo = {};

    for (std::size_t stage = 0; stage < crossoverCount; ++stage)
        complementDelays[stage].prepare (stageLatencies[stage]);
    for (std::size_t band = 0; band < alignmentDelays.size(); ++band)
        alignmentDelays[band].prepare (latencyOfStages (band + 1, crossoverCount));

    forBoth (paths,
             [&] (auto& path)
             {
                 for (auto& band : path.bands)
                     band.prepare (maximumBlockSize);
                 for (std::size_t stage = 0; stage < crossoverCount; ++stage)
                     path.lowpasses[stage].prepare (sampleRate, 2 * stageLatencies[stage], instructions);
             });
}

void BandSplitter::clear()
{
    for (std::size_t stage = 0; stage < crossoverCount; ++stage)
        clearStage (stage);
}

void BandSplitter::finishFades()
{
    forBoth (paths,
             [] (auto& path)
             {
                 for (auto& lowpass : path.lowpasses)
                     lowpass.finishFade();
             });
}

void BandSplitter::clearStage (std::size_t stage)
{
    tree.crossovers[stage].clear();
    complementDelays[stage].clear();
    forBoth (paths, [stage] (auto& path) { path.lowpasses[stage].clear(); });

    // Every stage but the first also has an all-pass and a delay, which keep the bands aligned.
    if (stage > 0)
    {
        (stage == 1 ? tree.allpassLower : tree.allpassUpper).clear();
        alignmentDelays[stage - 1].clear();
    }
}

// Filters and delays that have stood still would bring back what they last heard.
void BandSplitter::clearJoiningStages (std::size_t stageCount, bool linearPhase)
{
    const auto running = std::exchange (ranLinearPhase, linearPhase) == linearPhase ? runningStages : 0;
    for (auto stage = running; stage < stageCount; ++stage)
        clearStage (stage);
    runningStages = stageCount;
}

template <typename Sample>
SplitBands<Sample> BandSplitter::splitIntoBands (StereoBlock<Sample> input, const SplitSettings& settings)
{
    auto& path = std::get<Path<Sample>> (paths);
    SplitBands<Sample> split;

    const auto bands = std::span (split).first (std::size_t (settings.bandCount));
    for (std::size_t band = 0; band < bands.size(); ++band)
        bands[band] = path.bands[band].first (input.size());

    clearJoiningStages (bands.size() - 1, settings.linearPhase);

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

    return split;
}

// A band that doesn't pass through a crossover gets that crossover's all-pass instead, so all stay in phase.
template <std::size_t bandCount>
std::array<Frame, bandCount> BandSplitter::LinkwitzRileyTree::process (Frame input)
{
    const auto lower = crossovers[0].process (input);
    if constexpr (bandCount == 2)
        return { lower, highOf (lower) };

    const auto upper = crossovers[1].process (highOf (lower));
    if constexpr (bandCount == 3)
        return { allpassLower.process (lowOf (lower)).all, upper, highOf (upper) };
}

// Splits into four bands with the tree's filters, at the middle crossover first. Two filters that can run in
// parallel share one SIMD register, with the one for the lower bands in its first half.
class BandSplitter::FourBandTree
{
public:
    explicit FourBandTree (const LinkwitzRileyTree& tree)
        : middle (tree.crossovers[1]), allpasses (share (tree.allpassLower, tree.allpassUpper)),
          outer (share (tree.crossovers[0].first, tree.crossovers[2].first)),
          lower (tree.crossovers[0].second), upper (tree.crossovers[2].second)
    {
    }

    void returnTo (LinkwitzRileyTree& tree) const
    {
        tree.crossovers = { { { firstHalfOf (outer), lower }, middle, { { secondHalfOf (outer), upper } } } };
        tree.allpassLower = firstHalfOf (allpasses);
        tree.allpassUpper = secondHalfOf (allpasses);
    }

    template <std::size_t>
    std::array<Frame, 4> process (Frame input)
    {
        const auto once = outer.process (allpasses.process (middle.process (input)).all);
        const auto low = lower.process (__builtin_shufflevector (once.low, once.high, 0, 1, 4, 5));
        const auto high = upper.process (__builtin_shufflevector (once.low, once.high, 2, 3, 6, 7));
        return { low.low, highOf (low.high), high.low, highOf (high.high) };
    }

private:
    using Section = ButterworthSection;

    static Section share (const Section& first, const Section& second)
    {
        return Section::fromLanes<0, 1, 4, 5> (first, second);
    }
    static Section firstHalfOf (const Section& shared)
    {
        return Section::fromLanes<0, 1, 0, 1> (shared, shared);
    }
    static Section secondHalfOf (const Section& shared)
    {
        return Section::fromLanes<2, 3, 2, 3> (shared, shared);
    }

    LinkwitzRileyCrossover middle;
    Section allpasses, outer, lower, upper;
};

// A recursive filter is bound by latency, since each sample needs the one before it. With all filters in one
// loop, their latencies overlap.
template <std::size_t bandCount, typename Sample>
void BandSplitter::splitLinkwitzRiley (StereoBlock<Sample> input, Bands<Sample> bands,
                                       const CrossoverFrequencies& cutoffs)
{
    using Filters = std::conditional_t<bandCount == 4, FourBandTree, LinkwitzRileyTree>;

    const Tuning tuning { bandCount, cutoffs };
    if (std::exchange (tunedTo, tuning) != tuning)
    {
        for (std::size_t i = 0; i + 1 < bandCount; ++i)
            tree.crossovers[i].setCutoff (cutoffs[i], sampleRate);
        tree.allpassLower.setCutoff (cutoffs[bandCount - 2], sampleRate);
        tree.allpassUpper.setCutoff (cutoffs[0], sampleRate);
    }

    bridges::runOn (instructions,
                    [=, this]<int>
                    {
                        Filters filters (tree); // a local copy can stay in registers
                        for (std::size_t i = 0; i < input.size(); ++i)
                        {
                            const auto frame = frameOf (input.left[i], input.right[i]);
                            const auto frames = filters.template process<bandCount> (frame);
                            for (std::size_t band = 0; band < bandCount; ++band)
                                store (frames[band], bands[band], i);
                        }
                        filters.returnTo (tree);
                    });

    for (auto& crossover : tree.crossovers)
        crossover.snapToZero();
    tree.allpassLower.snapToZero();
    tree.allpassUpper.snapToZero();
}

// Each stage splits the upper band of the stage before it: the lower part is the low-pass's output, the upper
// part is the delayed input minus that output.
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
        lowpass.setCutoff (cutoffs[stage]);
        lowpass.process (source, lower);
        combine (upper, lower, std::minus());

        if (stage + 1 < stageCount)
            alignmentDelays[stage].process (lower, lower, latencyOfStages (stage + 1, stageCount));
    }
}

template SplitBands<float> BandSplitter::splitIntoBands (StereoBlock<float>, const SplitSettings&);
template SplitBands<double> BandSplitter::splitIntoBands (StereoBlock<double>, const SplitSettings&);
} // namespace orvanthelium
