// Prepares a program's EXTERNAL stages, and delays the output by what they leave of EXTDELAYCOMPENSATION, so
// that the latency is the same for all programs that stay within it.
#pragma once

#include "engine/convolution/player/channel_pair.h"
#include "engine/processor/audio/audio_gate.h"
#include "engine/processor/configuration/block_sizes.h"
#include "engine/stages/delay/delay_line_set.h"

namespace vorlan
{
class ProgramChain;

class ExternalCompensation
{
public:
    ExternalCompensation (const CoreRef<CorePool>&, const ProcessorSettings&, const BlockSizes&, AudioGate&,
                          ProgramChain&, const std::atomic<std::int32_t>& sampleRate);

    // After a change of the sample rate. It takes its locks itself, and leaves the audio alone when no stage
    // has to be prepared again.
    void updateExternalDelay();

    // Prepares the stages under the caller's DryPause. A stage that can't be built is logged, and the result
    // is false.
    bool prepareStages();

    // What the stages need beyond the allowance, and the latency as the host is told. For any thread.
    std::int32_t externalDelay() const { return excess; }
    std::int32_t reportedLatency() const;

    // For the block step, and under a pause.
    void process (OutputPair samples, int count);
    void clear() { lines.clear(); }

private:
    bool needsPreparing() const;
    void compensate();

    const ProcessorSettings& settings;
    const BlockSizes& sizes;
    AudioGate& gate;
    ProgramChain& program;
    const std::atomic<std::int32_t>& sampleRate;

    std::int32_t preparedRate = 0;
    std::atomic<std::int32_t> excess { 0 };
    DelayLineSet lines;
};
} // namespace vorlan
