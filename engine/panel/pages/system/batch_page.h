// The page that a batch runs on, and the one that leads a load action's batch there.
#pragma once

#include "engine/panel/pages/page.h"

namespace vorlan
{
// Wakes the batch thread and shows its progress. The thread chooses the next page.
class BatchPage final : public Page
{
public:
    explicit BatchPage (PageNumber pageNumber) : number (pageNumber) {}

    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    const PageNumber number;
};

// Shown for one cycle.
class ReloadPage final : public Page
{
public:
    void setUp (PageContext& context) override;
    void handle (PageContext&) override {}
};
} // namespace vorlan
