// A stage that runs one stereo tool, with two modulated parameters.
#include "engine/stages/blending/blender.h"

#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
Blender::Blender (const SignalTableRef& signals)
    : controlA (signals), controlB (signals), tool (&StereoToolTable::entries().front())
{
}

void Blender::set (const BlenderSettings& newSettings)
{
    current = newSettings;
    controlA.assign (current.a);
    controlB.assign (current.b);
    tool = &StereoToolTable::find (current.tool);

    enabled = true;
    parameters.forget();
    update();
}

void Blender::update()
{
    const auto a = controlA.value(), b = controlB.value();
    if (! enabled || ! parameters.changed (a, b))
        return;

    // Parameters far outside their range overflow the gain laws.
    const auto [c0, c1, c2, c3] = tool->mapping (bipolarToUnipolar (a), bipolarToUnipolar (b));
    coefficients = { finiteOrZero (c0), finiteOrZero (c1), finiteOrZero (c2), finiteOrZero (c3) };
}
} // namespace vorlan
