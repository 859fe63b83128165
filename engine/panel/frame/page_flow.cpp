// Which page is shown and which comes next.
#include "engine/panel/frame/page_flow.h"

namespace vorlan
{
namespace
{
bool keepsPanelBusy (PageNumber page)
{
    return page == PageNumber::boot || page == PageNumber::reload || isBatchPage (page);
}
} // namespace

bool PageFlow::enterNextPage()
{
    const auto changed = current.exchange (next) != next;
    publishBusy();
    return changed;
}

void PageFlow::goTo (PageNumber page)
{
    next = page;
    publishBusy();
}

void PageFlow::finishBatch (PageNumber page)
{
    batchDone = true;
    goTo (page);
}

void PageFlow::batchWasReported()
{
    batchDone = false;
    publishBusy();
}

void PageFlow::close()
{
    closed = true;
    restOrClose.signal();
}

void PageFlow::publishBusy()
{
    const auto isBusyNow = batchDone || keepsPanelBusy (current) || keepsPanelBusy (next);
    if (busy.exchange (isBusyNow) == isBusyNow)
        return;

    if (isBusyNow)
        restOrClose.reset();

    // `close` takes no lock, so the reset may have swallowed its signal.
    if (! isBusyNow || closed)
        restOrClose.signal();
}
} // namespace vorlan
