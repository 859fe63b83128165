// The audio thread's access to the parameters.
#include "plugin/processor/parameters/parameter_handles.h"

namespace orvanthelium
{
ParameterHandles::ParameterHandles (ParameterState& parameters)
    : bandCount (dynamic_cast<juce::AudioParameterChoice&> (
        *parameters.getParameter (parameterId (ParameterIndex::bands))))
{
    for (const auto& [index, id] : getParameterIdMap())
    {
        auto* parameter = parameters.getParameter (id);
        switches[std::size_t (index)] = dynamic_cast<juce::AudioParameterBool*> (parameter);
        numbers[std::size_t (index)] = dynamic_cast<juce::AudioParameterFloat*> (parameter);
    }
}

PreampSettings ParameterHandles::preampSettings() const
{
    return { .powerOn = isOn (ParameterIndex::powerOn),
             .normal = isOn (ParameterIndex::preAmpOn),
             .highQuality = isOn (ParameterIndex::preAmpHQOn) };
}

BandSettings ParameterHandles::bandSettings (std::size_t band) const
{
    return {
        .powerOn = isOn (ParameterIndex::powerOn),
        .bypass = isOn (family::bypass[band]),
        .truePhase = isOn (ParameterIndex::truePhase),
        .spreadMilliseconds = valueOf (family::spread[band]),
        .dryWetSpreadPercent = valueOf (family::dryWetSpread[band]),
        .mode1 = isOn (family::mode1[band]),
        .mode2 = isOn (family::mode2[band]),
        .mode3 = isOn (family::mode3[band]),
        .gainOn = isOn (family::gainOn[band]),
        .gainDb = valueOf (family::gain[band]),
        .widthPercent = valueOf (family::width[band]),
        .multiply = isOn (family::multiply[band]),
        .depthPercent = valueOf (family::depth[band]),
        .limit = isOn (family::limit[band]),
        .correlationTarget = valueOf (family::correlationTarget[band]),
        .modeS = isOn (family::modeS[band]),
        .modeC = isOn (family::modeC[band]),
    };
}

SplitSettings ParameterHandles::splitSettings() const
{
    SplitSettings settings { .bandCount = bandCount.getIndex() + 1,
                             .linearPhase = isOn (ParameterIndex::linearPhase) };
    for (std::size_t i = 0; i < settings.frequencies.size(); ++i)
        settings.frequencies[i] = valueOf (family::crossover[i]);
    settings.frequencies = constrainCrossoverFrequencies (settings.frequencies, settings.bandCount);
    return settings;
}
} // namespace orvanthelium
