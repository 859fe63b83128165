// Speed goals: figures worked out from the benchmarks of one run, each beside the limit that it must keep.
#pragma once

#include <benchmark/benchmark.h>

#include <functional>
#include <map>
#include <string>

namespace bench
{
// What the run measured. A benchmark goes by its name and arguments ("split/512"); of its repetitions
// the lowest value counts, since a shared machine only ever adds time.
struct Measurements
{
    // Seconds per iteration: of the wall clock when the benchmark asks for real or manual time, else of the
    // CPU.
    double seconds (const std::string& benchmark) const { return values.at (benchmark); }

    double counter (const std::string& benchmark, const std::string& name) const
    {
        return values.at (benchmark + "#" + name);
    }

    std::map<std::string, double> values;
};

enum class Bound
{
    atMost,
    atLeast
};

// Declare one as a constant beside its benchmarks; the program prints and judges it after the run.
struct Goal
{
    using Figure = std::function<double (const Measurements&)>;

    Goal (std::string title, Bound bound, double limit, std::string unit, Figure figure);

    std::string title;
    Bound bound;
    double limit;
    std::string unit;
    Figure figure;
};
} // namespace bench
