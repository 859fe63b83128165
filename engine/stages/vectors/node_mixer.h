// A node's gains, pan and liquid smoothing, and the test whether it has to mix at all.
#pragma once

#include "engine/stages/vectors/kernel_mixing.h"
#include "engine/stages/vectors/vector_axis.h"

namespace vorlan
{
// One-pole smoothing: each mix keeps the share h of the old output and adds 1 - h of the target. Once nothing
// has changed for so long that no old content is left, the node has converged and mixes no more.
class NodeMixer
{
public:
    NodeMixer (const SignalTableRef&, const VectorNodeSettings&);

    // For the Controls' present values: the next step towards the target, and all the way at once.
    MixParameters nextStep (const AxisChoice& choice) const { return parametersFor (choice, liquid()); }
    MixParameters wholeTarget (const AxisChoice& choice) const { return parametersFor (choice, 0); }

    // Notes the step, and says whether it has to be mixed.
    bool advance (const MixParameters& step, bool inputsAtRest);

    // The target has been mixed: that step will change nothing.
    void markConverged (const MixParameters& step);

    // Makes the node mix again after a change that the parameters don't show.
    void restart() { lastStep.reset(); }

    bool isConverged() const { return converged; }
    bool isPanned() const { return panFactor > 0; }

    double normGain = 1;

private:
    double liquid() const;
    MixParameters parametersFor (const AxisChoice&, double liquid) const;

    Control liquidControl, gainPadControl, gainControl, panControl;
    double liquidFactor, gainPadFactor, panFactor;

    std::optional<MixParameters> lastStep;
    double residual = 1; // what is left of the output from before the last change
    bool converged = false;
};
} // namespace vorlan
