// One step of the console program's command line, and what it gets to work with.
#pragma once

#include "tools/engine/running_engine.h"

#include <iosfwd>

namespace vorlan::console
{
using Words = std::span<const std::string>;

struct Session
{
    RunningEngine& engine;
    std::ostream& out;
};

// A step that fails throws a CoreAnsx of one line.
struct Step
{
    std::string_view option;
    std::string_view arguments, purpose; // for the usage text
    int fewestArguments, mostArguments;  // those beyond the fewest end at the next option
    void (*run) (Session&, Words arguments);
};

// All that there are.
std::span<const Step> steps();
} // namespace vorlan::console
