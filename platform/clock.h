// Clocks that never wrap and never jump. Only differences between their readings mean anything.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <optional>
#include <thread>

namespace platform
{
constexpr std::int64_t kPerformanceTicksPerSecond = 1'000'000'000;

inline std::int64_t performanceCounter() noexcept
{
    return std::chrono::nanoseconds (std::chrono::steady_clock::now().time_since_epoch()).count();
}

inline std::int64_t millisecondClock() noexcept
{
    return performanceCounter() / (kPerformanceTicksPerSecond / 1000);
}

inline void sleepMilliseconds (int milliseconds)
{
    std::this_thread::sleep_for (std::chrono::milliseconds (milliseconds));
}

constexpr int kWaitForever = -1;

// The time at which a wait gives up, for waits that take several system calls. A negative time is no limit.
class Deadline
{
public:
    explicit Deadline (int milliseconds)
    {
        if (milliseconds >= 0)
            end = Clock::now() + std::chrono::milliseconds (milliseconds);
    }

    // Rounded up: 0 only once the time has passed. kWaitForever when there is no end.
    int millisecondsLeft() const noexcept
    {
        if (! end)
            return kWaitForever;
        return int (
            std::chrono::ceil<std::chrono::milliseconds> (std::max (*end - Clock::now(), {})).count());
    }

private:
    using Clock = std::chrono::steady_clock;

    std::optional<Clock::time_point> end;
};
} // namespace platform
