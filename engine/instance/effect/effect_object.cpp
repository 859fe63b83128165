// The effect object: opening, closing, and the audio.
#include "engine/instance/effect/effect_object.h"

#include "bridges/processor_state.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/instance/bridge/start_record.h"
#include "engine/runtime/log/engine_log.h"

namespace vorlan
{
namespace
{
constexpr int kInputsWithSideChain = 4;
constexpr std::string_view kIdentifierOfFailure = "XXXX";
} // namespace

std::unique_ptr<CoreEfct> CoreEfct::constructSlave (EngineStartRecord& record, Surroundings surroundings)
{
    auto slave = std::make_unique<CoreEfct> (texts::none, std::move (surroundings));
    slave->openInstance ({ .startRecord = &record, .startsController = false, .mayConnect = true });
    return slave;
}

std::unique_ptr<CoreEfct> CoreEfct::constructMaster (const CoreString& documentPath, MasterOptions options,
                                                     Surroundings surroundings)
{
    const auto servedMode = options.servedToRack ? ControllerMode::servedToRack : ControllerMode::served;

    auto master = std::make_unique<CoreEfct> (documentPath, std::move (surroundings));
    master->openInstance ({ .documentPath = documentPath,
                            .mode = options.stopController ? ControllerMode::stopped : servedMode,
                            .isServed = true,
                            .startsController = ! options.withoutThread });
    return master;
}

CoreEfct::CoreEfct (const CoreString& documentPath, Surroundings surroundings)
    : AudioEffectX (surroundings.host), masterDocumentPath (documentPath),
      factory (std::move (surroundings.factory))
{
    bridges::setThreadCount (1);
}

CoreEfct::~CoreEfct()
{
    close();
}

void CoreEfct::open()
{
    const CoreLock::Hold held (stateLock);
    openInstance ({ .documentPath = masterDocumentPath, .mayConnect = masterDocumentPath == texts::none });
}

void CoreEfct::close()
{
    const CoreLock::Hold held (stateLock);
    closeInstance();
}

void CoreEfct::openInstance (const OpenOptions& options)
{
    if (std::exchange (opened, true))
        return;

    const std::string_view form = options.startRecord != nullptr ? "(Slave)" : "(Master)";
    engineLog ({ "CoreEfct open starts ", form }, 0, 7);

    startRecord = options.startRecord;
    declared = {
        .canMono = true, .canReplacing = true, .canDoubleReplacing = true, .programsAreChunks = true
    };
    flexibleChannels = false;
    currentProgram = midiBank = 0;

    try
    {
        updateRateAndBlockSize();
        const ContextArguments arguments { options.documentPath, startRecord, wholeSampleRate(), factory,
                                           options.mayConnect };
        auto made = std::make_unique<OpenInstance> (*this, *this, arguments, options.mode);
        declare (*made, options);
        instance = std::move (made);
    }
    catch (const std::exception& failure)
    {
        engineLogError ("Fatal error", 1);
        engineLogError ({ "the engine could not be opened: ", failure.what() }, 1);
        declared.uniqueId = packUniqueId (kIdentifierOfFailure);
        initialDelay = 0;
    }

    engineLog ({ "CoreEfct open ends ", form }, 0, 7);
    if (! isDisabled() && options.startsController)
        instance->controller.start();
    if (isDisabled() && startRecord != nullptr)
        startRecord->reportFailure();
}

void CoreEfct::declare (OpenInstance& made, const OpenOptions& options)
{
    auto& core = made.core();
    configurationName = made.context.configurationName();

    if (! core.getbb (BoolId::legacyStereoChannel))
    {
        const int configured = core.getbh (ShortId::inputChannels);
        declared.inputs = configured < 0 ? kInputsWithSideChain : configured;
        flexibleChannels = core.getbb (BoolId::carbonCopy);
    }

    // A bridge has no more channels to give, whatever the configuration asks for.
    if (startRecord != nullptr)
        declared.inputs = std::min (declared.inputs, EngineEffect::kNumChannels);
    inputsInUse = declared.inputs;

    const auto identifier = core.getbs (TextId::magic);
    declared.uniqueId =
        packUniqueId (identifier == texts::none ? texts::fallbackIdentifier : identifier.view());
    declared.parameters = made.parameters.count();
    initialDelay = std::max (core.getbl (LongId::latency), 0);
    core.setbb (BoolId::controllerless, options.isServed);

    host.wantEvents();
    updateRateAndBlockSize();
    if (! core.getbb (BoolId::rateDiffersFromConfigured))
        core.setbi (IntId::hostSampleRate, wholeSampleRate());
    core.setbi (IntId::hostBlockLength, blockSize);

    reloadMode = core.getbi (IntId::dynamicRateConversionType);
    if (reloadMode == kReloadAtResumeAndOpen)
        made.chunkStore.applySetupDocument();

    declared.programs = core.getbb (BoolId::extPresetDisable) ? 1 : core.getbi (IntId::presetCount) + 1;
}

void CoreEfct::closeInstance()
{
    if (! std::exchange (opened, false))
        return;

    engineLog ("CoreEfct close starts", 0, 7);
    if (! isDisabled() && startRecord != nullptr && startRecord->controller == &instance->controller)
        startRecord->controller = nullptr;

    if (! isDisabled())
    {
        // The core may live on, in the start record.
        const auto core = instance->context.core();
        instance->abandonWaits();
        instance.reset();
        core->allowLongWaits();
    }
    startRecord = nullptr;
    engineLog ("CoreEfct close ends", 0, 7);
}

void CoreEfct::attachBridge()
{
    if (isDisabled() || startRecord == nullptr)
        return;

    startRecord->engineCore = instance->context.core();
    startRecord->controller = &instance->controller;
    instance->controller.attach();
    instance->panel().setBridgeAttached (true);

    // Without its thread the engine would never boot, and never say so.
    if (! instance->controller.start())
        startRecord->reportFailure();
}

void CoreEfct::reopenOn (EngineStartRecord* record, bool withThread)
{
    const CoreLock::Hold held (stateLock);
    closeInstance();
    openInstance ({ .startRecord = record, .startsController = withThread });

    if (! isDisabled() && record != nullptr && ! record->engineCore.isSet())
    {
        record->engineCore = instance->context.core();
        record->controller = &instance->controller;
        instance->core().setbb (BoolId::controllerAttached, true);
    }
}

template <typename Sample>
void CoreEfct::run (Sample** inputs, Sample** outputs, int frames, bool replace)
{
    if (isDisabled())
        return;

    const double fixed = fixedTempo;
    const AudioCall call { .inputs = reinterpret_cast<const void* const*> (inputs),
                           .outputs = reinterpret_cast<void* const*> (outputs),
                           .frames = frames,
                           .replace = replace,
                           .hostWord = host.processLevel(),
                           .tempo = fixed != 0 ? fixed : host.tempo(),
                           .doublePrecision = std::is_same_v<Sample, double>,
                           .channels = instance->controller.channelCount(),
                           .inputChannels = instance->controller.inputCount (inputsInUse) };

    if (instance->recorder != nullptr)
        instance->recorder->append (call);
    instance->core().process (call);
}

template void CoreEfct::run (float**, float**, int, bool);

void CoreEfct::processDoubleReplacing (double** inputs, double** outputs, int frames)
{
    run (inputs, outputs, frames, true);
}

int CoreEfct::latency() const
{
    return isDisabled() ? 0 : instance->core().latency();
}

int CoreEfct::getTailSize() const
{
    return isDisabled() ? 0 : instance->core().getbl (LongId::tailLength);
}
} // namespace vorlan
