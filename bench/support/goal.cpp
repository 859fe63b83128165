// The main function of every benchmark program: runs the benchmarks, then judges the goals.
#include "bench/support/goal.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <stdexcept>
#include <vector>

namespace bench
{
namespace
{
// Goals put themselves on this list as static objects are built. `main` then pairs each with a
// `Standing`, runs the benchmarks up to three times with a new `Collector` each time, and lets
// every standing keep its best figure. The exit code is 0 only if all goals are met. The list is a
// static inside the function, so it exists as soon as the first goal asks for it, whatever the
// order in which source files are initialised.
std::vector<Goal>& allGoals()
{
    static std::vector<Goal> goals;
    return goals;
}

// Prints as the console reporter does and also keeps the figures. Means and other aggregates over
// repetitions are passed over, as are runs that ended in an error.
class Collector : public benchmark::ConsoleReporter
{
public:
    Collector() : ConsoleReporter (OO_None) {}

    void ReportRuns (const std::vector<Run>& runs) override
    {
        ConsoleReporter::ReportRuns (runs);
        for (const auto& run : runs)
            if (run.run_type == Run::RT_Iteration && ! run.error_occurred)
                collect (run);
    }

    Measurements measurements;

private:
    void collect (const Run& run)
    {
        const auto& parts = run.run_name;
        // The full name would also hold settings such as the iterations or the kind of time. Built
        // this way it is just "tick/512/0", which is what goals ask for.
        const auto name = parts.args.empty() ? parts.function_name : parts.function_name + "/" + parts.args;
        // The time type can have a part in front, as in "process_time/real_time", so only its end
        // is compared. Manual time is reported in the field for real time.
        const auto byWallClock =
            parts.time_type.ends_with ("real_time") || parts.time_type.ends_with ("manual_time");
        const auto seconds = byWallClock ? run.real_accumulated_time : run.cpu_accumulated_time;

        // The library reports the sum over all iterations.
        keepLowest (name, seconds / double (run.iterations));
        for (const auto& [counterName, counter] : run.counters)
            keepLowest (name + "#" + counterName, counter.value);
    }

    // The first value of a key is inserted, and later ones only replace it when lower: 12, 10 and
    // 11 leave 10. This holds for counters too.
    void keepLowest (const std::string& key, double value)
    {
        auto& kept = measurements.values.try_emplace (key, value).first->second;
        kept = std::min (kept, value);
    }
};

// A goal with the best of its figures so far. Each figure is computed from one run, also when it is a ratio.
struct Standing
{
    // With an upper limit of 5, the figures 6, 4.8 and 5.5 leave 4.8, and the goal is met. A run
    // without a figure leaves the earlier best in place.
    void take (const Measurements& measurements)
    {
        try
        {
            const auto figure = goal.figure (measurements);
            if (! best || (goal.bound == Bound::atMost ? figure < *best : figure > *best))
                best = figure;
        }
        catch (const std::out_of_range&) // one of its benchmarks has not run
        {
        }
    }

    bool isMet() const
    {
        return best && (goal.bound == Bound::atMost ? *best <= goal.limit : *best >= goal.limit);
    }

    // A goal that was not measured doesn't fall short, so it causes no further run. It isn't met
    // either, so the program still fails, for instance when a filter leaves its benchmark out.
    bool fallsShort() const { return best && ! isMet(); }

    void print() const
    {
        if (! best)
            std::printf ("SHORT  %s: not measured\n", goal.title.c_str());
        else
            std::printf ("%-6s %s: %.3g %s (goal: %s %g)\n", isMet() ? "met" : "SHORT", goal.title.c_str(),
                         *best, goal.unit.c_str(), goal.bound == Bound::atMost ? "at most" : "at least",
                         goal.limit);
    }

    // Refers into the list of goals, which must not grow while standings exist. Goals are
    // therefore declared as static objects, not created during a run.
    const Goal& goal;
    std::optional<double> best = {};
};
} // namespace

Goal::Goal (std::string goalTitle, Bound goalBound, double goalLimit, std::string goalUnit, Figure goalFigure)
    : title (std::move (goalTitle)), bound (goalBound), limit (goalLimit), unit (std::move (goalUnit)),
      figure (std::move (goalFigure))
{
    // Comes after all members are set, so the copy is complete and the goal itself may be a
    // temporary.
    allGoals().push_back (*this);
}
} // namespace bench

int main (int argc, char** argv)
{
    using bench::Standing;
    constexpr int mostRuns = 3; // a figure that falls short may only have met a busy machine

    benchmark::Initialize (&argc, argv);
    std::vector<Standing> standings;
    for (const auto& goal : bench::allGoals())
        standings.push_back ({ goal });

    // Runs at least once, and again only while a measured goal falls short. All benchmarks are
    // repeated then, so that both parts of a ratio come from the same run.
    for (int run = 0; run == 0 || (run < mostRuns && std::ranges::any_of (standings, &Standing::fallsShort));
         ++run)
    {
        bench::Collector collector;
        benchmark::RunSpecifiedBenchmarks (&collector);
        for (auto& standing : standings)
            standing.take (collector.measurements);
    }

    for (const auto& standing : standings)
        standing.print();
    return std::ranges::all_of (standings, &Standing::isMet) ? 0 : 1;
}
