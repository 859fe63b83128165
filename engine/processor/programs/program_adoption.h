// Makes a processor play the program that has just been loaded.
#pragma once

#include "engine/processor/audio/block/external_compensation.h"
#include "engine/processor/audio/timing/sample_rate_control.h"
#include "engine/processor/configuration/configuration.h"
#include "engine/processor/programs/adopted_program.h"
#include "engine/processor/programs/unit_setup.h"

namespace vorlan
{
class BlockStep;

// A load runs under one DryPause: release, ProgramChain::load, adopt.
class ProgramAdoption
{
public:
    struct Parts
    {
        Configuration& configuration;
        ProcessorStatus& status;
        AudioGate& gate;
        ProgramChain& program;
        AdoptedProgram& adopted;
        ProgramSwitches& switches;
        UnitSet& units;
        UnitSetup& unitSetup;
        ProgramRate& programRate;
        SampleRateControl& sampleRates;
        ExternalCompensation& compensation;
        BlockStep& blockStep;
        BlockDispatch& dispatch;
    };

    explicit ProgramAdoption (const Parts& processorParts) : parts (processorParts) {}

    // Lets go of the old program's nodes, and forgets its overloads. The route is dry until `adopt`.
    void release();

    // False for a program of another engine version, for an EXTERNAL stage that can't be built, and for lack
    // of memory; it doesn't throw. On success the buffers are clear.
    bool adopt();

private:
    bool suitsThisEngine() const;
    void takeAttributes();
    void takeRouting();
    bool setUpUnits();
    void takeProgramRate();
    bool takeAll();

    Parts parts;
};
} // namespace vorlan
