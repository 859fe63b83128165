// A panel whose cycles the test runs itself.
#pragma once

#include "platform/clock.h"
#include "tests/engine/panel/panel_doubles.h"

namespace test
{
// Whoever derives from it builds the panel, and destroys it before its core.
struct PanelDriver
{
    void cycle (int count = 1)
    {
        for (int i = 0; i < count; ++i)
            panel->update (false);
    }

    // Cycles until the panel is at rest, and gives the pages that it has passed.
    std::vector<int> settle()
    {
        std::vector<int> pages;
        for (const platform::Deadline deadline (30'000); deadline.millisecondsLeft() > 0;)
        {
            cycle();
            if (pages.empty() || pages.back() != page())
                pages.push_back (page());
            if (! panel->isBusy())
                return pages;
            if (isBatchPage (panel->currentPage()))
                platform::sleepMilliseconds (1);
        }

        throw std::runtime_error ("the panel stays busy");
    }

    int page() const { return int (panel->currentPage()); }

    template <typename Payload>
    void send (const Payload& payload, std::int32_t eventTag = PanelEvent::kAnyTag)
    {
        panel->eventQueue().push (PanelEvent::of (payload, eventTag));
    }

    // The cycle of the press, and the one in which it takes effect.
    void press (std::int16_t column, std::int16_t row)
    {
        send (PressEvent { column, row });
        cycle (2);
    }

    Lines screen (std::int64_t milliseconds = 0) const
    {
        auto grid = panel->buildCellGrid();
        panel->fillCellGrid (grid, milliseconds);
        return cellGridText (grid);
    }

    FakeHost host;
    std::optional<CoreDsif> panel;
};
} // namespace test
