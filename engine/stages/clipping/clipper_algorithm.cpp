// The algorithms of the EXTERNAL stages. Each is a core, which shapes the samples, inside a wrapper, which
// oversamples it.
#include "engine/stages/clipping/clipper_algorithm.h"

#include "bridges/effects/limiter.h"
#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/stages/clipping/clipper.h"
#include "engine/stages/clipping/fir_clipper_form.h"
#include "engine/stages/controls/named_table.h"

namespace vorlan
{
namespace
{
using bridges::StereoChannels;
using Inputs = ClipperAlgorithm::Inputs;

// The rate at which a wrapper runs its core.
struct CoreRate
{
    int sampleRate;
    int ownFactor = 1; // by which a core oversamples itself, where no wrapper does
};

CoreRate raisedRate (const ClipperInstance& instance, int factor)
{
    return { saturatedInteger (double (instance.sampleRate) * std::max (factor, 1)) };
}

// The inputs are threshold, range and the two shapes.
class ClipperCore
{
public:
    ClipperCore (const ClipperInstance& instance, CoreRate) : clipper (instance.signals)
    {
        clipper.configure ({ .curve = instance.texts[0],
                             .inputAdjustDb = instance.constant (3),
                             .ceilingDb = instance.constant (4),
                             .unfolding = instance.isOn (5),
                             .asymmetry = Asymmetry (instance.integer (6)),
                             .mode = TransferMode (instance.integer (7)),
                             .channels = ClippedChannels (instance.integer (8)) });
    }

    void update (const Inputs& inputs)
    {
        clipper.update (unitToBipolar (inputs[0]), unitToBipolar (inputs[1]), unitToBipolar (inputs[2]),
                        unitToBipolar (inputs[3]));
    }

    void process (StereoChannels samples, int count)
    {
        for (int side = 0; side < 2; ++side)
            clipper.process ({ samples[side], std::size_t (count) }, side);
    }

    std::optional<double> meter() const { return {}; }
    int latency() const { return 0; }

private:
    Clipper clipper;
};

// The inputs are threshold, link, release and input gain.
class LimiterCore
{
public:
    LimiterCore (const ClipperInstance& instance, CoreRate rate)
        : limiter (rate.sampleRate, rate.ownFactor), thresholdDb { instance.constant (4),
                                                                   instance.constant (5) },
          releaseMilliseconds { instance.constant (6), instance.constant (7) },
          inputGainDb { 0, instance.constant (8) }, meterOff (instance.isOn (9))
    {
    }

    void update (const Inputs& inputs)
    {
        limiter.tune ({ .thresholdDb = thresholdDb.at (inputs[0]),
                        .link = inputs[1],
                        .inputGainDb = inputGainDb.at (inputs[3]),
                        .releaseMilliseconds = releaseMilliseconds.at (inputs[2]) });
    }

    void process (StereoChannels samples, int count) { limiter.process (samples, count); }

    std::optional<double> meter() const
    {
        return meterOff ? std::nullopt : std::optional (dbToGain (limiter.gainDb()));
    }

    int latency() const { return limiter.latency(); }

private:
    struct Range
    {
        double at (double input) const { return finiteOrZero (from + (to - from) * input); }

        double from, to;
    };

    bridges::Limiter limiter;
    Range thresholdDb, releaseMilliseconds, inputGainDb;
    bool meterOff;
};

// For listening to a wrapper alone.
struct EmptyCore
{
    EmptyCore (const ClipperInstance&, CoreRate) {}

    void update (const Inputs&) {}
    void process (StereoChannels, int) {}
    std::optional<double> meter() const { return {}; }
    int latency() const { return 0; }
};

using BlockFunction = bridges::Oversampler::BlockFunction;

struct NoWrapper
{
    NoWrapper (const ClipperInstance&, BlockFunction function) : process (std::move (function)) {}

    static CoreRate rateFor (const ClipperInstance& instance)
    {
        return { instance.sampleRate, instance.factor() };
    }
    int latency() const { return 0; }

    BlockFunction process;
};

struct OversamplerWrapper : bridges::Oversampler
{
    OversamplerWrapper (const ClipperInstance& instance, BlockFunction function)
        : Oversampler (instance.longestBlock(), instance.factor(), std::move (function))
    {
    }

    static CoreRate rateFor (const ClipperInstance& instance)
    {
        return raisedRate (instance, instance.factor());
    }
};

template <bool batched>
struct FirWrapper : FirClipperForm
{
    FirWrapper (const ClipperInstance& instance, BlockFunction function)
        : FirClipperForm (instance.pool, settingsOf (instance), instance.samples[0].all(),
                          std::move (function))
    {
    }

    static FirFormSettings settingsOf (const ClipperInstance& instance)
    {
        return { .blockLength = instance.longestBlock(),
                 .factor = instance.factor(),
                 .batchLength = batched ? instance.integer (11) : 0,
                 .singlePhase = instance.isOn (16) };
    }

    static CoreRate rateFor (const ClipperInstance& instance)
    {
        return raisedRate (instance, factorFor (settingsOf (instance), instance.samples[0].all()));
    }
};

template <typename Core, typename Wrapper>
class Algorithm final : public ClipperAlgorithm
{
public:
    explicit Algorithm (const ClipperInstance& instance)
        : core (instance, Wrapper::rateFor (instance)),
          wrapper (instance, [this] (StereoChannels samples, int count) { core.process (samples, count); }),
          clamps (instance.isOn (10) && ! std::is_same_v<Core, EmptyCore>)
    {
    }

    void update (const Inputs& inputs) override { core.update (inputs); }
    std::optional<double> meter() const override { return core.meter(); }
    int latency() const override { return wrapper.latency() + core.latency(); }

    void process (StereoChannels samples, int count) override
    {
        wrapper.process (samples, count);
        if (clamps)
            for (auto* side : samples)
                for (auto& sample : std::span (side, std::size_t (count)))
                    sample = std::clamp (sample, -1.0, 1.0);
    }

private:
    Core core;
    Wrapper wrapper;
    bool clamps;
};

template <typename Core, typename Wrapper>
constexpr ClipperAlgorithmEntry row (std::string_view key)
{
    const auto make = [] (const ClipperInstance& instance) -> std::unique_ptr<ClipperAlgorithm>
    { return orOutOfMemory ([&] { return std::make_unique<Algorithm<Core, Wrapper>> (instance); }); };
    return { key, make, std::is_base_of_v<FirClipperForm, Wrapper> };
}

using DirectFir = FirWrapper<false>;
using BatchedFir = FirWrapper<true>;

constexpr ClipperAlgorithmEntry kAlgorithms[] {
    row<LimiterCore, NoWrapper> ("brundalim"),
    row<ClipperCore, OversamplerWrapper> ("basicclipper"),
    row<ClipperCore, DirectFir> ("basicclipperfir"),
    row<LimiterCore, DirectFir> ("brundalimfir"),
    row<ClipperCore, BatchedFir> ("basicclipperfirz"),
    row<LimiterCore, BatchedFir> ("brundalimfirz"),
    row<EmptyCore, DirectFir> ("test"),
    { "basicterra", nullptr },
};
} // namespace

int ClipperInstance::integer (int number) const
{
    return saturatedInteger (constant (number));
}

const ClipperAlgorithmEntry& findClipperAlgorithm (std::string_view key)
{
    return findByKey (kAlgorithms, key);
}
} // namespace vorlan
