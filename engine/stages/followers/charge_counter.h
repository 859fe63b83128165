// Counts how long an envelope has been rising and falling.
#pragma once

#include <cstdint>

namespace vorlan
{
// Runs are counted in samples. One that is no longer than its minimum is a ripple, and doesn't end the
// opposite run.
struct ChargeCounter
{
    void count (bool risesNow)
    {
        if (risesNow)
            countAttack();
        else
            countRelease();
        rising = risesNow;
    }

    bool rising = false;
    std::int64_t attackRun = 0, releaseRun = 0, chargeCount = 0;
    std::int64_t minChargeAttack = 0, minChargeRelease = 0;

private:
    void countAttack()
    {
        if (rising)
            ++attackRun;
        else if (releaseRun > minChargeRelease)
            attackRun = 0;

        if (attackRun > minChargeAttack)
            chargeCount = attackRun;
        else if (releaseRun < minChargeRelease)
            ++chargeCount;
    }

    void countRelease()
    {
        if (! rising)
            ++releaseRun;
        else if (attackRun > minChargeAttack)
            releaseRun = 0;

        if (releaseRun < minChargeRelease)
            ++chargeCount;
    }
};
} // namespace vorlan
