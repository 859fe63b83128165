// The commands about a server, its instances and members, and its ring.
#include "engine/remote/server/hub_command.h"
#include "platform/scheduling.h"

namespace vorlan
{
namespace
{
using Code = RequestCode;
using Call = const CommandCall&;

// Seven bytes hold any address, and the text's terminator makes the eighth.
CoreString addressAsText (const void* address)
{
    // The cast copies the pointer's bytes in memory order, so the text holds raw bytes and not
    // digits. With eight-byte little-endian pointers, 0x00007F0012345678 gives 78 56 34 12 00 7F
    // 00, and the byte left out is the topmost one.
    const auto bytes = std::bit_cast<std::array<char, sizeof address>> (address);
    // The length is stated because an address may hold zero bytes. In the example above, a text
    // measured up to its first zero would end after four bytes.
    return CoreString::constructCounted ({ bytes.data(), bytes.size() - 1 });
}

// Gives the void function of the call a result, so that this command has a value to answer with.
// The function comes from the session, which runs the command on its own thread, and that thread's
// priority is the one to be raised.
bool raisePriority (Call c)
{
    c.raisePriority();
    // A constant: it tells the client that the request was carried out, not which priority the
    // system granted.
    return true;
}

// `findHubCommand` searches this table by code, before that of `registryCommands`, and takes the
// first match, so a second row with the same code would never run. A row whose code lies from
// `audioBlock` to `getah` would not run either, because those codes are turned away before the
// search. `a` and `b` come from the address in the client's message, or from a default pair if it
// has none, and the rows hand them to the hub unchanged. Rows whose lambda returns nothing, such
// as `moveInstance`, have no value to send back.
constexpr HubCommand kCommands[] = {
    { Code::raisePriority, [] (Call c) { return raisePriority (c); } },
    { Code::isAttached, [] (Call c) { return c.isAttached; } },
    { Code::version, [] (Call c) { return c.settings.versionText; } },
    { Code::processId, [] (Call) { return platform::processId(); } },
    { Code::instanceCount, [] (Call c) { return c.hub.instanceCount(); } },
    { Code::positionCount, [] (Call c) { return c.hub.positionCount(); } },
    { Code::changeCount, [] (Call c) { return c.hub.changeCount(); } },
    { Code::serverLoad, [] (Call c) { return c.hub.sumInstanceValue (0); } },
    { Code::serverSecondLoad, [] (Call c) { return c.hub.sumInstanceValue (1); } },
    { Code::poolBytes, [] (Call c) { return c.hub.sumPoolBytes(); } },

    // a is an instance's index.
    { Code::instanceEffect, [] (Call c) { return addressAsText (c.hub.getInstanceEffect (c.a)); } },
    { Code::instancePosition, [] (Call c) { return c.hub.getInstancePosition (c.a); } },
    { Code::moveInstance, [] (Call c) { c.hub.moveInstance (c.a, c.integer()); } },
    { Code::instanceLabel, [] (Call c) { return c.hub.getInstanceLabel (c.a); } },
    { Code::setInstanceLabel, [] (Call c) { c.hub.setInstanceLabel (c.a, c.text()); } },
    { Code::instanceGroup, [] (Call c) { return c.hub.getInstanceGroup (c.a); } },
    { Code::setInstanceGroup, [] (Call c) { c.hub.setInstanceGroup (c.a, c.text()); } },

    // a is a member's position; in the last, b is.
    { Code::memberInstance, [] (Call c) { return c.hub.getMember (c.a).instanceIndex; } },
    { Code::memberName, [] (Call c) { return c.hub.getMember (c.a).name; } },
    { Code::memberKind, [] (Call c) { return std::int32_t (c.hub.getMember (c.a).kind); } },
    { Code::memberSerial, [] (Call c) { return c.hub.getMember (c.a).serial; } },
    { Code::memberSolo, [] (Call c) { return c.hub.getMember (c.a).solo; } },
    { Code::memberBypassed, [] (Call c) { return c.hub.getMember (c.a).bypassed; } },
    { Code::memberSwitch, [] (Call c) { return c.hub.getMember (c.a).switchOn; } },
    { Code::soloOn, [] (Call c) { return c.hub.setMemberSolo (c.a, true); } },
    { Code::soloOff, [] (Call c) { return c.hub.setMemberSolo (c.a, false); } },
    { Code::muteOn, [] (Call c) { return c.hub.setMemberMute (c.a, true); } },
    { Code::muteOff, [] (Call c) { return c.hub.setMemberMute (c.a, false); } },
    { Code::switchOn, [] (Call c) { return c.hub.setMemberSwitch (c.a, true); } },
    { Code::switchOff, [] (Call c) { return c.hub.setMemberSwitch (c.a, false); } },
    { Code::memberLoadFinished, [] (Call c) { return c.hub.queryMemberFlag (c.a, true); } },
    { Code::memberFilesLoadedOrIdle, [] (Call c) { return c.hub.queryMemberFlag (c.a, false); } },
    { Code::memberLevel, [] (Call c) { return c.hub.getMemberLevel (c.a); } },
    { Code::memberAttached, [] (Call c) { return c.hub.isPositionAttached (c.b); } },

    { Code::describeRing, [] (Call c) { return c.hub.drnvPart().describeRing (false); } },
    { Code::mergeRing, [] (Call c) { c.hub.drnvPart().mergeRing (c.text()); } },
    { Code::nextServerAddress, [] (Call c) { return c.hub.drnvPart().nextServer().address; } },
    { Code::nextServerPort, [] (Call c) { return c.hub.drnvPart().nextServer().port; } },
    { Code::setNextServerAddress, [] (Call c) { c.hub.drnvPart().setNextServerAddress (c.text()); } },
    { Code::setNextServerPort, [] (Call c) { c.hub.drnvPart().setNextServerPort (c.integer()); } },
    { Code::probeNextServer, [] (Call c) { return c.hub.probeNextServer(); } },
};
} // namespace

// The span refers to the static table and copies nothing. The pointer that `findHubCommand` takes
// from it therefore stays valid after the span itself is gone.
std::span<const HubCommand> serverCommands()
{
    // The span takes its length from the array's type, so a new row needs no count to be changed
    // elsewhere.
    return kCommands;
}
} // namespace vorlan
