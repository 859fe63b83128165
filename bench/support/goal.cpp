// The main function of every benchmark program: runs the benchmarks, then judges the goals.
#include "bench/support/goal.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>
#include <vector>

namespace bench
{
namespace
{
std::vector<Goal>& allGoals()
{
    static std::vector<Goal> goals;
    return goals;
}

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
        const auto name = parts.args.empty() ? parts.function_name : parts.function_name + "/" + parts.args;
        const auto byWallClock =
            parts.time_type.ends_with ("real_time") || parts.time_type.ends_with ("manual_time");
        const auto seconds = byWallClock ? run.real_accumulated_time : run.cpu_accumulated_time;

        keepLowest (name, seconds / double (run.iterations));
        for (const auto& [counterName, counter] : run.counters)
            keepLowest (name + "#" + counterName, counter.value);
    }

    void keepLowest (const std::string& key, double value)
    {
        auto& kept = measurements.values.try_emplace (key, value).first->second;
        kept = std::min (kept, value);
    }
};

bool judge (const Goal& goal, const Measurements& measurements)
{
    try
    {
        const auto figure = goal.figure (measurements);
        const auto atMost = goal.bound == Bound::atMost;
        const auto met = atMost ? figure <= goal.limit : figure >= goal.limit;
        std::printf ("%-6s %s: %.3g %s (goal: %s %g)\n", met ? "met" : "SHORT", goal.title.c_str(), figure,
                     goal.unit.c_str(), atMost ? "at most" : "at least", goal.limit);
        return met;
    }
    catch (const std::out_of_range&)
    {
        std::printf ("SHORT  %s: not measured\n", goal.title.c_str());
        return false;
    }
}
} // namespace

Goal::Goal (std::string goalTitle, Bound goalBound, double goalLimit, std::string goalUnit, Figure goalFigure)
    : title (std::move (goalTitle)), bound (goalBound), limit (goalLimit), unit (std::move (goalUnit)),
      figure (std::move (goalFigure))
{
    allGoals().push_back (*this);
}
} // namespace bench

int main (int argc, char** argv)
{
    benchmark::Initialize (&argc, argv);
    bench::Collector collector;
    benchmark::RunSpecifiedBenchmarks (&collector);

    auto allMet = true;
    for (const auto& goal : bench::allGoals())
        allMet &= bench::judge (goal, collector.measurements);
    return allMet ? 0 : 1;
}
