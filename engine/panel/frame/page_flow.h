// Which page is shown and which comes next: where the cycle, the batch thread and the load actions meet.
#pragma once

#include "engine/panel/page_table.h"
#include "engine/runtime/threads/locks.h"

namespace vorlan
{
class PageFlow
{
public:
    // The panel's main lock. It guards the pages with all that they use, and the engine's batch store while
    // the panel is at rest. A cycle holds it throughout; the batch thread only takes it for its last step.
    CoreLock pageLock;

    // Under the lock.
    PageNumber nextPage() const { return next; }
    bool enterNextPage(); // true when that is another page
    void goTo (PageNumber page);

    bool isBatchDone() const { return batchDone; }
    void finishBatch (PageNumber page);
    void batchWasReported();

    // Any thread, with or without the lock.
    PageNumber currentPage() const { return current; }
    bool isBusy() const { return busy; }
    bool isClosed() const { return closed; }
    void close();

    // Without the lock. Somebody else may have made the panel busy again by the time that it returns.
    void waitForRestOrClose() { restOrClose.wait(); }

private:
    void publishBusy();

    std::atomic<PageNumber> current { PageNumber::boot };
    PageNumber next = PageNumber::boot;
    bool batchDone = false; // and not yet reported

    std::atomic<bool> busy { true }, closed { false };
    SharedEvent restOrClose;
};
} // namespace vorlan
