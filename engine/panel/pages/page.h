// What every page of the panel is.
#pragma once

#include "engine/panel/pages/page_context.h"

namespace vorlan
{
// A page lives as long as the panel and keeps its own state. Both calls come from the cycle, under the page
// lock, and may throw: a set-up that has thrown is tried again, and `handle` doesn't run until it succeeds.
class Page
{
public:
    virtual ~Page() = default;

    // In the first cycle on the page and after `redraw`, on a blanked page area: writes what never changes,
    // creates the fields and fills them from the engine.
    virtual void setUp (PageContext& context) = 0;

    // In every cycle: draws what changes, and acts on this cycle's press.
    virtual void handle (PageContext& context) = 0;
};
} // namespace vorlan
