// The timer resolution on Windows, which counts the requests itself.
#include "platform/timer_resolution.h"

#include <windows.h>

#include <mmsystem.h>

namespace platform
{
FineTimerResolution::FineTimerResolution() noexcept
{
    timeBeginPeriod (1);
}

FineTimerResolution::~FineTimerResolution()
{
    timeEndPeriod (1);
}
} // namespace platform
