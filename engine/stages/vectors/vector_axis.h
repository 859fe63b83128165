// A node's vector axis: which two inputs lie around the position, and how much each of them counts.
#pragma once

#include "engine/runtime/numbers/search_tree.h"
#include "engine/stages/vectors/node_settings.h"

namespace vorlan
{
struct AxisChoice
{
    int lowerIndex = 0, upperIndex = -1; // -1 where there is none
    double lowerWeight = 1, upperWeight = 0;

    bool isHeard (int input) const
    {
        return (input == lowerIndex && lowerWeight > 0) || (input == upperIndex && upperWeight > 0);
    }
};

class VectorAxis
{
public:
    // The settings have their minimum and maximum.
    VectorAxis (const SignalTableRef&, const VectorNodeSettings&);
    VectorAxis (const VectorAxis&) = delete;

    // Chooses anew when the position has moved, and publishes the bus value.
    void update();

    const AxisChoice& choice() const { return chosen; }

private:
    void choose (double position);

    SignalTableRef signals;
    Control vectorControl;
    EngineVector<SearchTreeEntry> positions; // their values are the bus weights
    const SearchTreeEntry* tree = nullptr;
    SwitchMode switchMode;

    Signal busSignal = Signal::off;
    double busMinimum, busScale = 0, busValue = 0;

    ChangeWatch<> lastPosition;
    AxisChoice chosen;
};
} // namespace vorlan
