// Counts heap allocations, to show that real-time code makes none.
#pragma once

namespace test
{
// How often the calling thread has called operator new, malloc, calloc or realloc so far.
long allocationsOfThisThread();

template <typename Action>
long allocationsDuring (Action&& action)
{
    const auto before = allocationsOfThisThread();
    action();
    return allocationsOfThisThread() - before;
}
} // namespace test
