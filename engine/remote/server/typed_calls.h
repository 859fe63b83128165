// The server's half of the typed calls and of the audio block.
#pragma once

#include "engine/remote/messages/call_families.h"
#include "engine/remote/messages/link_channel.h"
#include "engine/remote/server/server_files.h"

namespace vorlan
{
// Belongs to one session's thread. Every count that a client states is checked against the bytes that came.
class TypedCallServer
{
public:
    TypedCallServer (LinkChannel& sessionChannel, const ServerFiles& serverFiles)
        : channel (sessionChannel), files (serverFiles)
    {
    }

    // Reads the arguments, calls the engine and answers; for a code that is no typed call it does nothing.
    // False ends the session: the link has failed, or the request makes no sense. The instance has an engine.
    bool serveTypedCall (RequestCode code, ServedInstance& instance);

private:
    template <typename Id, typename Value, typename Argument>
    bool serveGet (const CallFamily<Id, Value, Argument>& family, EngineVariables& engine);

    template <typename Id, typename Value, typename Argument>
    bool serveSet (const CallFamily<Id, Value, Argument>& family, EngineVariables& engine);

    template <typename Id, typename Element>
    bool serveArray (const ArrayFamily<Id, Element>& family, EngineVariables& engine);

    bool serveCommand (EngineVariables& engine);
    bool serveGetChunk (EngineVariables& engine);
    bool serveSetChunk (EngineVariables& engine);
    bool serveFile();
    bool serveBlock (ServedInstance& instance);
    void processInPlace (AudioBlockMessage& block, ServedInstance& instance);

    LinkChannel& channel;
    const ServerFiles& files;

    std::tuple<IndexedValueList<std::int32_t>, IndexedValueList<std::uint8_t>, IndexedValueList<double>,
               IndexedValueList<std::int16_t>>
        lists;
    std::array<LinkField, AudioBlockMessage::kChannels> silentChannels; // for those that did not travel
};
} // namespace vorlan
