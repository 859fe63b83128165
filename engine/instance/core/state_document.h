// The one text that stands for a whole instance in a host's project.
#pragma once

#include "engine/documents/keyword_document.h"
#include "engine/instance/core/slot_set.h"
#include "engine/instance/core/stored_texts.h"

namespace vorlan
{
// It is the first slot's chunk, whose SETUP also gets:
//
//     MULTI              the number of slots
//     POPUPMENU0 to 4    those that are set
//     SETUP2, SETUP3 ..  the chunks of the other slots
//     VIRELPLUGIN        the number of the last slot, from 1, when it hosts the others
//     META1 to 5         those that are set
//
// When the first slot has no chunk, or "NOCHUNK", that is the whole state. The caller holds a permit.
CoreString writeStateDocument (const SlotSet& slots, const StoredTexts& stored, bool lazy, bool skipPopups);

// A state as the host handed it in. Bytes that can't be read are no error: they go to the first slot.
class StateDocument
{
public:
    static constexpr std::size_t kMostBytes = 4 << 20;

    explicit StateDocument (std::string_view bytes);

    // Null when there is none.
    const CoreNode* setup() const;

    bool holdsHostedSetup() const { return slotCount > 1 && hostingNumber > 0; }

    // A chunk for each of that many slots, empty for one that gets nothing. A hosted setup is restored in
    // two passes, between which its host builds the other slots anew.
    std::vector<CoreString> chunksForHost (int slots) const;
    std::vector<CoreString> chunks (int slots) const;

private:
    CoreString section (int index) const;

    const CoreString text;
    CoreNode::Owned tree;
    std::int32_t slotCount = 0; // 0 or less: as many as there are
    std::int32_t hostingNumber = 0;
};

// A host of a setup keeps the state of the whole instance inside its own chunk, one level deep, as
// SETUP / VIRELPLUGIN / VIRELINCEPTION.
struct NestedState
{
    int hostingSlot = 0;
    CoreString hostChunk;
};

// Nothing when the state document has no complete section of a host.
std::optional<NestedState> nestOuterState (std::string_view stateDocument);
std::optional<CoreString> nestedStateIn (std::string_view hostChunk);
} // namespace vorlan
