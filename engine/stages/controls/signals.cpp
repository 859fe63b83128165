// The names of the signals, in the order of the enumeration.
#include "engine/stages/controls/signals.h"

#include "engine/runtime/text/engine_string.h"
#include "engine/stages/controls/named_table.h"

namespace vorlan
{
namespace
{
// clang-format off
constexpr ModulationNameEntry entries[] = {
    { "OFF" },
    { "LFO1" }, { "LFO2" }, { "LFO3" }, { "LFO4" },
    { "FUN1" }, { "FUN2" }, { "FUN3" }, { "FUN4" }, { "FUN5" }, { "FUN6" }, { "FUN7" }, { "FUN8" },
    { "ENV1" }, { "ENV2" }, { "ENV3" }, { "ENV4" },
    { "AMC1" }, { "AMC2" },
    { "MIX1" }, { "MIX2" }, { "MIX3" }, { "MIX4" }, { "MIX5" }, { "MIX6" }, { "MIX7" }, { "MIX8" },
    { "LSTO" }, { "GAININ" }, { "GAINOUT" },
    { "EVF1" }, { "EVF2" }, { "EVF3" }, { "EVF4" },
    { "DNM1" }, { "DNM2" },
    { "PRM1" }, { "PRM2" }, { "PRM3" }, { "PRM4" }, { "PRM5" }, { "PRM6" },
    { "PRM7" }, { "PRM8" }, { "PRM9" }, { "PRM10" }, { "PRM11" }, { "PRM12" },
    { "IN_L" }, { "IN_R" }, { "OUTL" }, { "OUTR" },
    { "BUS1" }, { "BUS2" }, { "BUS3" }, { "BUS4" }, { "BUS5" }, { "BUS6" }, { "BUS7" }, { "BUS8" },
    { "RATELFO1", "RTELFO1" }, { "RATELFO2", "RTELFO2" },
    { "RATELFO3", "RTELFO3" }, { "RATELFO4", "RTELFO4" },
    { "IN_P" }, { "OUTP" },
    { "RAWFUN1" }, { "RAWFUN2" }, { "RAWFUN3" }, { "RAWFUN4" },
    { "PRM13" }, { "PRM14" }, { "PRM15" }, { "PRM16" },
    { "EAT1" }, { "EAT2" }, { "EAT3" }, { "EAT4" },
    { "ERT1" }, { "ERT2" }, { "ERT3" }, { "ERT4" },
    { "EVF5" }, { "EAT5" }, { "ERT5" },
    { "ECT1" }, { "ECT2" }, { "ECT3" }, { "ECT4" }, { "ECT5" },
    { "FUN9" }, { "FUN10" }, { "EVF6" }, { "FUN11" }, { "FUN12" }, { "RAWFUN5" },
    { "MIX9" }, { "MIX10" }, { "DELAYER1" }, { "EVF7" }, { "EVF8" },
    { "FUN13" }, { "FUN14" }, { "FUN15" }, { "FUN16" }, { "FUN17" }, { "FUN18" },
    { "FUN19" }, { "FUN20" }, { "FUN21" }, { "FUN22" }, { "FUN23" }, { "FUN24" },
    { "EVF9" }, { "EVF10" }, { "EVF11" }, { "EVF12" },
    { "RAWFUN6" }, { "RAWFUN7" }, { "RAWFUN8" },
    { "ON" },
};
// clang-format on

static_assert (std::size (entries) == kSignalCount);
} // namespace

const ModulationNameEntry& entryOf (Signal signal)
{
    return entries[int (signal)];
}

Signal findSignal (std::string_view name)
{
    return Signal (indexOfKey (entries, name));
}

Signal numberedSignal (std::string_view family, int number)
{
    return findSignal (CoreString::concat (family, CoreString::constructFromInt (number)));
}
} // namespace vorlan
