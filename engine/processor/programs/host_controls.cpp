// What a host moves in the playing program.
#include "engine/processor/programs/host_controls.h"

#include "engine/program/program_chain.h"
#include "engine/runtime/text/text_editing.h"
#include "engine/stages/modulators/host_parameter.h"
#include "engine/stages/modulators/prm_modulator.h"

namespace vorlan
{
namespace
{
constexpr std::size_t kParametersWithPrm = 8;

std::int16_t prmLabelled (const ProgramComponents& components, std::string_view label)
{
    const auto found = std::ranges::find_if (
        components.prms, [&] (auto& prm) { return prm->isOnDisplay() && prm->display.preLabel == label; });
    return found != components.prms.end() ? std::int16_t (found - components.prms.begin())
                                          : HostParameter::kNoTag;
}
} // namespace

HostControls::HostControls (ProcessorStatus& processorStatus, ProgramChain& chain, MidiControllerMap& map)
    : status (processorStatus), program (chain), midiMap (map)
{
}

void HostControls::setHostParameter (int index, double value, bool firstSlot)
{
    const auto& parameters = program.components().hostParameters;
    if (status.booting || index < 0 || index >= std::ssize (parameters))
        return;

    auto& parameter = *parameters[std::size_t (index)];
    const auto before = parameter.normalized (HostParameter::Slot::current);
    parameter.setNormalized (value, firstSlot ? HostParameter::Slot::first : HostParameter::Slot::current);
    if (value != before)
    {
        status.programChanged = true;
        status.timedFlag = false;
    }
}

void HostControls::receiveMidi (std::int32_t delaySamples, std::int32_t message)
{
    applyHostParameters (
        midiMap.receive (delaySamples, MidiControllerMessage::unpack (std::uint32_t (message))));
}

void HostControls::advanceMidi (std::int32_t samples)
{
    applyHostParameters (midiMap.advance (samples));
}

void HostControls::applyHostParameters (const MidiControllerMap::Outputs& outputs)
{
    for (std::size_t slot = 0; slot < outputs.size(); ++slot)
        if (outputs[slot].changed)
            setHostParameter (int (slot), outputs[slot].value, true);
}

void HostControls::bindHostParameters()
{
    const auto& components = program.components();
    for (std::size_t i = 0; i < components.hostParameters.size(); ++i)
        components.hostParameters[i]->setTag (i < kParametersWithPrm
                                                  ? prmLabelled (components, intToText (int (i) + 1))
                                                  : HostParameter::kNoTag);
}
} // namespace vorlan
