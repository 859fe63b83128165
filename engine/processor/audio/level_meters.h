// A processor's six level meters, which are also signals of its program, and the poll that shows them.
#pragma once

#include "engine/convolution/player/channel_pair.h"
#include "engine/processor/audio/audio_gate.h"
#include "engine/processor/configuration/processor_settings.h"
#include "engine/processor/processor_status.h"
#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/memory/memory_pool.h"

#include <memory>

namespace vorlan
{
class EvfModulator;
class ProgramChain;

class LevelMeters
{
public:
    static constexpr int kShown = 4; // input left and right, output left and right

    LevelMeters (const CoreRef<CorePool>&, ProcessorSettings&, ProcessorStatus&, AudioGate&, ProgramChain&);
    ~LevelMeters();

    // Sets METERTYPE. With a negative type, only the wet signal's meter is fed. Takes its own locks.
    void applyMeterType (std::int16_t type, bool force);

    // For any thread; it takes no lock. True when the program has played since the last poll.
    bool pollMeters();

    // The results of the last poll.
    std::array<std::atomic<double>, kShown> meterLevels {};          // dB
    std::array<std::atomic<std::int16_t>, 8> parameterDirections {}; // 1 up, 2 down, 3 the same; else 0
    std::atomic<bool> timedFlagShown { false };

    // For the block step.
    void feedWet (InputPair samples, int count);
    void feed (InputPair input, InputPair output, int count);
    void tick();

private:
    enum Meter
    {
        inputLeft,
        inputRight,
        outputLeft,
        outputRight,
        inputMid,
        wetMid,
        meterCount
    };

    ProcessorSettings& settings;
    ProcessorStatus& status;
    AudioGate& gate;
    ProgramChain& program;

    std::array<std::unique_ptr<EvfModulator>, meterCount> meters;
    bool feedsAll = false;
    std::array<std::atomic<double>, kShown> published {}; // linear
};
} // namespace vorlan
