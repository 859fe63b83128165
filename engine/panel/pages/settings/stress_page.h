// A stress test: while it is shown, it loads one program after another.
#pragma once

#include "engine/panel/pages/page.h"

namespace vorlan
{
class StressPage final : public Page
{
public:
    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    int stressPeriod = 10;  // cycles of this page from one load to the next
    int stressCycle = 2000; // beyond this program the walk starts again with 1
    int stressCountdown = 10;
};
} // namespace vorlan
