// The factory of the engine's own processors.
#include "engine/instance/core/local_engine.h"
#include "engine/processor/typed_processor.h"

namespace vorlan
{
SlotProcessor makeProcessor (const ProcessorArguments& arguments)
{
    const auto processor = CoreRef<CorePrct>::make (arguments);
    return { processor, [processor] (std::int16_t type) { processor->applyMeterType (type, false); } };
}
} // namespace vorlan
