// The one text that stands for a whole instance in a host's project.
#include "engine/instance/core/state_document.h"

#include "engine/documents/formats/xml_text.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/documents/merging/tree_merge.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
// Unlike CoreNode::findPath it makes nothing on the way.
CoreNode* existingAt (CoreNode* node, KeyPath keys)
{
    // Once a key is missing the node stays null for the remaining keys, so a null start or a gap
    // anywhere gives null.
    for (const auto key : keys)
        node = node != nullptr ? node->findChild (key) : nullptr;
    return node;
}

// Slot 1 has its section under "SETUP2". The index is 64 bits wide, so that adding 1 to a number
// read from a document can't overflow.
CoreString sectionKey (std::int64_t slotIndex)
{
    return numberedKey (keyword::setup, slotIndex + 1);
}

// A chunk without elements, like "NOCHUNK", is the section's value.
CoreNode::Owned sectionOf (std::int64_t slotIndex, const CoreString& chunk)
{
    auto section = CoreNode::fromText (sectionKey (slotIndex));
    if (const auto tree = readTreeOrNull (chunk); tree != nullptr && ! tree->isValue())
        copyKeywordTree (*tree, *section);
    else
        section->addChild (chunk);
    return section;
}
} // namespace

CoreString writeStateDocument (const SlotSet& slots, const StoredTexts& stored, bool lazy, bool skipPopups)
{
    // The first slot's chunk is the base into which all else is written, so without a usable one
    // there is nothing to extend.
    const auto base = slots.processorAt (0).getck (lazy);
    if (base.isEmpty() || base == texts::noChunk)
        return base;

    CoreXml_ document;
    document.parse (base);
    const auto put = [&] (std::string_view key, std::string_view content) {
        document.setAtPath ({ keyword::setup, key }, CoreNode::fromText (content), true);
    };
    const auto putIfSet = [&] (std::string_view key, const CoreString& value)
    {
        // An unset text is left out, rather than saved as "0".
        if (value != texts::none)
            put (key, value);
    };

    put (keyword::multi, intToText (slots.count()));
    // POPUPMENU is numbered from 0 and META, below, from 1. Loading relies on the same numbers.
    for (int index = 0; index < StoredTexts::kCount && ! skipPopups; ++index)
        putIfSet (numberedKey (keyword::popupMenu, index), stored.popupMenu (index));

    bool isHosted = false;
    for (int index = 1; index < slots.count(); ++index)
    {
        document.root()->setNodeAtPath ({ keyword::setup, sectionKey (index) },
                                        sectionOf (index, slots.processorAt (index).getck (lazy)), true);
        // The processor's answer stands left of `||`, so each slot from 1 on is asked even when an
        // earlier one has said yes.
        isHosted = slots.processorAt (index).getbb (BoolId::pluginProgram) || isHosted;
    }
    // One hosted slot is enough, and the number written is that of the last slot: with three slots
    // it is 3.
    if (isHosted)
        put (keyword::virelPlugin, intToText (slots.count()));

    for (int index = 0; index < StoredTexts::kCount; ++index)
        putIfSet (numberedKey (keyword::meta, index + 1), stored.meta (index));
    return document.toText (false, false);
}

StateDocument::StateDocument (std::string_view bytes) : text (bytes)
{
    if (text.isEmpty() || text == texts::noChunk)
        return;

    // Set before parsing, so text that can't be read still counts as one slot, and `section (0)`
    // hands it on unchanged.
    slotCount = 1;
    tree = readTreeOrNull (text);
    if (setup() != nullptr)
    {
        slotCount = setup()->getIntOr (keyword::multi, 1);
        hostingNumber = setup()->getIntOr (keyword::virelPlugin, 0);
    }
}

const CoreNode* StateDocument::setup() const
{
    // The node belongs to `tree`, so it is valid only as long as this document.
    return existingAt (tree.get(), { keyword::setup });
}

CoreString StateDocument::section (int index) const
{
    // The first slot gets the whole text, with the sections of the other slots still in it.
    if (index == 0)
        return text;

    const auto key = sectionKey (index);
    // A missing section gives "NOCHUNK" and not the empty text, which means that a slot gets
    // nothing.
    if (setup() == nullptr || ! setup()->hasValue (key))
        return texts::noChunk;
    return writeXmlText (setup()->findChild (key)).trimmed();
}

std::vector<CoreString> StateDocument::chunksForHost (int slots) const
{
    std::vector<CoreString> all (slots);
    // Call this only for a hosted setup and at least one slot. With VIRELPLUGIN at 3, the last
    // slot gets "SETUP3" and the others stay empty.
    all.back() = section (hostingNumber - 1);
    return all;
}

std::vector<CoreString> StateDocument::chunks (int slots) const
{
    // The second pass stops before the host, which had its chunk from `chunksForHost`: MULTI 3
    // with VIRELPLUGIN 3 restores slots 0 and 1.
    const int wanted = holdsHostedSetup() ? std::min (hostingNumber - 1, slotCount) : slotCount;
    // Never more than there are slots: MULTI 5 with three slots restores three. MULTI 2 leaves the
    // third chunk empty, and MULTI 0 restores all three.
    const int restored = wanted > 0 ? std::min (wanted, slots) : slots;

    std::vector<CoreString> all (slots);
    for (int index = 0; index < restored; ++index)
        all[index] = section (index);
    return all;
}

std::optional<NestedState> nestOuterState (std::string_view stateDocument)
{
    const auto tree = readTreeOrNull (stateDocument);
    auto* outer = existingAt (tree.get(), { keyword::setup });
    const int hostingNumber = outer != nullptr ? outer->getIntOr (keyword::virelPlugin, 0) : 0;
    if (hostingNumber <= 0)
        return {};

    auto* section = outer->findChild (sectionKey (hostingNumber - 1));
    auto* nest = existingAt (section, { keyword::setup, keyword::virelPlugin });
    if (nest == nullptr)
        return {};

    // The section lies inside `outer`, which is copied next. An older copy left in place would be
    // copied along, and the state would grow by a level with each round.
    nest->takeChild (keyword::virelInception);
    auto inception = CoreNode::fromText (keyword::virelInception);
    // The copy is made into a node that isn't attached yet. Were it already in the section, the
    // tree would be copied into a part of itself.
    copyKeywordTree (*outer, inception->addChild (keyword::setup));
    nest->addChild (std::move (inception));
    return NestedState { hostingNumber - 1, writeXmlText (section) };
}

std::optional<CoreString> nestedStateIn (std::string_view hostChunk)
{
    // Looks where `nestOuterState` puts its copy. A chunk that can't be read gives a null tree,
    // which ends like one without a copy: no result.
    const auto tree = readTreeOrNull (hostChunk);
    const auto* nested =
        existingAt (tree.get(), { keyword::setup, keyword::virelPlugin, keyword::virelInception });
    if (nested == nullptr)
        return {};
    return writeXmlText (nested);
}
} // namespace vorlan
