// The lock, the string and the counted handle beside their counterparts in the standard library.
#include "bench/support/goal.h"
#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/text/engine_string.h"
#include "engine/runtime/threads/locks.h"

#include <mutex>
#include <thread>
#include <utility>

// The linker's --wrap sends the platform layer's futex calls here.
static long systemCalls = 0;

extern "C" long __real_syscall (long number, ...);
// Takes six arguments, the most a Linux system call has, and passes them all on however many the
// caller gave.
extern "C" long __wrap_syscall (long number, long a, long b, long c, long d, long e, long f)
{
    ++systemCalls;
    return __real_syscall (number, a, b, c, d, e, f);
}

namespace
{
using namespace vorlan;

// Until a process has had a second thread, the library counts and locks without atomics.
void startASecondThread (const benchmark::State&)
{
    // Joined at once, so it does not compete with the timed loop.
    std::thread ([] {}).join();
}

void repeated (benchmark::internal::Benchmark* benchmark)
{
    // Setup runs before the benchmark function and outside its timing.
    benchmark->Setup (startASecondThread)->MinTime (0.02)->Repetitions (15);
}

bench::Goal::Figure ratio (const char* ours, const char* standard)
{
    return [=] (const bench::Measurements& run) { return run.seconds (ours) / run.seconds (standard); };
}

void coreLock (benchmark::State& state)
{
    // A wait in the past must not make later releases dear; it also shows that calls are counted.
    CoreLock lock;
    systemCalls = 0;
    lock.acquire();
    lock.acquireTimed (1);
    lock.release();
    lock.release();
    // Reads the count and clears it in one step, so the timed loop starts from zero. If nothing
    // were counted here, the goal of no system calls would be met without meaning anything.
    if (std::exchange (systemCalls, 0) == 0)
        state.SkipWithError ("system calls are not being counted");

    for (auto _ : state)
    {
        const CoreLock::Hold hold (lock);
        benchmark::ClobberMemory();
    }
    // The sum over all passes, not a mean: a single call in any of them breaks the goal of 0.
    state.counters["systemCalls"] = double (systemCalls);
}

void standardMutex (benchmark::State& state)
{
    std::mutex mutex;
    for (auto _ : state)
    {
        const std::scoped_lock hold (mutex);
        benchmark::ClobberMemory();
    }
}

// Longer than the 15 characters that libstdc++ keeps inside a std::string, so there a standard
// copy has to allocate.
constexpr auto kTwentyCharacters = "PARTITIONEDLATENCY20";

// Each pass times a copy and its destruction. The addresses given to DoNotOptimize make the
// compiler assume that the values are read and changed elsewhere, so it can neither reuse an
// earlier copy nor drop this one.
template <typename Value>
void copy (benchmark::State& state, Value original)
{
    for (auto _ : state)
    {
        benchmark::DoNotOptimize (&original);
        Value copied (original);
        benchmark::DoNotOptimize (&copied);
    }
}

// The strings are equal, so no comparison can stop early at a differing character.
template <typename String>
void compare (benchmark::State& state, String first)
{
    String second (first);
    for (auto _ : state)
    {
        benchmark::DoNotOptimize (&first);
        benchmark::DoNotOptimize (&second);
        benchmark::DoNotOptimize (first == second);
    }
}

BENCHMARK (coreLock)->Apply (repeated);
BENCHMARK (standardMutex)->Apply (repeated);
BENCHMARK_CAPTURE (copy, coreString, CoreString (kTwentyCharacters))->Apply (repeated);
BENCHMARK_CAPTURE (copy, standardString, std::string (kTwentyCharacters))->Apply (repeated);
BENCHMARK_CAPTURE (compare, coreString, CoreString (kTwentyCharacters))->Apply (repeated);
BENCHMARK_CAPTURE (compare, standardString, std::string (kTwentyCharacters))->Apply (repeated);
// The original outlives the loop, so a copy takes the count up and down again and never frees the
// int.
BENCHMARK_CAPTURE (copy, coreRef, CoreRef<int>::make (1))->Apply (repeated);
BENCHMARK_CAPTURE (copy, sharedPointer, std::make_shared<int> (1))->Apply (repeated);

using bench::Bound;

const bench::Goal goals[] = {
    { "Uncontended CoreLock", Bound::atMost, 2, "x std::mutex", ratio ("coreLock", "standardMutex") },
    { "Uncontended CoreLock", Bound::atMost, 0, "system calls",
      [] (auto& run) { return run.counter ("coreLock", "systemCalls"); } },
    { "Copying a CoreString", Bound::atMost, 1.5, "x std::string",
      ratio ("copy/coreString", "copy/standardString") },
    { "Comparing a CoreString", Bound::atMost, 1.5, "x std::string",
      ratio ("compare/coreString", "compare/standardString") },
    { "Copying a CoreRef", Bound::atMost, 1, "x std::shared_ptr",
      ratio ("copy/coreRef", "copy/sharedPointer") },
};
} // namespace
