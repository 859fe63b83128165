// How the rows of the property tables name the things that they read and write.
#pragma once

#include "engine/processor/processor.h"
#include "engine/processor/properties/property_tables.h"
#include "engine/stages/followers/evf_modulator.h"
#include "engine/stages/modulators/dnm_modulator.h"
#include "engine/stages/modulators/env_modulator.h"
#include "engine/stages/modulators/fun_modulator.h"
#include "engine/stages/modulators/host_parameter.h"
#include "engine/stages/modulators/lfo_modulator.h"
#include "engine/stages/modulators/prm_modulator.h"

namespace vorlan::properties
{
using Settings = ProcessorSettings;
using Header = ProgramHeader;
using Slot = HostParameter::Slot;

// ---- The program's components, by the first index: the rule that bounds it, and the component.

template <typename Several>
inline constexpr Rules each = below (int (std::tuple_size_v<Several>));

inline constexpr Rules eachParameter = each<decltype (ProgramComponents::hostParameters)>;
inline constexpr Rules eachLfo = each<decltype (ProgramComponents::lfos)>;
inline constexpr Rules eachFun = each<decltype (ProgramComponents::funs)>;
inline constexpr Rules eachEvf = each<decltype (ProgramComponents::evfs)>;
inline constexpr Rules eachDnm = each<decltype (ProgramComponents::dnms)>;
inline constexpr Rules eachEnv = each<decltype (ProgramComponents::envs)>;
inline constexpr Rules eachPrm = each<decltype (ProgramComponents::prms)>;
inline constexpr Rules eachEnvSegment =
    eachEnv | below (0, int (std::tuple_size_v<decltype (EnvSettings::levels)>));
inline constexpr Rules eachSignal = below (kSignalCount - 1); // all but OFF

template <auto several>
inline constexpr auto component = [](CorePrcs& p, At i) -> auto&
{
    return *(p.program.components().*several)[std::size_t (i.first)];
};

inline constexpr auto parameter = component<&ProgramComponents::hostParameters>;
inline constexpr auto lfo = component<&ProgramComponents::lfos>;
inline constexpr auto fun = component<&ProgramComponents::funs>;
inline constexpr auto evf = component<&ProgramComponents::evfs>;
inline constexpr auto dnm = component<&ProgramComponents::dnms>;
inline constexpr auto env = component<&ProgramComponents::envs>;
inline constexpr auto prm = component<&ProgramComponents::prms>;

inline ProgramLibrary& library (CorePrcs& p)
{
    return *p.libraries.programs;
}

// ---- Getters of single members, which are `writable`. One that gives a reference has a name, here or above
// its table: inside a table, its trailing return type derails clang-format.

template <auto part, auto member>
inline constexpr auto ofPart = [](CorePrcs& p) -> auto&
{
    return (p.*part).*member;
};

template <auto member>
inline constexpr auto setting = [](CorePrcs& p) -> auto&
{
    return p.settings.*member;
};

template <auto member>
inline constexpr auto status = ofPart<&CorePrcs::status, member>;

template <auto member>
inline constexpr auto loads = [](CorePrcs& p) -> auto&
{
    return p.loader.loads.*member;
};

template <auto member>
inline constexpr auto adopted = ofPart<&CorePrcs::adopted, member>;

template <auto member>
inline constexpr auto units = ofPart<&CorePrcs::units, member>;

template <auto member>
inline constexpr auto kept = ofPart<&CorePrcs::kept, member>;

template <auto member>
inline constexpr auto header = [](CorePrcs& p) -> auto&
{
    return p.program.header.*member;
};

template <auto member>
inline constexpr auto evfSetting = [](CorePrcs& p, At i) -> auto&
{
    return evf (p, i).editSettings().*member;
};

template <auto member>
inline constexpr auto prmDisplay = [](CorePrcs& p, At i) -> auto&
{
    return prm (p, i).display.*member;
};

// These two have no effect until the edits are applied.
template <auto member>
inline constexpr auto dnmEdit = [](CorePrcs& p, At i) -> auto&
{
    return dnm (p, i).edits().*member;
};

template <auto member>
inline constexpr auto envEdit = [](CorePrcs& p, At i) -> auto&
{
    return env (p, i).edits().*member;
};

// ---- An LFO takes its settings whole, and starts anew.

template <auto member>
inline constexpr auto lfoSetting = [] (CorePrcs& p, At i) { return lfo (p, i).settings().*member; };

template <auto member>
inline constexpr auto changeLfo = [] (CorePrcs& p, const auto& value, At i)
{
    auto settings = lfo (p, i).settings();
    settings.*member = value;
    lfo (p, i).configure (settings);
};

// ---- The libraries. A processor without presets answers for them with zero.

template <auto call>
inline constexpr auto ofLibrary = [] (CorePrcs& p) { return (library (p).*call)(); };

template <auto call>
inline constexpr auto ofPresets = [] (CorePrcs& p)
{
    auto* presets = p.libraries.presets.get();
    return presets != nullptr ? (presets->*call)() : decltype ((presets->*call)()) {};
};
} // namespace vorlan::properties
