// Sees what a thread must not do in real time, wherever the code lies: also in a module that was loaded.
#pragma once

#include <functional>
#include <string>

namespace test
{
// Only a plain Linux build can watch: Wine and the sanitizers make system calls and allocations of their own.
bool canWatchRealTime();

// Runs the action and names its first offence: a use of the heap, or a system call other than a futex wake or
// reading the clock. Empty when there is none.
std::string realTimeOffenceDuring (const std::function<void()>& action);
} // namespace test
