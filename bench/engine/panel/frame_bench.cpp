// What the panel costs around its pages: being built, being read by the host, and starting a batch.
#include "bench/support/goal.h"
#include "tests/engine/panel/stepped_engine.h"

#include <malloc.h>

using namespace test;

namespace
{
// A real core whose batch waits in front of its first step, so that the panel can be held in mid-load.
class HeldCore final : public PanelCore
{
public:
    explicit HeldCore (EngineCore& engineCore) : core (engineCore) {}

    // The batch thread's first call is its first step.
    EngineVariables& variables() override
    {
        // Calls from the owner's thread pass straight through. Another thread is stopped only at
        // its first call, as the signal then stays set until the next load resets it.
        if (std::this_thread::get_id() != owner && ! hasArrived.isSignalled())
        {
            // Must be stored before the signal, since the thread that waits for the signal reads
            // it right afterwards.
            arrival = platform::performanceCounter();
            hasArrived.signal();
            mayGoOn.wait();
        }
        return core;
    }

    int slotCount() const override { return core.slotCount(); }
    void applyPendingReorder() override { core.applyPendingReorder(); }
    void setMeterTypeAll (std::int16_t type) override { core.setMeterTypeAll (type); }
    bool isRemote() const override { return false; }
    CoreString serverName() const override { return ""; }
    CoreRef<CorePool> sharedSlotObject() const override { return core.sharedSlotObject(); }

    SharedEvent hasArrived, mayGoOn;
    std::int64_t arrival = 0;

private:
    EngineCore& core;
    // The thread that constructs this object counts as the panel's, so it must also be the one
    // that runs the cycles.
    const std::thread::id owner = std::this_thread::get_id();
};

struct HeldLoads
{
    HeldLoads()
    {
        // The panel is given the held core in place of the engine's own, so its batch passes
        // through the stop above.
        engine.panel.emplace (held, engine.host, CoreRef<Skin>::make(), BlinkTiming {}, true);
        engine.settle();
    }

    // The panel refers to the held core, which is destroyed before the engine, so the panel has to
    // go first.
    ~HeldLoads() { engine.panel.reset(); }

    // Gives the seconds from the start of the batch page's first cycle to the batch's first step.
    double begin()
    {
        // Both events are cleared before the load is requested. A signal left over from the last
        // round would let the batch run on without being held.
        held.hasArrived.reset();
        held.mayGoOn.reset();
        engine.panel->loadProgram (0);
        // This cycle comes before the timed one and is not part of the result.
        engine.cycle();

        const auto start = platform::performanceCounter();
        engine.cycle();
        held.hasArrived.wait();
        return double (held.arrival - start) / platform::kPerformanceTicksPerSecond;
    }

    // Has to follow every begin, or the batch thread goes on waiting. Settling lets the load end
    // before the next one is requested.
    void finish()
    {
        held.mayGoOn.signal();
        engine.settle();
    }

    // Must be declared before the held core, which keeps a reference to this engine's core.
    SteppedEngine engine { kShippedContent };
    HeldCore held { engine.core };
};

void batchPageCycle (benchmark::State& state)
{
    HeldLoads loads;
    // The returned time is not needed. The batch stays held during the whole loop, so every cycle
    // draws the same unfinished load.
    loads.begin();
    for (auto _ : state)
        loads.engine.cycle();
    loads.finish();
}

void batchStart (benchmark::State& state)
{
    HeldLoads loads;
    for (auto _ : state)
    {
        // Only the time returned by begin counts; letting the batch finish is left out.
        state.SetIterationTime (loads.begin());
        loads.finish();
    }
}

void cellGridFill (benchmark::State& state)
{
    SteppedEngine engine (kShippedContent);
    engine.settle();

    // The grid is built once, so the loop measures filling alone.
    auto grid = engine.panel->buildCellGrid();
    for (auto _ : state)
    {
        engine.panel->fillCellGrid (grid, 0);
        benchmark::DoNotOptimize (grid.values.data());
    }
}

void skinAndPanel (benchmark::State& state)
{
    const auto heapInUse = []
    {
        const auto heap = mallinfo2();
        return double (heap.uordblks + heap.hblkhd);
    };

    SteppedEngine engine (kShippedContent);
    for (auto _ : state)
    {
        // The old panel is removed before the heap is read. Otherwise its memory would be in the
        // first figure and hide the size of the new one. The removal is part of the measured time.
        engine.panel.reset();
        const auto before = heapInUse();
        engine.openPanel();
        state.counters["bytes"] = heapInUse() - before;
    }
}

BENCHMARK (batchPageCycle);
BENCHMARK (batchStart)->UseManualTime()->Iterations (50);
BENCHMARK (cellGridFill);
// Measured by the time that passes, so waiting for other threads counts too.
BENCHMARK (skinAndPanel)->UseRealTime();

// Converts seconds to microseconds, the unit of the limits below.
bench::Goal::Figure microsecondsOf (const char* benchmark)
{
    return [benchmark] (const auto& run) { return run.seconds (benchmark) * 1e6; };
}

const bench::Goal goals[] {
    { "a cycle of the batch page", bench::Bound::atMost, 60, "us", microsecondsOf ("batchPageCycle") },
    { "from the batch page to the first step", bench::Bound::atMost, 1000, "us",
      microsecondsOf ("batchStart") },
    { "filling the cell grid", bench::Bound::atMost, 20, "us", microsecondsOf ("cellGridFill") },
    { "building skin and panel", bench::Bound::atMost, 5000, "us", microsecondsOf ("skinAndPanel") },
    { "memory of skin and panel", bench::Bound::atMost, 1, "MB",
      [] (const auto& run) { return run.counter ("skinAndPanel", "bytes") / 1e6; } },
};
} // namespace
