// The table of the console program's steps.
#include "tools/engine/audio_steps.h"

namespace vorlan::console
{
std::span<const Step> steps()
{
    static constexpr Step table[] {
        { "--load", "NAME", "loads an item of the first add-on menu, such as \"Pre X1\"", 1, 1, loadProgram },
        { "--process", "IN.wav OUT.wav", "runs a file through the engine, and takes the latency off", 2, 2,
          processFile },
    };
    return table;
}
} // namespace vorlan::console
