// The block algorithms that an EXTERNAL stage can run: a clipper, a limiter or nothing, at a raised rate.
#pragma once

#include "bridges/effects/stereo_channels.h"
#include "engine/convolution/scheme/sample_array.h"
#include "engine/stages/controls/change_watch.h"
#include "engine/stages/controls/control.h"

#include <memory>
#include <optional>

namespace vorlan
{
// What a stage has loaded for its algorithm.
struct ClipperInstance
{
    CoreRef<CorePool> pool;
    SignalTableRef signals;
    int sampleRate = 0;
    std::array<double, 16> constants {};
    std::array<SampleArray, 2> samples {}; // the first is the kernel of a FIR form
    std::array<CoreBuffer, 2> documents {};
    std::array<CoreString, 2> texts {}; // the first is the curve of a clipper

    // CONSTn, counted from 1: as it is, cut to an integer, and as a switch.
    double constant (int number) const { return constants[number - 1]; }
    int integer (int number) const;
    bool isOn (int number) const { return integer (number) != 0; }

    int blockLength() const { return integer (1); }
    int factor() const { return integer (2); }

    // A stage with blocks of one frame gathers nothing, and hands on many frames at a time to save calls.
    int longestBlock() const { return blockLength() == 1 ? 64 : blockLength(); }
};

// Only construction and destruction touch the heap.
class ClipperAlgorithm
{
public:
    using Inputs = std::array<double, 8>; // 0 to 1

    virtual ~ClipperAlgorithm() = default;

    virtual void update (const Inputs&) = 0;

    // The gain that a limiter applies at present.
    virtual std::optional<double> meter() const = 0;

    // In place, at most the longest block. The result does not depend on how the signal is cut up.
    virtual void process (bridges::StereoChannels, int count) = 0;

    // In frames, without those that the stage gathers.
    virtual int latency() const = 0;
};

struct ClipperAlgorithmEntry
{
    std::string_view key;

    // Throws CoreAnsx when memory is short. Null for the algorithm that does nothing.
    std::unique_ptr<ClipperAlgorithm> (*make) (const ClipperInstance&);

    bool isFirForm = false;
};

// An unknown key gives "brundalim".
const ClipperAlgorithmEntry& findClipperAlgorithm (std::string_view key);
} // namespace vorlan
