// What the panel costs while it rests: on the program page, where it spends hours, and in its thread.
#include "bench/support/goal.h"
#include "tests/engine/panel/pages/page_rig.h"

#include <sys/resource.h>

using namespace test;

namespace
{
void programPageCycle (benchmark::State& state)
{
    std::string prms;
    for (const std::string number : { "1", "2", "3", "4", "5", "6", "7", "8" })
        prms += "<PRM" + number + "><A>MIX" + number
                + "</A><B>0</B><FUN>a+b</FUN><LABEL>Control</LABEL><PRELABEL>" + number
                + "</PRELABEL><UNIT>dB</UNIT><MINVALUE>-12</MINVALUE><MAXVALUE>12</MAXVALUE></PRM" + number
                + ">";

    PageRig rig;
    rig.folder.write ("Programs/Studio.xml", "<PROGRAM><A1></A1><DISPLAY>" + prms + "</DISPLAY></PROGRAM>");
    rig.boot();
    if (rig.row (12).find ("8 CONTROL:") == std::string::npos)
        state.SkipWithError ("the eight PRM lines are not shown");

    for (auto _ : state)
        rig.panel->cycle();
}

// How often the process's other threads have gone to sleep, which each does after every wake-up.
long sleepsOfOtherThreads()
{
    rusage all {}, own {};
    getrusage (RUSAGE_THREAD, &own);
    getrusage (RUSAGE_SELF, &all);
    return all.ru_nvcsw - own.ru_nvcsw;
}

// Without the controller's thread, whose ticks would count too.
void restingThreads (benchmark::State& state)
{
    PageRig rig;
    rig.boot();
    rig.panel->request (1);
    rig.pressButton ("KERN");
    rig.pressButton ("PROG");
    rig.engine->controller().close();
    platform::sleepMilliseconds (100);

    const auto before = sleepsOfOtherThreads();
    for (auto _ : state)
    {
        rig.panel->cycle();
        platform::sleepMilliseconds (50);
    }
    state.counters["wake-ups"] = double (sleepsOfOtherThreads() - before);
}

BENCHMARK (programPageCycle);
BENCHMARK (restingThreads)->Iterations (20);

const bench::Goal goals[] {
    { "a cycle of the program page with eight PRMs", bench::Bound::atMost, 60, "us",
      [] (const auto& run) { return run.seconds ("programPageCycle") * 1e6; } },
    { "other threads in a second of rest", bench::Bound::atMost, 0, "wake-ups",
      [] (const auto& run) { return run.counter ("restingThreads", "wake-ups"); } },
};
} // namespace
