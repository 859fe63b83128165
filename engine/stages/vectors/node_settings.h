// What a vector node is built from.
#pragma once

#include "engine/convolution/sync_bus/sync_bus_bank.h"
#include "engine/stages/controls/change_watch.h"
#include "engine/stages/controls/control.h"

#include <optional>

namespace vorlan
{
struct StretchSettings
{
    int fadeMicroseconds = 0, fadeCurve = -1; // the fade-out of a stretched kernel: a type of makeFadeCurve
    int tailMicroseconds = 0;                 // cut from its end
};

// The same for all nodes of a tree.
struct NodeContext
{
    CoreRef<CorePool> pool;
    SignalTableRef signals;
    CoreRef<SyncBusBank> bank = {}; // may be empty
    int rate = 44100;               // of the inputs
    StretchSettings stretch = {};
};

// How the two inputs around a position share the output. Any other number silences both.
enum class SwitchMode : int
{
    linear,
    nearest,
    lower,
    upper
};

struct VectorNodeSettings
{
    struct Input
    {
        double position = 0; // WEIGHT
        double busWeight = 0;
    };

    // One for each input, also of an inner node.
    EngineVector<Input> inputs = {};

    // With a source it picks a position between the inputs; without, all inputs are summed.
    std::optional<CoreString> source = {};
    std::optional<double> minimum = {}, maximum = {}; // else the least and the greatest position
    SwitchMode switchMode = SwitchMode::linear;

    // The signal that gets the bus weight at the position. Equal bounds switch it off.
    std::optional<CoreString> busSource = {};
    double busMinimum = 0, busMaximum = 1;

    double liquidFactor = 0; // LIQUIDFACTOR / 100; it is held within 0.01 to 0.99
    CoreString liquidSource = "ON";
    double gainPadFactor = 1; // a gain, not dB
    CoreString gainPadSource = "ON";
    std::optional<CoreString> gainSource = {};
    double panFactor = 0; // PANFACTOR / 90
    CoreString panSource = {};

    // GAINLIMITER makes normaliseGains work on this leaf; GAINHANDLE is the minimum unless given.
    std::optional<double> limiterMix = {}, gainHandle = {};

    int syncBus = -1, syncChannel = -1;
    bool forcePositive = false;

    // The node works at every nth tick, and ticks the children that are not heard at every nth of those.
    // 0 or less is off.
    int divider = -1, childDivider = -1;

    // Of the two length sets, in samples; negative when not given.
    std::array<int, 2> lengths { -1, -1 }, fadeOuts { -1, -1 };
    int fadeInCurve = -1, fadeOutCurve = -1; // types of makeFadeCurve
};
} // namespace vorlan
