// One block of audio, as a host hands it to an engine.
#pragma once

#include <cstdint>

namespace vorlan
{
struct AudioCall
{
    // Channels of float, or of double with `doublePrecision`. Inputs and outputs may be the same arrays.
    const void* const* inputs = nullptr;
    void* const* outputs = nullptr;
    std::int32_t frames = 0;
    bool replace = true;       // false adds to the outputs
    std::int16_t hostWord = 0; // the host's process level, which picks the quality
    double tempo = 0;          // beats per minute; 0 when the host gives none
    bool doublePrecision = false;
    std::int16_t channels = 2;
    std::int16_t inputChannels = 2; // only a core reads it

    template <typename Sample>
    const Sample* input (int channel) const
    {
        return static_cast<const Sample*> (inputs[channel]);
    }

    template <typename Sample>
    Sample* output (int channel) const
    {
        return static_cast<Sample*> (outputs[channel]);
    }
};
} // namespace vorlan
