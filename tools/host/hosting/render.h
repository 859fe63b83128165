// Runs a file through a prepared module.
#pragma once

#include "tools/host/hosting/hosted_module.h"
#include "tools/host/wave_file.h"

#include <functional>

namespace host
{
// The output has the input's length and lies exactly over it: the module's latency is taken out.
// `progress` hears of every tenth that is done, in percent.
void render (HostedModule& module, WaveInput& input, WaveOutput& output,
             const std::function<void (int)>& progress);
} // namespace host
