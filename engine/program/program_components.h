// The modulators, stages and controls of a program. They are built once, and every load configures them in
// place.
#pragma once

#include "engine/program/program_settings.h"
#include "engine/runtime/containers/counted_handle.h"

#include <array>

namespace vorlan
{
class Blender;
class Clipper;
class ConModulator;
class Control;
class CorePool;
class CoreTfun;
class DelayerModulator;
class DnmModulator;
class EnvModulator;
class EvfModulator;
class ExternalModulator;
class FunModulator;
class GainPadHolder;
class HostParameter;
class LfoModulator;
class ModulationNameTable;
class PrmModulator;
class RawFunModulator;
class SyncBusBank;

// Which components the loaded program uses. The tick runs each kind from 0 to its last index, which is -1 for
// none.
struct ComponentsInUse
{
    int lastLfo = -1, lastFun = -1, lastRawFun = -1, lastEvf = -1, lastDnm = -1, lastEnv = -1, lastCon = -1;
    int lastBlender = -1, lastInputBlender = -1, lastExternal = -1;
    bool clipperOn = false, inputClipperOn = false, delayerOn = false;
    bool gainPadProgram = false; // it has the section A1, and no elements
    bool hasAuxSection = false;
};

struct ProgramComponents
{
    template <typename Component, std::size_t count>
    using Several = std::array<CoreRef<Component>, count>;

    // The indexes of the input and the output gain, which the configuration can turn into MIX9 and MIX10.
    static constexpr int kGainIn = 8, kGainOut = 9;

    static constexpr int kPrmCount = 16;

    ProgramComponents (const CoreRef<CorePool>&, const CoreRef<SyncBusBank>&, const ProgramSettings&);

    // Leaves the state of a program that has no sections; the host parameters keep their values.
    void reset();

    CoreRef<ModulationNameTable> signals;
    Several<HostParameter, 128> hostParameters;

    Several<LfoModulator, 4> lfos;
    Several<FunModulator, 24> funs;
    Several<RawFunModulator, 8> rawFuns;
    Several<EvfModulator, 12> evfs;
    Several<DnmModulator, 2> dnms;
    Several<EnvModulator, 2> envs;
    Several<ConModulator, 4> cons;
    Several<PrmModulator, kPrmCount> prms, prmsAsBuilt; // the panel can exchange them

    CoreRef<CoreTfun> timeStretch;
    CoreRef<Clipper> clipper, inputClipper;
    Several<Blender, 12> blenders, inputBlenders;
    CoreRef<DelayerModulator> delayer;
    Several<ExternalModulator, 4> externals;
    CoreRef<GainPadHolder> gainPad;

    // The range of these Controls is 0 to 1.
    CoreRef<Control> feedbackControl, gainDryControl, lookaheadControl;
    Several<Control, 20> auxControls;

    ComponentsInUse inUse;
};
} // namespace vorlan
