// Linux has timers of high resolution: there is nothing to ask for.
#include "platform/timer_resolution.h"

namespace platform
{
FineTimerResolution::FineTimerResolution() noexcept = default;
FineTimerResolution::~FineTimerResolution() = default;
} // namespace platform
