// The inner loops of a FIR oversampler. The outputs that are computed side by side share the taps in a
// register, and each has a sum of its own, so that no addition waits for the one before it.
#include "bridges/oversampling_routines.h"

#include "bridges/vector_dispatch.h"
#include "bridges/vector_register.h"

#include <algorithm>

namespace bridges
{
void raiseRate (const PhaseTaps& filter, const double* samples, int count, double* raised, InstructionSet set)
{
    runOn (set,
           [=]<int lanes>
           {
               using R = Register<lanes>;
               const auto factor = filter.factor;

               for (int done = 0; done < count; done += kOutputsAtOnce)
                   for (int phase = 0; phase < factor; phase += lanes)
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
                       auto* output = raised + done * factor + phase;
                       for (int i = 0; i < outputs; ++i, output += factor)
                           if (phase + lanes <= factor)
                               R::at (output) = sums[i];
                           else
                               for (int lane = 0; phase + lane < factor; ++lane)
                                   output[lane] = sums[i][lane];
                   }
           });
}

void lowerRate (std::span<const double> taps, int factor, const double* raised, std::span<double> outputs,
                InstructionSet set)
{
    runOn (set,
           [=]<int lanes>
           {
               using R = Register<lanes>;

               for (std::size_t done = 0; done < outputs.size(); done += kOutputsAtOnce)
               {
                   typename R::Value sums[kOutputsAtOnce] = {};
                   const auto* input = raised + done * factor;
                   for (std::size_t k = 0; k < taps.size(); k += lanes, input += lanes)
                   {
                       const auto tap = R::at (&taps[k]);
                       for (int i = 0; i < kOutputsAtOnce; ++i)
                           sums[i] += tap * R::at (input + i * factor);
                   }

                   const auto rest =
                       outputs.subspan (done, std::min<std::size_t> (kOutputsAtOnce, outputs.size() - done));
                   for (std::size_t i = 0; i < rest.size(); ++i)
                   {
                       rest[i] = 0;
                       for (int lane = 0; lane < lanes; ++lane)
                           rest[i] += sums[i][lane];
                   }
               }
           });
}
} // namespace bridges
