// Works the panel of a running engine as a user at the host's editor would: for the console program and
// tests.
#pragma once

#include "tools/engine/running_engine.h"

#include <string>

namespace vorlan
{
// While it lives it holds the controller's lock and makes the cycles itself, so that no other comes between.
// Events, pointer and menu entries go through the property port. Columns and rows count from 0.
class PanelOperator
{
public:
    explicit PanelOperator (RunningEngine& runningEngine);

    // Each of these ends with `settle`. A press is released after one cycle; a drag moves the pointer from
    // (0, 0) after the first cycle and is released after the second. Up is a negative y.
    void press (int column, int row);
    void drag (int column, int row, std::int32_t x, std::int32_t y);
    void type (std::string_view keys);
    void request (std::int32_t program);
    bool choose (int menu, std::string_view text);

    // Cycles until the panel is not busy, and three more. It throws after 10 s.
    void settle();

    // These don't settle.
    void cycle (int count = 1);
    void send (const PanelEvent& event);
    void setPointer (std::int32_t x, std::int32_t y, bool down);

    int page() const { return int (engine.panel().currentPage()); }

    // The text form, strip included, at a time when blinking cells are lit.
    std::vector<std::string> screen() const;

    // The entries last published: "index parent text".
    std::vector<std::string> menu (int index) const;

private:
    void pressDown (int column, int row);
    void cycleWhileBusy();

    RunningEngine& engine;
    const CoreLock::Hold noOtherCycles;
};
} // namespace vorlan
