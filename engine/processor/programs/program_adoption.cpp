// Makes a processor play the program that has just been loaded.
#include "engine/processor/programs/program_adoption.h"

#include "engine/processor/audio/block/block_dispatch.h"
#include "engine/program/program_chain.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/stages/clipping/clipper.h"

namespace vorlan
{
void ProgramAdoption::release()
{
    parts.gate.programAdopted = false;
    parts.units.dropNodes();
    parts.status.timedFlag = false;
}

bool ProgramAdoption::adopt()
{
    engineLog ("buffers allocation starts", 1, 5);
    if (! suitsThisEngine())
        return false;

    try
    {
        parts.gate.programAdopted = orOutOfMemory ([this] { return takeAll(); });
    }
    catch (const CoreAnsx& error)
    {
        engineLogError ({ "The program ", parts.program.header.name, " can't be played: ", error.message() },
                        1);
    }

    if (parts.gate.programAdopted)
        engineLog ({ "name: ", parts.program.header.name }, 0, 2);
    else
        release();

    engineLog ("buffers allocation ends", 1, 5);
    return parts.gate.programAdopted;
}

// The engine versions that a program was made for count only when the data path is a container.
bool ProgramAdoption::suitsThisEngine() const
{
    const auto& header = parts.program.header;
    return ! parts.configuration.paths.isContainer
           || (header.versionFrom.lessOrEqual (texts::engineVersion)
               && texts::engineVersion <= header.versionTo.view());
}

bool ProgramAdoption::takeAll()
{
    takeAttributes();
    takeRouting();
    parts.dispatch.updateSideChain();
    if (! setUpUnits())
        return false;

    takeProgramRate();
    parts.sampleRates.checkRateConversion();
    parts.blockStep.prepare();
    if (! parts.compensation.prepareStages())
        return false;

    parts.dispatch.resetBuffers();
    return true;
}

void ProgramAdoption::takeAttributes()
{
    const auto& program = parts.program;
    const auto& header = program.header;

    auto& adopted = parts.adopted;
    adopted.pexoraElement = header.pexoraElement;
    adopted.pexoraElementName = header.pexoraElementName;
    adopted.pexoraGroup = header.pexoraGroup;
    adopted.firstVectorRate = program.firstVectorRate();
    adopted.programSampleRate = program.secondVectorRate();
    adopted.rateDiffers = program.firstVectorRate() != program.secondVectorRate();
    adopted.rateConversionDisabled = header.forceDisableRateConversion;
    adopted.forceGuiRefresh = header.forceGuiRefresh;
    adopted.groupFlag = std::uint8_t (header.group) != 0;

    parts.gate.softwareBypass = header.softwareBypass;
    parts.switches.adopt (program, parts.configuration.sizes.lookAheadSamples);
    parts.switches.pacingOff = header.invisibleThread || parts.configuration.settings.noDrop;

    if (program.inUse().clipperOn)
        program.components().clipper->applySampledSource();
    if (program.inUse().inputClipperOn)
        program.components().inputClipper->applySampledSource();
}

void ProgramAdoption::takeRouting()
{
    auto& configuration = parts.configuration;
    const auto& header = parts.program.header;

    if (header.routingRomName != texts::nullKeyword
        && header.routingRomName != configuration.settings.routingRomName)
    {
        configuration.settings.routingRomName = header.routingRomName;
        configuration.routingFound = configuration.loadRouting() != ChannelFunctions::kNoDocument;
    }
    if (configuration.settings.dynamicChanFun)
        configuration.channelFunctions.selectVariants (std::int16_t (header.chanFunConfig));
}

bool ProgramAdoption::setUpUnits()
{
    parts.unitSetup.wireUnits();
    parts.unitSetup.updateUnitCount();
    return parts.unitSetup.adjustOptimization (parts.configuration.settings.oTimed);
}

void ProgramAdoption::takeProgramRate()
{
    auto& rate = parts.programRate;
    const auto own = parts.program.header.programRate;
    rate.programRateFromProgram = own >= 1;
    rate.explicitProgramRate = own >= 1 ? own : parts.configuration.settings.programRate.load();
    rate.selectProgramRate (rate.explicitProgramRate, parts.program.programRate());
}
} // namespace vorlan
