// All that an effect object has only while it is open, in the order in which it is built.
#include "engine/instance/effect/open_instance.h"

namespace vorlan
{
namespace
{
std::unique_ptr<CaptureRecorder> makeRecorder (EngineVariables& core, const EffectParameters& parameters,
                                               std::int32_t sampleRate)
{
    const auto folder = core.getbs (TextId::dlvrFolder);
    if (folder.isEmpty())
        return nullptr;

    const auto valueAt = [&parameters] (int position) { return parameters.value (position); };
    return std::make_unique<CaptureRecorder> (
        core, ParameterSnapshot::Parameters { parameters.count(), valueAt },
        CaptureSettings { .folder = folder,
                          .periodSeconds = core.getbi (IntId::dlvrPeriod),
                          .captureSeconds = core.getbi (IntId::dlvrTime),
                          .sampleRate = sampleRate });
}

ControllerMode modeFor (EngineContext::ServerLink link, ControllerMode withoutLink)
{
    if (link == EngineContext::ServerLink::none)
        return withoutLink;
    return link == EngineContext::ServerLink::rackClient ? ControllerMode::rackClient
                                                         : ControllerMode::client;
}
} // namespace

OpenInstance::OpenInstance (AudioEffectX& effect, CorePpwr& port, const ContextArguments& arguments,
                            ControllerMode mode)
    : records (port, arguments.startRecord, wakeController), context (arguments, records),
      parameters (panel().handle(), context.skin().description.interfaces,
                  mode == ControllerMode::served || mode == ControllerMode::servedToRack),
      chunkStore (core(), core().sharedSlotObject(), core().getbi (IntId::chunkType)),
      recorder (makeRecorder (core(), parameters, effect.wholeSampleRate())),
      controller (effect, port, context, parameters, wakeController, modeFor (context.linkToServer(), mode))
{
    records.setCore (core());
}

void OpenInstance::abandonWaits() const
{
    panel().close();
    core().abandonWaits();
}

OpenInstance::~OpenInstance()
{
    // An open panel would let the controller finish its boot first, and would keep callers waiting for ever.
    panel().close();
}
} // namespace vorlan
