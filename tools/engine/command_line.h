// The console program: opens an engine on a folder, and runs the steps that its command line names.
#pragma once

#include "tools/engine/step.h"

namespace vorlan::console
{
// The words are UTF-8, without the program's name. Returns the exit code: 1 after one line on `errors`.
int runCommandLine (Words words, std::ostream& out, std::ostream& errors);
} // namespace vorlan::console
