// Fourth-order Linkwitz-Riley filters for a stereo signal, one frame at a time.
#pragma once

namespace orvanthelium
{
// The highest cutoff that any filter is given lies just below 0.49 of the sample rate.
float usableCutoff (float cutoffHz, double sampleRate);

// Four single-precision values in one register. A stereo frame is left, right, left, right, so that a
// crossover can run its low-pass in one half and its high-pass in the other.
using Frame = float __attribute__ ((vector_size (16)));

template <typename Sample>
Frame frameOf (Sample left, Sample right)
{
    return Frame { float (left), float (right), float (left), float (right) };
}

// A second-order Butterworth state-variable filter with trapezoidal integrators. Its operations and their
// order are those of juce::dsp::LinkwitzRileyFilter<float>, so the two agree to the last bit.
class ButterworthSection
{
public:
    struct Outputs
    {
        Frame low, high, all;
    };

    void setCutoff (float cutoffHz, double sampleRate);

    Outputs process (Frame input)
    {
        const auto high = (input - feedback * bandState - lowState) * normaliser;
        const auto band = gain * high + bandState;
        const auto low = gain * band + lowState;
        bandState = gain * high + band;
        lowState = gain * band + low;
        return { low, high, low - damping * band + high };
    }

    // After each block: a state that has died away becomes exactly zero.
    void snapToZero();

private:
    static constexpr float damping = 1.41421356f;

    float gain = 0, feedback = 0, normaliser = 0;
    Frame bandState {}, lowState {};
};

// A low-pass and a high-pass at one cutoff. Their sum is a section's all-pass output at that cutoff.
class LinkwitzRileyCrossover
{
public:
    struct Halves
    {
        Frame low, high;
    };

    void setCutoff (float cutoffHz, double sampleRate);

    Halves process (Frame input)
    {
        const auto once = first.process (input);
        const auto twice = second.process (__builtin_shufflevector (once.low, once.high, 0, 1, 6, 7));
        return { __builtin_shufflevector (twice.low, twice.low, 0, 1, 0, 1),
                 __builtin_shufflevector (twice.high, twice.high, 2, 3, 2, 3) };
    }

    void snapToZero();

private:
    ButterworthSection first, second;
};
} // namespace orvanthelium
