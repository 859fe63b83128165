// CLIPPER and INPUTCLIPPER: a waveshaper around a saturation curve.
#pragma once

#include "engine/stages/clipping/saturation_curves.h"
#include "engine/stages/vectors/raw_vector_node.h"

namespace vorlan
{
// CHANNELTYPE. Any other number is both.
enum class ClippedChannels : int
{
    both,
    first,
    second
};

struct ClipperSettings
{
    CoreString threshold = {}, range = {}, a = {}, b = {}; // sources
    CoreString curve = {};                                 // FUN
    double inputAdjustDb = 0;
    double ceilingDb = 1000; // no ceiling from 6.02 dB up
    bool unfolding = false;
    Asymmetry asymmetry = Asymmetry::none;
    TransferMode mode = TransferMode::thresholdKnee;
    ClippedChannels channels = ClippedChannels::both;
};

// `refresh`, `update` and the process calls are for the audio thread. No two calls overlap.
class Clipper
{
public:
    explicit Clipper (const SignalTableRef&);
    Clipper (const Clipper&) = delete;

    // It holds the raw node, until the next configure or clear.
    void configure (ClipperSettings, CoreRef<RawVectorNode> sampledSource = {});

    // An inactive clipper passes everything.
    void clear();

    // Builds the curve "sampled" from the raw node, if there is one; the mode is `direct` then.
    void applySampledSource();

    bool isActive() const { return active; }
    const ClipperSettings& settings() const { return kept; }

    // Follows its four Controls; or these values, from -1 to 1, in their place.
    void refresh();
    void update (double threshold, double range, double a, double b);

    // Channel 0 or 1, in place.
    void process (std::span<double> samples, int channel)
    {
        if (auto& state = channels[channel]; state.shape != nullptr)
            state.shape (transfer, samples, state.hint);
    }

    void processSample (double& sample, int channel) { process ({ &sample, 1 }, channel); }

private:
    struct Channel
    {
        SaturationCurve::ShapeBlock shape = nullptr;
        int hint = 0;
    };

    void selectMode (TransferMode);

    ClipperSettings kept;
    bool active = false;
    Control thresholdControl, rangeControl, controlA, controlB;
    ChangeWatch<2> lastLevels, lastShapes;

    const SaturationCurve* curve;
    CoreRef<RawVectorNode> sampledSource;
    LevelCurve levelCurve;

    Transfer transfer;
    std::array<Channel, 2> channels;
};
} // namespace vorlan
