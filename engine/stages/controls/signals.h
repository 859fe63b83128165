// The names of the signals that a program's modulators publish and its Controls follow.
#pragma once

#include <cstdint>
#include <string_view>

namespace vorlan
{
// In the order in which the panel lists them. Families are scattered: never add to a family's first member,
// ask numberedSignal.
// clang-format off
enum class Signal : std::uint8_t
{
    off,
    lfo1, lfo2, lfo3, lfo4,
    fun1, fun2, fun3, fun4, fun5, fun6, fun7, fun8,
    env1, env2, env3, env4,
    amc1, amc2,
    mix1, mix2, mix3, mix4, mix5, mix6, mix7, mix8,
    lastOutput, gainIn, gainOut,
    evf1, evf2, evf3, evf4,
    dnm1, dnm2,
    prm1, prm2, prm3, prm4, prm5, prm6, prm7, prm8, prm9, prm10, prm11, prm12,
    inLeft, inRight, outLeft, outRight,
    bus1, bus2, bus3, bus4, bus5, bus6, bus7, bus8,
    rateLfo1, rateLfo2, rateLfo3, rateLfo4,
    inMid, outMid,
    rawFun1, rawFun2, rawFun3, rawFun4,
    prm13, prm14, prm15, prm16,
    eat1, eat2, eat3, eat4,
    ert1, ert2, ert3, ert4,
    evf5, eat5, ert5,
    ect1, ect2, ect3, ect4, ect5,
    fun9, fun10, evf6, fun11, fun12, rawFun5, mix9, mix10, delayer1, evf7, evf8,
    fun13, fun14, fun15, fun16, fun17, fun18, fun19, fun20, fun21, fun22, fun23, fun24,
    evf9, evf10, evf11, evf12,
    rawFun6, rawFun7, rawFun8,
    on
};
// clang-format on

inline constexpr int kSignalCount = int (Signal::on) + 1;

struct ModulationNameEntry
{
    std::string_view key;             // the name that programs store, and the only one that is matched
    std::string_view secondName = {}; // shown in its place

    constexpr std::string_view label() const { return secondName.empty() ? key : secondName; }
};

const ModulationNameEntry& entryOf (Signal signal);

// Signal::off for a text that names none. Case matters.
Signal findSignal (std::string_view name);

// ("FUN", 9) is Signal::fun9. Numbers start at 1; one that the family lacks gives Signal::off.
Signal numberedSignal (std::string_view family, int number);
} // namespace vorlan
