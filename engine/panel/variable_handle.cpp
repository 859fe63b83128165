// The panel's way to the engine's variables.
#include "engine/panel/variable_handle.h"

#include "engine/runtime/text/runtime_texts.h"

#include <algorithm>

namespace vorlan
{
bool CoreHandle::getbb (BoolId id, VariableAddress address)
{
    const auto value = core.variables().getbb (id, here (address));
    if (id == BoolId::runBatchStep)
        followUpBatchStep();
    return value;
}

void CoreHandle::followUpBatchStep()
{
    auto& variables = core.variables();
    const auto last = inInstance (lastSlot());

    if (variables.getbb (BoolId::locationLoaded, last) && variables.getbb (BoolId::libraryReloadDue, last))
        variables.setbi (IntId::selectProgram, 0, last);

    if (variables.getbb (BoolId::hostedSetupChanged, last))
        setbv (CommandId::reloadSetup);

    core.applyPendingReorder();
}

void CoreHandle::setbb (BoolId id, bool value, VariableAddress address)
{
    if (id != BoolId::instanceSelectable)
        return core.variables().setbb (id, value, here (address));

    instanceSelectable = value;
    shownInstance = value ? std::int16_t (0) : kCoreLevel;
}

std::int16_t CoreHandle::getbh (ShortId id, VariableAddress address)
{
    return id == ShortId::shownInstance ? instance() : core.variables().getbh (id, here (address));
}

void CoreHandle::setbh (ShortId id, std::int16_t value, VariableAddress address)
{
    if (id != ShortId::shownInstance)
        return core.variables().setbh (id, value, here (address));

    if (instanceSelectable)
    {
        const auto last = core.variables().getbh (ShortId::instanceCount) - 1;
        shownInstance = std::int16_t (std::min (std::max<int> (value, 0), last));
    }
}

void CoreHandle::setbv (CommandId id, VariableAddress address)
{
    core.variables().setbv (id, here (address));
    if (id == CommandId::showLastSlot || id == CommandId::reloadSetup)
        shownInstance = lastSlot();
}

CoreString CoreHandle::serverName() const
{
    return core.isRemote() ? core.serverName() : CoreString (texts::none);
}

double CoreHandle::getbd (DoubleId id, VariableAddress address)
{
    return core.variables().getbd (id, here (address));
}

void CoreHandle::setbd (DoubleId id, double value, VariableAddress address)
{
    core.variables().setbd (id, value, here (address));
}

std::int32_t CoreHandle::getbl (LongId id, VariableAddress address)
{
    return core.variables().getbl (id, here (address));
}

void CoreHandle::setbl (LongId id, std::int32_t value, VariableAddress address)
{
    core.variables().setbl (id, value, here (address));
}

std::int32_t CoreHandle::getbi (IntId id, VariableAddress address)
{
    return core.variables().getbi (id, here (address));
}

void CoreHandle::setbi (IntId id, std::int32_t value, VariableAddress address)
{
    core.variables().setbi (id, value, here (address));
}

CoreString CoreHandle::getbs (TextId id, VariableAddress address)
{
    return core.variables().getbs (id, here (address));
}

void CoreHandle::setbs (TextId id, const CoreString& value, VariableAddress address)
{
    core.variables().setbs (id, value, here (address));
}
} // namespace vorlan
