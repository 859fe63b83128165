// The audio thread's access to the parameters: by number, without a search or a lock.
#pragma once

#include "plugin/processor/dsp/bands/band_processor.h"
#include "plugin/processor/dsp/crossovers/band_splitter.h"
#include "plugin/processor/parameters/parameter_ids.h"
#include "plugin/processor/parameters/parameter_state.h"
#include "plugin/processor/preamp_stage.h"

namespace orvanthelium
{
class ParameterHandles
{
public:
    explicit ParameterHandles (ParameterState& parameters);

    bool isOn (ParameterIndex index) const { return switches[std::size_t (index)]->get(); }
    float valueOf (ParameterIndex index) const { return numbers[std::size_t (index)]->get(); }

    PreampSettings preampSettings() const;
    BandSettings bandSettings (std::size_t band) const;

    // With the crossover frequencies put in order and kept apart. Their parameters keep their values.
    SplitSettings splitSettings() const;

private:
    std::array<juce::AudioParameterBool*, kNumParameterIndices> switches {};
    std::array<juce::AudioParameterFloat*, kNumParameterIndices> numbers {};
    const juce::AudioParameterChoice& bandCount;
};
} // namespace orvanthelium
