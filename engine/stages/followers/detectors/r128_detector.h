// Loudness and peaks after EBU R 128, measured by libebur128.
#pragma once

#include "engine/stages/followers/detectors/detector.h"

#include <memory>

namespace vorlan
{
// Loudness is read 3 dB higher, so that a full-scale sine gives about 1. At a rate that the library cannot
// take, the reading is 0.
class CoreEf10 final : public CoreEvfb
{
public:
    enum class Reading
    {
        momentary,
        shortTerm,
        integrated,
        relativeThreshold,
        range,      // as a gain: 3 dB below the range's width
        samplePeak, // both peaks are the highest ever
        truePeak
    };

    CoreEf10 (float sampleRate, Reading);
    ~CoreEf10() override;

    void process (Block) override;
    double level() override;

private:
    struct Measurement;

    Reading reading;
    std::unique_ptr<Measurement> measurement;
};
} // namespace vorlan
