// A processor that hosts a setup: the processors of another configuration, which play in front of it.
#include "engine/instance/core/hosted_setup.h"

#include "engine/runtime/files/paths.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr std::int16_t kNumberDuringReload = -2;

ProcessorArguments argumentsForSetupOf (EngineVariables& host, const ProcessorArguments& shared)
{
    const auto path = host.getbs (TextId::locationPath, element (host.getbi (IntId::currentLocation)));
    return { .pool = shared.pool,
             .moduleFolder = fileFolder (path),
             .sampleRate = host.getbi (IntId::sampleRate),
             .configFileName = fileName (path, true),
             .container = CoreFsys::constructBare (shared.pool),
             .syncBusBank = shared.syncBusBank };
}

SlotSet::Slots bootSetupOf (EngineVariables& host, const ProcessorFactory& factory,
                            const ProcessorArguments& shared)
{
    const auto meterType = host.getbh (ShortId::meterType);
    host.setbh (ShortId::instanceNumber, kNumberDuringReload);
    auto arguments = argumentsForSetupOf (host, shared);

    SlotSet::Slots slots;
    CoreString firstListName;
    for (int number = 1, count = 1; number <= count; ++number)
    {
        arguments.setupNumber = number;
        auto& slot = *slots.emplace_back (std::make_unique<ProcessorSlot> (factory (arguments), number - 1));
        auto& processor = *slot.processor.variables;

        if (number == 1)
        {
            processor.setbh (ShortId::meterType, meterType);
            count = processor.getbh (ShortId::setupCount);
            firstListName = processor.getbs (TextId::setupRomName);
        }
        else
            processor.setbs (TextId::setupRomName, numberedListName (firstListName, number));

        processor.setbb (BoolId::skinChoiceHidden, true);
        processor.setbh (ShortId::instanceNumber, std::int16_t (number));
    }

    for (const auto& slot : slots)
        slot->worker.postSetbb (BoolId::bootStep, true);
    for (const auto& slot : slots)
        slot->worker.wait();
    return slots;
}
} // namespace

SlotSet::Slots buildSlotsAround (const SlotProcessor& host, bool hostsSetup, const ProcessorFactory& factory,
                                 const ProcessorArguments& shared)
{
    auto slots = hostsSetup ? bootSetupOf (*host.variables, factory, shared) : SlotSet::Slots();
    slots.push_back (std::make_unique<ProcessorSlot> (host, int (slots.size())));
    slots.back()->forceBlockMode = hostsSetup;
    return slots;
}

CoreString numberedListName (std::string_view firstName, int number)
{
    return fileName (firstName, true).append (intToText (number)).append (fileExtension (firstName));
}
} // namespace vorlan
