// Fades from one signal to another and back, along an S-curve that is too smooth to click.
#pragma once

#include <algorithm>
#include <cstddef>
#include <span>

namespace orvanthelium
{
// In samples: the 10 ms over which a switch fades, also a band's solo or mute.
inline std::size_t switchFadeLength (double sampleRate)
{
    return std::size_t (sampleRate * 0.01);
}

// The two signals are called *off* and *on*, as for a switch. The caller provides both while neither is heard
// alone.
class Fade
{
public:
    explicit Fade (bool startsOn = false) : towardsOn (startsOn), position (startsOn) {}

    // Also finishes the fade.
    void prepare (std::size_t fadeLength)
    {
        length = fadeLength;
        finish();
    }

    // Turns around where it is.
    void moveTo (bool on) { towardsOn = on; }

    void restartFromOff()
    {
        towardsOn = true;
        position = 0;
    }

    void finish() { position = towardsOn ? length : 0; }

    bool isOff() const { return ! towardsOn && position == 0; }
    bool isOn() const { return towardsOn && position == length; }

    // The share of the on signal in the sample with this index, counted from the latest `advance`.
    double weightAt (std::size_t index) const
    {
        const auto x = double (positionAfter (index + 1)) / double (length);
        return x * x * (3 - 2 * x);
    }

    // The output may be either of the signals.
    template <typename Sample>
    void mix (std::span<Sample> off, std::span<Sample> on, std::span<Sample> output) const
    {
        for (std::size_t i = 0; i < output.size(); ++i)
        {
            const auto weight = Sample (weightAt (i));
            output[i] = (1 - weight) * off[i] + weight * on[i];
        }
    }

    void advance (std::size_t count) { position = positionAfter (count); }

private:
    std::size_t positionAfter (std::size_t count) const
    {
        return towardsOn ? std::min (position + count, length) : position - std::min (position, count);
    }

    bool towardsOn;
    std::size_t length = 1, position;
};
} // namespace orvanthelium
