// The modulators, stages and controls of a program.
#include "engine/program/program_components.h"

#include "engine/program/all_stages.h"
#include "engine/program/section_keys.h"

namespace vorlan
{
namespace
{
template <typename Component, typename... Arguments>
void make (CoreRef<Component>& component, const Arguments&... arguments)
{
    component = CoreRef<Component>::make (arguments...);
}

template <typename Several, typename... Arguments>
void makeAll (Several& several, const Arguments&... arguments)
{
    for (auto& component : several)
        make (component, arguments...);
}

// Each component's last argument is its number, counted from 1.
template <typename Several, typename... Arguments>
void makeNumbered (Several& several, const Arguments&... arguments)
{
    for (int number = 0; auto& component : several)
        make (component, arguments..., ++number);
}

template <typename Several, typename Operation>
void callAll (const Several& several, Operation operation)
{
    for (const auto& component : several)
        (component.get()->*operation)();
}

HostParameterSettings hostParameterAt (int index, const ProgramSettings& settings)
{
    if (index == ProgramComponents::kGainIn && ! settings.mix9)
        return HostParameterSettings::gainIn();
    if (index == ProgramComponents::kGainOut && ! settings.mix10)
        return HostParameterSettings::gainOut();
    return HostParameterSettings::mix (index + 1);
}
} // namespace

ProgramComponents::ProgramComponents (const CoreRef<CorePool>& pool, const CoreRef<SyncBusBank>& bank,
                                      const ProgramSettings& settings)
{
    make (signals);
    for (int index = 0; auto& parameter : hostParameters)
        make (parameter, signals, hostParameterAt (index++, settings));

    makeNumbered (lfos, signals);
    makeNumbered (funs, signals);
    for (int number = 0; auto& rawFun : rawFuns)
        make (rawFun, signals, numberedSignal (keyword::rawFun, ++number));
    makeNumbered (evfs, pool, signals);
    makeNumbered (dnms, signals);
    makeNumbered (envs, signals);
    makeAll (cons, signals, bank);
    makeNumbered (prmsAsBuilt, signals);
    prms = prmsAsBuilt;

    make (timeStretch, signals);
    make (clipper, signals);
    make (inputClipper, signals);
    makeAll (blenders, signals);
    makeAll (inputBlenders, signals);
    make (delayer, signals, pool);
    for (int index = 0; auto& external : externals)
        make (external, numberedKey (keyword::external, index++), signals, pool);
    make (gainPad, signals);

    for (auto* control : { &feedbackControl, &gainDryControl, &lookaheadControl })
        make (*control, signals, 0, 1);
    makeAll (auxControls, signals, 0, 1);
}

void ProgramComponents::reset()
{
    inUse = {};

    // Components that hold vector trees are reset first. The time stretch waits here for a running job.
    timeStretch->detach();
    callAll (rawFuns, &RawFunModulator::reset);
    clipper->clear();
    inputClipper->clear();

    // A PRM publishes under the number that it was built with.
    prms = prmsAsBuilt;
    callAll (prms, &PrmModulator::reset);

    for (const auto& lfo : lfos)
        lfo->configure ({});
    for (const auto& fun : funs)
        fun->configure ({});
    callAll (evfs, &EvfModulator::clear);
    callAll (dnms, &DnmModulator::reset);
    callAll (envs, &EnvModulator::reset);
    callAll (cons, &ConModulator::reset);

    callAll (blenders, &Blender::disable);
    callAll (inputBlenders, &Blender::disable);
    delayer->reset();
    callAll (externals, &ExternalModulator::unload);
    gainPad->configure ({});

    for (const auto& control : auxControls)
        control->assign ({});
    signals->resetValues();
}
} // namespace vorlan
