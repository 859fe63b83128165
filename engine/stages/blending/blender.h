// A stage that runs one stereo tool, with two modulated parameters.
#pragma once

#include "engine/stages/blending/stereo_tools.h"
#include "engine/stages/controls/change_watch.h"
#include "engine/stages/controls/control.h"

namespace vorlan
{
struct BlenderSettings
{
    CoreString a = {}, b = {};
    CoreString tool = {}; // a key of the StereoToolTable
};

// A disabled one, as it is at first, lets samples pass. Its owner keeps `set` and `disable` away from the
// rest, which is for the audio thread.
class Blender
{
public:
    explicit Blender (const SignalTableRef& signals);

    // Enables and updates it.
    void set (const BlenderSettings& newSettings);
    void disable() { enabled = false; }

    void update();

    void processFrame (double& left, double& right) const { process ({ &left, 1 }, { &right, 1 }); }

    // Both of one length.
    void process (std::span<double> left, std::span<double> right) const
    {
        if (enabled)
            tool->form (coefficients, left.data(), right.data(), left.size());
    }

    bool isEnabled() const { return enabled; }
    const BlenderSettings& settings() const { return current; }
    std::string_view toolKey() const { return tool->key; }

private:
    BlenderSettings current;
    Control controlA, controlB;
    const StereoTool* tool;
    ChangeWatch<2> parameters;
    StereoCoefficients coefficients;
    bool enabled = false;
};
} // namespace vorlan
