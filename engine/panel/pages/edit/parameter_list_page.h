// The parameter list page: the order of the sixteen PRMs, and which of them the program pages show.
#pragma once

#include "engine/panel/pages/page.h"

#include <optional>

namespace vorlan
{
// The selected PRM is moved by the hot spots, or by dragging its line.
class ParameterListPage final : public Page
{
public:
    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    struct Point
    {
        std::int64_t x = 0, y = 0;
    };

    void handleColumn (PageContext& context, bool shown);
    void handleOrder (PageContext& context);
    void handleVisibility (PageContext& context);
    Point wayDragged (const CycleInput& input) const;

    std::optional<Point> dragAnchor; // while a line is held: where the drag began or last acted
};
} // namespace vorlan
