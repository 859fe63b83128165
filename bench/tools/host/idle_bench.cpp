// What the built module costs while nothing plays and no window is open.
#include "bench/support/goal.h"
#include "tools/host/hosting/hosted_module.h"

#include <ctime>
#include <thread>

namespace
{
// Measures the processor time of a prepared module that nobody uses, as a share of one core. The
// clock counts the whole process, so work on any thread adds to the result, while the sleeping
// thread itself adds next to nothing.
double processorSeconds()
{
    timespec time {};
    clock_gettime (CLOCK_PROCESS_CPUTIME_ID, &time);
    return double (time.tv_sec) + 1e-9 * double (time.tv_nsec);
}

void idleInstance (benchmark::State& state)
{
    const juce::ScopedJuceInitialiser_GUI messageThread;
    host::HostedModule module { juce::File (MODULE) };
    module.prepare ({});

    for (auto _ : state)
    {
        constexpr std::chrono::seconds span (2);
        const auto before = processorSeconds();
        std::this_thread::sleep_for (span);
        // 12 ms of processor time within the 2 s span give 100 * 0.012 / 2 = 0.6, just the goal's
        // limit.
        state.counters["percent"] = 100 * (processorSeconds() - before) / double (span.count());
    }
}
BENCHMARK (idleInstance)->Iterations (1)->Repetitions (3);

const bench::Goal goal { "An idle instance", bench::Bound::atMost, 0.6, "% of a core",
                         [] (const auto& run) { return run.counter ("idleInstance", "percent"); } };
} // namespace
