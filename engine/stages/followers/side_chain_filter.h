// What an envelope follower's input passes: up to four high-pass stages, or a tilt of 3 dB per octave.
#pragma once

#include <array>
#include <span>

namespace vorlan
{
class SideChainFilter
{
public:
    explicit SideChainFilter (bool isTilt = false) : tilted (isTilt) {}

    // One stage for every two orders. The frequency is a fraction of the sample rate, held within 0 to 0.49.
    void setHighPass (double frequency, int order);

    void process (std::span<double> samples);

private:
    struct Stage
    {
        double lastInput = 0, lastOutput = 0;
    };

    double highPass (double x);
    double tilt (double x);

    std::array<Stage, 4> stages;
    int stageCount = 0;
    double feedback = 1, gain = 1;

    bool tilted;
    std::array<double, 4> tiltState {}; // the last stays 0
};
} // namespace vorlan
