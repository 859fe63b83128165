// What all sessions of a server share: its engines, its members, its peers and its installable parts.
#pragma once

#include "engine/remote/hub/hub_instances.h"
#include "engine/remote/hub/hub_peers.h"
#include "engine/remote/hub/member_positions.h"
#include "engine/remote/hub/registry_parts.h"
#include "engine/remote/hub/ring_part.h"

namespace vorlan
{
// Any thread but the audio thread may call it. Indexes and positions come from clients: one that names
// nothing gives the operation's empty result.
//
// Engines are asked under the hub's lock, which keeps them alive, but none is destroyed under it, and no link
// is used under it.
class InstanceHub
{
public:
    struct Attachment
    {
        CoreRef<ServedInstance> instance; // empty when it failed, and then nothing is to be detached
        bool first = false;               // of a member's users
    };

    // Returns its index. The name is a member's.
    std::int32_t addInstance (CoreRef<ServedInstance> instance, InstanceKind kind, std::string_view name);
    Attachment attachInstance (std::int32_t index);

    // The last user's detach releases the instance. Whoever drops their handle beforehand doesn't have to
    // wait for its destruction.
    void detachInstance (std::int32_t index, bool wasFirst);

    // For whoever made an instance, when they leave: nobody else may know of it.
    void releaseUnusedInstance (std::int32_t index);

    std::int32_t instanceCount() const;
    std::int32_t positionCount() const;

    // Clients watch it to know when to read the members again.
    std::int32_t changeCount() const;

    // The processing load of the instances in use, by one of their time meters, and the memory of all.
    std::int32_t sumInstanceValue (std::int32_t timeMeter) const;
    std::int32_t sumPoolBytes() const;

    // By position. A member shows only while its first user is attached, and its group never does.
    HubMember getMember (std::int32_t position);
    bool isPositionAttached (std::int32_t position);
    bool setMemberSolo (std::int32_t position, bool on);
    bool setMemberMute (std::int32_t position, bool on);
    bool setMemberSwitch (std::int32_t position, bool on);

    // Whether the member's load has finished or, without `loadFinished`, whether its files are loaded. The
    // answer false raises the change count.
    bool queryMemberFlag (std::int32_t position, bool loadFinished);
    double getMemberLevel (std::int32_t position); // -1 for none

    // By index. Two members change places; a negative position only tells the engine its present one.
    void moveInstance (std::int32_t index, std::int32_t newPosition);
    const void* getInstanceEffect (std::int32_t index) const;
    std::int32_t getInstancePosition (std::int32_t index) const; // -2 for none
    CoreString getInstanceLabel (std::int32_t index) const;
    void setInstanceLabel (std::int32_t index, const CoreString& label);
    CoreString getInstanceGroup (std::int32_t index) const;
    void setInstanceGroup (std::int32_t index, const CoreString& group);

    HubPeers& peers() { return peerList; }

    // Whether the ring names a next server, and that one greets.
    bool probeNextServer();

    CoreOriv& orivPart() { return oriv.current(); }
    CoreOrav& oravPart() { return orav.current(); }
    CoreDrnv& drnvPart() { return drnv.current(); }

    // Null brings the default back. A part must outlive the sessions that may be calling it.
    void installOrivPart (CoreOriv* part) { oriv.installed = part; }
    void installOravPart (CoreOrav* part) { orav.installed = part; }
    void installDrnvPart (CoreDrnv* part) { drnv.installed = part; }

    CoreString listText (std::int32_t number) { return orivPart().listText (true, 0, number); }
    bool storeText (std::string_view text, std::int32_t number)
    {
        return orivPart().storeText (text, number);
    }
    std::int32_t command (std::int32_t value, std::int32_t type);

private:
    template <typename Part>
    struct Installable
    {
        Part& current()
        {
            auto* part = installed.load();
            return part != nullptr ? *part : fallback;
        }

        Part fallback;
        std::atomic<Part*> installed { nullptr };
    };

    using Switch = bool HubMember::*;

    bool setExclusiveSwitch (std::int32_t position, bool on, Switch wanted, Switch excluded);

    // These expect the lock to be held.
    EngineVariables* engineAt (std::int32_t position);
    void tellPosition (std::int32_t position);
    void applyGroup (const CoreString& group);
    void removeMember (std::int32_t index); // its solo ends with it

    mutable CoreLock hubLock;
    HubInstances instances;
    MemberPositions members;
    std::uint32_t changes = 0;

    HubPeers peerList;
    Installable<CoreOriv> oriv;
    Installable<CoreOrav> orav;
    Installable<CoreDrnv> drnv;
};
} // namespace vorlan
