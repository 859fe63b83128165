// The start record's commands.
#include "engine/instance/bridge/start_record.h"

namespace vorlan
{
bool EngineStartRecord::command (int code)
{
    if (code == kCreateEffect)
        return createEffect();
    if (code == kDestroyEffect)
        return destroyEffect();
    return slave != nullptr && slave->getBoolVariable (code);
}

void EngineStartRecord::report (EngineOpcode opcode) const
{
    if (callback != nullptr && context != nullptr)
        callback (context, std::int16_t (opcode));
}

void EngineStartRecord::reportFailure() const
{
    if (failureCallback != nullptr && context != nullptr)
        failureCallback (context);
}

bool EngineStartRecord::createEffect()
{
    if (slave != nullptr)
        return false;

    auto created = factory (*this);
    created->setSampleRate (float (sampleRate));
    created->setBlockSize (blockSize);
    created->attach();
    slave = std::move (created);
    return true;
}

bool EngineStartRecord::destroyEffect()
{
    if (slave == nullptr)
        return false;

    slave.reset();
    return true;
}
} // namespace vorlan
