// Times, which are microseconds in a document and samples in the engine.
#include "engine/program/times.h"

#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
int timeToSamples (double microseconds, int rate)
{
    return saturatedInteger (microseconds > 0 ? std::floor (microseconds) * rate / 1e6 : microseconds);
}

int savedTimeToSamples (double microseconds, int rate)
{
    const auto samples = timeToSamples (microseconds, rate);
    if (microseconds <= 0 || samples == INT32_MAX)
        return samples;

    const auto asRead = CoreString::constructFromDouble (microseconds);
    const auto isWrittenSo = [&] (int count)
    { return CoreString::constructFromDouble (samplesToTime (count, rate)) == asRead; };
    return isWrittenSo (samples + 1) && ! isWrittenSo (samples) ? samples + 1 : samples;
}

double samplesToTime (int samples, int rate)
{
    return samples > 0 && rate > 0 ? samples * 1e6 / rate : samples;
}
} // namespace vorlan
