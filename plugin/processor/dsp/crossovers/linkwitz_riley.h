// Fourth-order Linkwitz-Riley filters for a stereo signal, one frame at a time.
#pragma once

namespace orvanthelium
{
// Limits a cutoff to just below 0.49 of the sample rate.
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
// order are those of juce::dsp::LinkwitzRileyFilter<float>, so on SSE2 the two agree to the last bit. The
// fused multiply-adds of AVX2 round differently.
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

    void clear() { bandState = lowState = Frame {}; }

    // After each block: a state that has died away becomes exactly zero.
    void snapToZero();

    // Takes the register's lanes from two sections: 0 to 3 are the first one's, 4 to 7 the second's.
    template <int... lanes>
    static ButterworthSection fromLanes (const ButterworthSection& first, const ButterworthSection& second)
    {
        ButterworthSection result;
        for (auto value :
             { &ButterworthSection::gain, &ButterworthSection::feedback, &ButterworthSection::normaliser,
               &ButterworthSection::bandState, &ButterworthSection::lowState })
            result.*value = __builtin_shufflevector (first.*value, second.*value, lanes...);
        return result;
    }

private:
    static constexpr float damping = 1.41421356f;

    Frame gain {}, feedback {}, normaliser {};
    Frame bandState {}, lowState {};
};

// Two equal sections in a row make a fourth-order filter.
struct SectionPair
{
    void setCutoff (float cutoffHz, double sampleRate);
    void clear();
    void snapToZero();

    ButterworthSection first, second;
};

// A low-pass and a high-pass at one cutoff. Their sum is a section's all-pass output at that cutoff.
struct LinkwitzRileyCrossover : SectionPair
{
    // The low band is in the first half of the frame, the high band in the second.
    Frame process (Frame input)
    {
        const auto once = first.process (input);
        const auto twice = second.process (__builtin_shufflevector (once.low, once.high, 0, 1, 6, 7));
        return __builtin_shufflevector (twice.low, twice.high, 0, 1, 6, 7);
    }
};

// The low or the high band of a crossover's output, copied to both halves of a frame.
inline Frame lowOf (Frame bands)
{
    return __builtin_shufflevector (bands, bands, 0, 1, 0, 1);
}

inline Frame highOf (Frame bands)
{
    return __builtin_shufflevector (bands, bands, 2, 3, 2, 3);
}

// The high-pass alone, for a frame of four different channels.
struct LinkwitzRileyHighpass : SectionPair
{
    Frame process (Frame input) { return second.process (first.process (input).high).high; }
};
} // namespace orvanthelium
