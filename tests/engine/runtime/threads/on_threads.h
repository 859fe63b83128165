// Runs an action on several threads at once.
#pragma once

#include <functional>
#include <thread>
#include <vector>

namespace test
{
// The action gets its thread's number. Returns when all have ended.
inline void onThreads (int count, const std::function<void (int)>& action)
{
    std::vector<std::jthread> threads;
    for (int number = 0; number < count; ++number)
        threads.emplace_back (action, number);
}
} // namespace test
