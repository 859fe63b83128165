// The offline render loop.
#include "tools/host/hosting/render.h"

namespace host
{
void render (HostedModule& module, WaveInput& input, WaveOutput& output,
             const std::function<void (int)>& progress)
{
    const juce::int64 blockSize = module.plugin().getBlockSize();
    juce::AudioBuffer<float> block (2, int (blockSize));
    const juce::int64 latency = module.latency(), end = input.length() + latency;

    for (juce::int64 start = 0; start < end; start += blockSize)
    {
        input.read (block, start);
        module.process (block);

        const auto first = std::max (start, latency), last = std::min (start + blockSize, end);
        if (first < last)
            output.write (block, int (first - start), int (last - first));

        if (const auto tenths = last * 10 / end; tenths > start * 10 / end)
            progress (int (tenths) * 10);
    }
}
} // namespace host
