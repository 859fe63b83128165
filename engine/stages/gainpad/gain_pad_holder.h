// The stereo gain of a program that has no kernels: a product of modulated factors.
#pragma once

#include "engine/stages/controls/control.h"

namespace vorlan
{
// Moves the gain from 1 to its factor as its source goes from OFF to ON.
struct GainPadItem
{
    double factor = 1; // linear
    CoreString source = "ON";
};

struct GainPadSettings
{
    bool mute = false, muteLeft = false, muteRight = false;
    EngineVector<GainPadItem> items = {};
};

// Its owner keeps `configure` away from the rest, which is for the audio thread.
class GainPadHolder
{
public:
    explicit GainPadHolder (SignalTableRef signalTable) : signals (std::move (signalTable)) {}

    // Replaces all items. Both gains are 1 until the next update.
    void configure (const GainPadSettings& newSettings);
    void update();

    const GainPadSettings& settings() const { return current; }
    double leftGain() const { return left; }
    double rightGain() const { return right; }

private:
    struct Pad
    {
        double factor;
        Control amount;
    };

    SignalTableRef signals;
    GainPadSettings current;
    EngineVector<Pad> pads;
    double left = 1, right = 1;
};
} // namespace vorlan
