// The system timer's resolution, which decides how exactly a short sleep ends.
#pragma once

namespace platform
{
// One millisecond for as long as any of these lives. Linux is finer than that anyway.
class FineTimerResolution
{
public:
    FineTimerResolution() noexcept;
    ~FineTimerResolution();
    FineTimerResolution (const FineTimerResolution&) = delete;
    FineTimerResolution& operator= (const FineTimerResolution&) = delete;
};
} // namespace platform
