// The crossovers: they split a stereo block into one to four frequency bands.
#pragma once

#include "plugin/processor/dsp/crossovers/crossover_constraints.h"
#include "plugin/processor/dsp/crossovers/fir_lowpass.h"
#include "plugin/processor/dsp/crossovers/linkwitz_riley.h"
#include "plugin/processor/dsp/sample_delay.h"

namespace orvanthelium
{
inline constexpr int kMaximumBands = 4;

struct SplitSettings
{
    int bandCount = 3; // 1 to kMaximumBands
    CrossoverFrequencies frequencies { 200, 1000, 10000 };
    bool linearPhase = false;
};

// Views of the splitter's own buffers, good until it splits again, from the lowest band up. Those beyond the
// band count are empty. A single band is the input block itself.
template <typename Sample>
using SplitBands = std::array<StereoBlock<Sample>, kMaximumBands>;

// In samples: 720, 848 or 912 for two, three or four linear-phase bands, else 0.
int splitLatency (int bandCount, bool linearPhase);

// When the band count changes, the filters and delays that go on running keep their contents, and those that
// join in start empty. In a new mode all start empty.
class BandSplitter
{
public:
    void prepare (double sampleRate, int maximumBlockSize,
                  bridges::InstructionSet instructions = bridges::bestInstructionSet());
    void clear();

    // Lets the next split's frequencies hold at once. In linear phase they fade in otherwise.
    void finishFades();

    // The input is only read, and is no longer than the prepared size.
    template <typename Sample>
    SplitBands<Sample> splitIntoBands (StereoBlock<Sample> input, const SplitSettings& settings);

private:
    static constexpr int crossoverCount = kMaximumBands - 1;

    template <typename Sample>
    using Bands = std::span<const StereoBlock<Sample>>;

    struct LinkwitzRileyTree
    {
        // Two or three bands.
        template <std::size_t bandCount>
        std::array<Frame, bandCount> process (Frame input);
        void returnTo (LinkwitzRileyTree& owner) const { owner = *this; }

        std::array<LinkwitzRileyCrossover, crossoverCount> crossovers;
        ButterworthSection allpassLower, allpassUpper;
    };

    class FourBandTree;

    // What the tree's filters are tuned to. Their coefficients are computed only when this changes: each
    // filter's take a tangent, which costs too much to repeat in every short block.
    struct Tuning
    {
        bool operator== (const Tuning&) const = default;

        std::size_t bandCount = 0;
        CrossoverFrequencies cutoffs {};
    };

    struct StereoDelay
    {
        void prepare (int maximumDelay)
        {
            left.prepare (maximumDelay);
            right.prepare (maximumDelay);
        }

        void clear()
        {
            left.clear();
            right.clear();
        }

        template <typename Sample>
        void process (StereoBlock<Sample> input, StereoBlock<Sample> output, int delay)
        {
            left.process (input.left, output.left, delay);
            right.process (input.right, output.right, delay);
        }

        SampleDelay left, right;
    };

    template <typename Sample>
    struct Path
    {
        std::array<StereoBuffer<Sample>, kMaximumBands> bands;
        std::array<FirLowpass<Sample>, crossoverCount> lowpasses;
    };

    void clearStage (std::size_t stage);
    void clearJoiningStages (std::size_t stageCount, bool linearPhase);

    template <std::size_t bandCount, typename Sample>
    void splitLinkwitzRiley (StereoBlock<Sample> input, Bands<Sample> bands,
                             const CrossoverFrequencies& cutoffs);

    template <typename Sample>
    void splitLinearPhase (StereoBlock<Sample> input, Bands<Sample> bands,
                           const CrossoverFrequencies& cutoffs);

    double sampleRate = 0;
    bridges::InstructionSet instructions {};
    LinkwitzRileyTree tree;
    Tuning tunedTo;
    std::size_t runningStages = 0;
    bool ranLinearPhase = false;
    std::array<StereoDelay, crossoverCount> complementDelays;
    std::array<StereoDelay, crossoverCount - 1> alignmentDelays;
    PerPrecision<Path> paths;
};
} // namespace orvanthelium
