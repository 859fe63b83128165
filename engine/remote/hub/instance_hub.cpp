// What all sessions of a server share.
#include "engine/remote/hub/instance_hub.h"

#include "engine/remote/client/remote_engine.h"

namespace vorlan
{
std::int32_t InstanceHub::addInstance (CoreRef<ServedInstance> instance, InstanceKind kind,
                                       std::string_view name)
{
    const CoreLock::Hold held (hubLock);
    const auto index = instances.add (std::move (instance));
    if (kind == InstanceKind::member)
        members.add (index, name);

    ++changes;
    return index;
}

InstanceHub::Attachment InstanceHub::attachInstance (std::int32_t index)
{
    const CoreLock::Hold held (hubLock);
    ++changes;

    Attachment attachment { instances.attach (index) };
    if (auto* member = members.ofInstance (index); member != nullptr && instances.attachCount (index) == 1)
        attachment.first = member->connected = true;
    return attachment;
}

void InstanceHub::detachInstance (std::int32_t index, bool wasFirst)
{
    const CoreLock::Hold held (hubLock);
    ++changes;

    if (instances.detach (index))
        removeMember (index);
    else if (auto* member = members.ofInstance (index); member != nullptr && wasFirst)
        member->connected = false;
}

void InstanceHub::releaseUnusedInstance (std::int32_t index)
{
    const CoreLock::Hold held (hubLock);
    if (! instances.releaseUnused (index))
        return;

    ++changes;
    removeMember (index);
}

std::int32_t InstanceHub::instanceCount() const
{
    const CoreLock::Hold held (hubLock);
    return instances.count();
}

std::int32_t InstanceHub::positionCount() const
{
    const CoreLock::Hold held (hubLock);
    return members.count();
}

std::int32_t InstanceHub::changeCount() const
{
    const CoreLock::Hold held (hubLock);
    return std::int32_t (changes);
}

std::int32_t InstanceHub::sumInstanceValue (std::int32_t timeMeter) const
{
    const CoreLock::Hold held (hubLock);
    std::int64_t sum = 0;
    for (std::int32_t index = 0; index < instances.count(); ++index)
        if (auto* engine = instances.engine (index); engine != nullptr && instances.attachCount (index) > 0)
            sum += engine->getbi (IntId::processingLoad, element (timeMeter));
    return std::int32_t (std::clamp<std::int64_t> (sum, INT32_MIN, INT32_MAX));
}

std::int32_t InstanceHub::sumPoolBytes() const
{
    const CoreLock::Hold held (hubLock);
    std::int64_t sum = 0;
    for (std::int32_t index = 0; index < instances.count(); ++index)
        if (auto* engine = instances.engine (index))
            sum += engine->getbi (IntId::poolBytes);
    return std::int32_t (std::clamp<std::int64_t> (sum, INT32_MIN, INT32_MAX));
}

HubMember InstanceHub::getMember (std::int32_t position)
{
    const CoreLock::Hold held (hubLock);
    const auto* member = members.at (position);
    auto shown = member != nullptr && member->connected ? *member : HubMember {};
    shown.group = texts::defaultGroup;
    return shown;
}

bool InstanceHub::isPositionAttached (std::int32_t position)
{
    const CoreLock::Hold held (hubLock);
    const auto* member = members.at (position);
    return member != nullptr && instances.attachCount (member->instanceIndex) > 0;
}

bool InstanceHub::setMemberSolo (std::int32_t position, bool on)
{
    return setExclusiveSwitch (position, on, &HubMember::solo, &HubMember::mute);
}

bool InstanceHub::setMemberMute (std::int32_t position, bool on)
{
    return setExclusiveSwitch (position, on, &HubMember::mute, &HubMember::solo);
}

bool InstanceHub::setExclusiveSwitch (std::int32_t position, bool on, Switch wanted, Switch excluded)
{
    const CoreLock::Hold held (hubLock);
    auto* member = members.at (position);
    if (member == nullptr)
        return false;

    ++changes;
    member->*wanted = on;
    if (on)
        member->*excluded = false;

    applyGroup (member->group);
    return true;
}

bool InstanceHub::setMemberSwitch (std::int32_t position, bool on)
{
    const CoreLock::Hold held (hubLock);
    auto* member = members.at (position);
    if (member == nullptr)
        return false;

    ++changes;
    member->switchOn = on;
    if (auto* engine = engineAt (position))
        engine->setbb (BoolId::rackDelayOnly, on);
    return true;
}

bool InstanceHub::queryMemberFlag (std::int32_t position, bool loadFinished)
{
    const CoreLock::Hold held (hubLock);
    auto* engine = engineAt (position);
    if (engine != nullptr && engine->getbb (loadFinished ? BoolId::loadFinished : BoolId::filesLoadedOrIdle))
        return true;

    ++changes;
    return false;
}

double InstanceHub::getMemberLevel (std::int32_t position)
{
    const CoreLock::Hold held (hubLock);
    auto* engine = engineAt (position);
    return engine != nullptr ? engine->getbd (DoubleId::secondsSinceConstruction) : -1;
}

void InstanceHub::moveInstance (std::int32_t index, std::int32_t newPosition)
{
    const CoreLock::Hold held (hubLock);
    ++changes;

    const auto oldPosition = members.positionOf (index);
    if (oldPosition < 0 || newPosition > MemberPositions::kHighestMoveTarget)
        return;

    if (newPosition >= 0)
        members.swap (oldPosition, newPosition);
    tellPosition (oldPosition);
    tellPosition (newPosition);
}

const void* InstanceHub::getInstanceEffect (std::int32_t index) const
{
    const CoreLock::Hold held (hubLock);
    const auto* instance = instances.find (index);
    return instance != nullptr ? instance->address() : nullptr;
}

std::int32_t InstanceHub::getInstancePosition (std::int32_t index) const
{
    const CoreLock::Hold held (hubLock);
    auto* engine = instances.engine (index);
    return engine != nullptr ? engine->getbi (IntId::saveLocation) : -2;
}

CoreString InstanceHub::getInstanceLabel (std::int32_t index) const
{
    const CoreLock::Hold held (hubLock);
    auto* engine = instances.engine (index);
    return engine != nullptr ? engine->getbs (TextId::saveName) : "";
}

void InstanceHub::setInstanceLabel (std::int32_t index, const CoreString& label)
{
    const CoreLock::Hold held (hubLock);
    if (auto* engine = instances.engine (index))
        engine->setbs (TextId::saveName, label);
}

CoreString InstanceHub::getInstanceGroup (std::int32_t index) const
{
    const CoreLock::Hold held (hubLock);
    auto* engine = instances.engine (index);
    return engine != nullptr ? engine->getbs (TextId::group) : CoreString (texts::defaultGroup);
}

void InstanceHub::setInstanceGroup (std::int32_t index, const CoreString& group)
{
    const CoreLock::Hold held (hubLock);
    auto* member = members.ofInstance (index);
    if (member == nullptr)
        return;

    const auto left = std::exchange (member->group, group);
    if (auto* engine = instances.engine (index))
        engine->setbs (TextId::group, group);

    applyGroup (left);
    applyGroup (group);
}

bool InstanceHub::probeNextServer()
{
    const auto next = drnvPart().nextServer();
    return next.port >= 1 && RemoteEngine().connect (next.address, next.port);
}

std::int32_t InstanceHub::command (std::int32_t value, std::int32_t type)
{
    return runRegistryCommand (orivPart(), oravPart(), value, type) ? 1 : 0;
}

EngineVariables* InstanceHub::engineAt (std::int32_t position)
{
    const auto* member = members.at (position);
    return member != nullptr ? instances.engine (member->instanceIndex) : nullptr;
}

void InstanceHub::tellPosition (std::int32_t position)
{
    if (auto* engine = engineAt (position))
        engine->setbi (IntId::saveLocation, position);
}

void InstanceHub::applyGroup (const CoreString& group)
{
    for (const auto* changed : members.applyGroup (group))
        if (auto* engine = instances.engine (changed->instanceIndex))
            engine->setbb (BoolId::rackSilent, changed->bypassed);
}

void InstanceHub::removeMember (std::int32_t index)
{
    const auto* member = members.ofInstance (index);
    if (member == nullptr)
        return;

    const auto gone = *member;
    members.remove (index);
    if (gone.solo)
        applyGroup (gone.group);
}
} // namespace vorlan
