// Builds a processor's parts, and takes them down.
#include "engine/processor/processor.h"

#include "engine/runtime/log/engine_log.h"

namespace vorlan
{
namespace
{
constexpr int kMessageLines = 1, kMessageWidth = 256;

// Twice the configured length of the fade, in milliseconds.
int longestFadeWait (const Configuration& configuration)
{
    return configuration.sizes.fadeInLength > 0 ? configuration.settings.fadeInBypass / 500 : 0;
}

ProgramSettings programSettings (const Configuration& configuration)
{
    const auto& settings = configuration.settings;
    return { .lastElement = settings.hDimMax,
             .vectorSubPath = settings.vectorSubPath,
             .longestKernelMicroseconds = settings.lFreqd,
             .lookAheadSamples = configuration.sizes.lookAheadSamples,
             .mix9 = settings.mix9,
             .mix10 = settings.mix10,
             .disableEvf = settings.disableEvf,
             .disableSideChain = settings.disableSideChain,
             .forceDirac = settings.forceDirac,
             .stretchFadeMicroseconds = settings.tmsXFade,
             .stretchFadeCurve = settings.convXFadeSmooth,
             .stretchTailMicroseconds = settings.tmsTrimEnd };
}
} // namespace

// clang-format off
CorePrcs::CorePrcs (const ProcessorArguments& arguments)
    : configuration (arguments, midiMap),
      status (settings.forceInitRate, settings.bpmDefault),
      gate (longestFadeWait (configuration)),
      libraries (configuration, arguments.cacheOff),
      messageLines (CoreRef<MessageLines>::make (kMessageLines, kMessageWidth)),
      units (arguments.pool, settings, configuration.sizes, arguments.syncBusBank),
      program (arguments.pool, libraries.fileSystem, arguments.syncBusBank, programSettings (configuration)),
      hostControls (status, program, midiMap),
      programRate (arguments.pool, settings, units, status.sampleRate),
      sampleRates (settings, status, gate, program, adopted, programRate),
      clock (settings, status, gate, program, units, programRate),
      meters (arguments.pool, settings, status, gate, program),
      compensation (arguments.pool, settings, configuration.sizes, gate, program, status.sampleRate),
      rings (arguments.pool, configuration.sizes.workRingLength),
      blockStep (arguments.pool, configuration.sizes.dspBlockLength,
                 { settings, status, program, switches, units, rings, clock, meters, hostControls, compensation,
                   cpuLoad }),
      dispatch (arguments.pool, { settings, configuration.sizes, gate, program, switches, units, rings, blockStep }),
      entry (arguments.pool, { settings, configuration.sizes, status, gate, switches, units, programRate, clock,
                               compensation, cpuLoad, dispatch }),
      standby (gate, dispatch, program),
      unitSetup ({ arguments.pool, settings, configuration.sizes, status.sampleRate, gate, program, switches,
                   units, programRate, dispatch }),
      adoption ({ configuration, status, gate, program, adopted, switches, units, unitSetup, programRate,
                  sampleRates, compensation, blockStep, dispatch })
// clang-format on
{
    program.setMessageLines (messageLines);
    program.setProgramRate (status.sampleRate);
    program.rateConversion = settings.rateConversion;
}

CorePrcs::~CorePrcs()
{
    // The worker may still be at its last block.
    const AudioGate::Pause pause (gate);
    adoption.release();
    engineLog ("CorePrcs main died", 0, 7);
}
} // namespace vorlan
