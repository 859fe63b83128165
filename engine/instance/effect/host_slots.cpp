// The effect object: what a host asks of it besides audio.
#include "engine/documents/keywords/constant_texts.h"
#include "engine/instance/bridge/start_record.h"
#include "engine/instance/effect/effect_object.h"
#include "engine/instance/effect/port_codes.h"
#include "engine/instance/server/engine_server.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/text/text_editing.h"
#include "platform/number_text.h"

namespace vorlan
{
namespace
{
constexpr std::int32_t kLowestSampleRate = 6000;

constexpr int kNoteOn = 0x90, kControlChange = 0xB0, kProgramChange = 0xC0;
constexpr int kBankController = 32;
constexpr int kBanks = 100, kProgramsPerBank = 100;

void startServerOn (EngineStartRecord* record)
{
    try
    {
        if (record != nullptr && ! record->serverListeners.isSet())
            record->serverListeners = startEngineServer (record->engineFolder, record->configurationName);
    }
    catch (const std::exception& failure)
    {
        engineLogError ({ "the engine server could not be started: ", failure.what() }, 1);
    }
}
} // namespace

void CoreEfct::setSampleRate (float rate)
{
    const auto wholeRate = platform::truncateToInt (rate);
    if (wholeRate < kLowestSampleRate)
        return;

    const CoreLock::Hold held (stateLock);
    requestedRate = wholeRate;
    sampleRate = rate;

    if (! isDisabled() && reloadMode >= 0 && reloadMode < kReloadAtResume && applyRequestedRate())
        instance->panel().reloadProgram (batch_step::dynamicReload);
}

// Puts the requested rate in force. True when the program has to be loaded anew for it.
bool CoreEfct::applyRequestedRate()
{
    auto& core = instance->core();
    rateInForce = requestedRate;
    core.setbi (IntId::hostSampleRate, rateInForce);
    if (instance->recorder != nullptr)
        instance->recorder->setRate (rateInForce);

    if (core.getbb (BoolId::bootPending) || ! core.getbb (BoolId::takeRateConversionRequest))
        return false;

    engineLog ({ "DYNAMIC RELOAD: ", intToText (rateInForce) }, 3, 3);
    return true;
}

void CoreEfct::setBlockSize (int frames)
{
    blockSize = frames;
    if (isDisabled())
        return;

    instance->core().setbi (IntId::workerThreshold, frames);
    instance->core().setbi (IntId::hostBlockLength, frames);
}

void CoreEfct::setBlockSizeAndSampleRate (int frames, float rate)
{
    setBlockSize (frames);
    setSampleRate (rate);
}

void CoreEfct::suspend()
{
    if (! isDisabled())
        instance->core().setbv (CommandId::resetBuffers);
}

bool CoreEfct::resume()
{
    const bool sendsEvents = host.wantEvents();
    if (isDisabled())
        return sendsEvents;

    if (reloadMode == kReloadAtResume || reloadMode == kReloadAtResumeAndOpen)
    {
        const CoreLock::Hold held (stateLock);
        if (requestedRate != rateInForce && applyRequestedRate())
        {
            instance->core().getbb (BoolId::refreshLastChunk);
            instance->chunkStore.applySetupDocument();
        }
    }

    instance->core().setbv (CommandId::updateExternalDelay);
    declareLatency (LongId::latency);
    return host.ioChanged();
}

int CoreEfct::declareLatency (LongId id)
{
    return initialDelay = isDisabled() ? 0 : std::max (instance->core().getbl (id), 0);
}

bool CoreEfct::setSpeakerArrangement (const SpeakerArrangement& input, const SpeakerArrangement& output)
{
    const auto verdict = judgeSpeakers (input, output, declared.inputs, flexibleChannels);
    if (verdict.inputsInUse)
        inputsInUse = *verdict.inputsInUse;
    if (! isDisabled())
        instance->core().setbb (BoolId::sideChainRequest, verdict.hasSideChain);
    return verdict.accepted;
}

bool CoreEfct::getSpeakerArrangement (SpeakerArrangement& input, SpeakerArrangement& output) const
{
    if (flexibleChannels)
    {
        input = { .channels = declared.inputs };
        output = { .channels = declared.outputs };
    }
    return flexibleChannels;
}

void CoreEfct::processEvents (std::span<const MidiEvent> events)
{
    if (isDisabled())
        return;

    for (const auto& event : events)
    {
        const int kind = event.status & 0xF0, channel = event.status & 0x0F;
        const int first = event.firstData & 0x7F, second = event.secondData & 0x7F;

        if (kind == kControlChange && first == kBankController)
            midiBank = second < kBanks ? second : 0;
        else if (kind == kNoteOn || kind == kControlChange)
            instance->core().setbi (IntId::midiEvent, second << 24 | first << 16 | kind << 8 | channel,
                                    element (event.deltaFrames, channel));
        else if (kind == kProgramChange)
            instance->panel().loadProgram (midiBank * kProgramsPerBank + first % kProgramsPerBank,
                                           std::int16_t (channel));
    }
}

void CoreEfct::setParameter (int index, float value)
{
    if (! isDisabled())
        instance->parameters.setValue (index, value);
}

float CoreEfct::getParameter (int index) const
{
    return isDisabled() ? 0 : instance->parameters.value (index);
}

CoreString CoreEfct::parameterText (CoreString (EffectParameters::*text) (int) const, int index) const
{
    return isDisabled() ? "" : (instance->parameters.*text) (index);
}

void CoreEfct::setProgram (int program)
{
    currentProgram = program;
    if (program > 0 && program < declared.programs)
        applyPreset (program - 1);
}

void CoreEfct::applyPreset (int preset)
{
    if (! isDisabled())
        setChunk (instance->core().getbs (TextId::presetDocument, element (preset)));
}

std::optional<CoreString> CoreEfct::getProgramNameIndexed (int program) const
{
    if (isDisabled() || program < 0 || program >= declared.programs)
        return {};
    if (program == 0)
        return texts::engineName;
    return instance->core().getbs (TextId::presetName, element (program - 1));
}

std::string_view CoreEfct::getChunk()
{
    if (isDisabled())
        return {};

    try
    {
        if (instance->recorder != nullptr)
            instance->recorder->writeSnapshot();
        return instance->chunkStore.getChunk();
    }
    catch (const std::exception& failure)
    {
        engineLogError ({ "the state could not be saved: ", failure.what() }, 1);
        return {};
    }
}

void CoreEfct::setChunk (std::string_view chunk)
{
    if (isDisabled())
        return;

    updateRateAndBlockSize();
    const CoreLock::Hold betweenTicks (instance->controller.lock());
    instance->panel().restoreState (
        [&]
        {
            instance->core().setbi (IntId::hostSampleRate, wholeSampleRate());
            instance->core().setbi (IntId::updateSampleRate, wholeSampleRate());
            instance->core().setbi (IntId::hostBlockLength, blockSize);
            instance->chunkStore.setChunk (chunk);
        });
}

CoreString CoreEfct::getEffectName() const
{
    return replaceExtension (configurationName, {});
}

CoreString CoreEfct::getVendorString() const
{
    return isDisabled() ? CoreString (texts::vendor) : instance->core().getbs (TextId::vendor);
}

int CoreEfct::canDo (std::string_view ability)
{
    return ability == "receiveVstEvents" || ability == "receiveVstMidiEvent" ? 1 : -1;
}

void CoreEfct::vendorSpecific (VendorCall call, int index, void* pointer, float value)
{
    const auto answer = [pointer] (std::int32_t number)
    {
        if (pointer != nullptr)
            *static_cast<std::int32_t*> (pointer) = number;
    };

    switch (call)
    {
        case VendorCall::reopen:
        case VendorCall::reopenWithoutThread:
            return reopenOn (static_cast<EngineStartRecord*> (pointer), call == VendorCall::reopen);
        case VendorCall::startServer:
            return startServerOn (static_cast<EngineStartRecord*> (pointer));
        case VendorCall::applyFirstPreset:
            return applyPreset (0);
        case VendorCall::skinDefault:
            return answer (isDisabled() ? EffectParameters::kNoDefault
                                        : instance->parameters.skinDefault (index));
        case VendorCall::latency:
            return answer (declareLatency (LongId::rackTotalLatency));
        case VendorCall::fixTempo:
            return fixedTempo.store (value);
    }
}

PortResult CoreEfct::getProperty (PortCode code, int flag, std::span<std::byte> data)
{
    if (flag != 0)
        return PortResult::notHandled;
    return isDisabled() ? PortResult::disabled : readPortRecord (*instance, code, data);
}

PortResult CoreEfct::setProperty (PortCode code, int flag, std::span<const std::byte> data)
{
    if (isDisabled())
        return PortResult::disabled;
    return flag != 0 ? PortResult::notHandled : writePortRecord (*instance, code, data);
}

PortResult CoreEfct::getPropertySize (PortCode code, int flag, std::int32_t& size)
{
    return flag != 0 ? PortResult::notHandled : portRecordSize (instance.get(), code, size);
}
} // namespace vorlan
