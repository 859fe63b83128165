// The inner loops of a FIR oversampler. The outputs that are computed side by side share the taps in a
// register, and each has a sum of its own, so that no addition waits for the one before it.
#include "bridges/oversampling_routines.h"

#include "bridges/vector_dispatch.h"
#include "bridges/vector_register.h"

#include <algorithm>

namespace bridges
{
namespace
{
template <int lanes>
void writePhases (const PhaseTaps& filter, int phase, const typename Register<lanes>::Value& values,
                  double* raised)
{
    if (phase + lanes <= filter.factor)
        Register<lanes>::at (raised + phase) = values;
    else
        for (int lane = 0; phase + lane < filter.factor; ++lane)
            raised[phase + lane] = values[lane];
}

// A single output has too few sums to keep the processor busy, so those of several groups of phases run side
// by side.
template <int lanes>
void raiseOne (const PhaseTaps& filter, const double* samples, double* raised)
{
    using R = Register<lanes>;
    constexpr int groups = 4;

    for (int first = 0; first < filter.factor; first += groups * lanes)
    {
        typename R::Value sums[groups] = {};
        const double* taps[groups];
        for (int g = 0; g < groups; ++g)
        {
            const auto phase = first + g * lanes;
            taps[g] = filter.taps + filter.indexOf (phase < filter.factor ? phase : first, filter.length - 1);
        }

        for (int j = 0; j < filter.length; ++j)
            for (int g = 0; g < groups; ++g)
                sums[g] += R::at (taps[g] + j * PhaseTaps::kPhasesPerGroup) * samples[j];

        for (int g = 0; g < groups; ++g)
            writePhases<lanes> (filter, first + g * lanes, sums[g], raised);
    }
}

// Computes `atOnce` outputs side by side, and writes the first of them. The input of each starts at its own
// place.
template <int lanes, int atOnce, typename Input>
void sumProducts (std::span<const double> taps, Input inputOf, std::span<double> outputs)
{
    using R = Register<lanes>;

    typename R::Value sums[atOnce] = {};
    for (std::size_t k = 0; k < taps.size(); k += lanes)
    {
        const auto tap = R::at (&taps[k]);
        for (int i = 0; i < atOnce; ++i)
            sums[i] += tap * R::at (inputOf (i) + k);
    }

    for (std::size_t i = 0; i < outputs.size(); ++i)
    {
        outputs[i] = 0;
        for (int lane = 0; lane < lanes; ++lane)
            outputs[i] += sums[i][lane];
    }
}
} // namespace

void raiseRate (const PhaseTaps& filter, const double* samples, int count, double* raised, InstructionSet set)
{
    runOn (set,
           [=]<int lanes>
           {
               using R = Register<lanes>;
               if (count == 1)
                   return raiseOne<lanes> (filter, samples, raised);

               for (int done = 0; done < count; done += kOutputsAtOnce)
                   for (int phase = 0; phase < filter.factor; phase += lanes)
                   {
                       typename R::Value sums[kOutputsAtOnce] = {};
                       const auto* taps = filter.taps + filter.indexOf (phase, filter.length - 1);
                       const auto* input = samples + done;
                       for (int j = 0; j < filter.length; ++j, taps += PhaseTaps::kPhasesPerGroup, ++input)
                       {
                           const auto tap = R::at (taps);
                           for (int i = 0; i < kOutputsAtOnce; ++i)
                               sums[i] += tap * input[i];
                       }

                       const auto outputs = std::min (kOutputsAtOnce, count - done);
                       for (int i = 0; i < outputs; ++i)
                           writePhases<lanes> (filter, phase, sums[i], raised + (done + i) * filter.factor);
                   }
           });
}

void lowerRate (std::span<const double> taps, int factor, const double* raised, std::span<double> outputs,
                InstructionSet set)
{
    runOn (set,
           [=]<int lanes>
           {
               const auto inputFrom = [=] (std::size_t first)
               { return [=] (int i) { return raised + (first + i) * factor; }; };

               if (outputs.size() == 1)
                   return sumProducts<lanes, 1> (taps, inputFrom (0), outputs);

               for (std::size_t done = 0; done < outputs.size(); done += kOutputsAtOnce)
                   sumProducts<lanes, kOutputsAtOnce> (
                       taps, inputFrom (done),
                       outputs.subspan (done, std::min<std::size_t> (kOutputsAtOnce, outputs.size() - done)));
           });
}

std::array<double, 2> lowerPair (std::span<const double> taps, std::array<const double*, 2> raised,
                                 InstructionSet set)
{
    std::array<double, 2> outputs {};
    runOn (set,
           [&]<int lanes>
           {
               sumProducts<lanes, 2> (
                   taps, [&] (int i) { return raised[i]; }, outputs);
           });
    return outputs;
}
} // namespace bridges
