// One step of the console program's command line, and what it gets to work with.
#pragma once

#include "tools/engine/panel_operator.h"

#include <iosfwd>

namespace vorlan::console
{
using Words = std::span<const std::string>;

struct Session
{
    RunningEngine& engine;
    std::ostream& out;
    std::optional<PanelOperator> panel = {}; // there throughout a run of steps that work the panel
};

// A step that fails throws a CoreAnsx of one line.
struct Step
{
    std::string_view option;
    std::string_view arguments, purpose; // for the usage text
    int fewestArguments, mostArguments;  // those beyond the fewest end at the next option
    void (*run) (Session&, Words arguments);
    bool worksPanel = true; // the others leave the cycles to the controller
};

// All that there are.
std::span<const Step> steps();
} // namespace vorlan::console
