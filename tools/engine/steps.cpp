// The table of the console program's steps.
#include "tools/engine/audio_steps.h"
#include "tools/engine/panel_steps.h"

namespace vorlan::console
{
std::span<const Step> steps()
{
    static constexpr Step table[] {
        { "--load", "NAME", "loads an item of the first add-on menu, such as \"Pre X1\"", 1, 1, loadProgram,
          false },
        { "--process", "IN.wav OUT.wav", "plays a file at its own rate, and takes the latency off", 2, 2,
          processFile, false },
        { "--show", "", "prints the panel's page number and its screen", 0, 0, showScreen },
        { "--press", "COLUMN ROW", "presses a cell; both count from 0", 2, 2, pressCell },
        { "--drag", "COLUMN ROW DX DY", "presses it and moves the pointer; up is a negative DY", 4, 4,
          dragCell },
        { "--keys", "TEXT", "types it; \\r is Return and \\b Backspace", 1, 1, typeKeys },
        { "--request", "N", "sends a program request", 1, 1, requestProgram },
        { "--menu", "N", "prints a pop-up menu: index, parent, text", 1, 1, printMenu },
        { "--choose", "N TEXT", "chooses from that menu, and prints the answer", 2, 2, chooseFromMenu },
        { "--cycles", "N", "runs that many cycles of the panel", 1, 1, runCycles },
        { "--get", "TYPE ID [A [B]]", "prints a variable; TYPE is b, i, l, h, d or s", 2, 4, getVariable },
        { "--set", "TYPE ID VALUE [A [B]]", "writes one", 3, 5, setVariable },
    };
    return table;
}
} // namespace vorlan::console
