// Merges lists whose entries are told apart by a "SEQUENCE" number inside them.
#include "engine/documents/merging/sequence_merge.h"

#include "engine/documents/keywords/keywords.h"

namespace vorlan
{
namespace
{
CoreNode* findElement (CoreNode* tree, std::string_view name)
{
    return tree != nullptr ? tree->findDescendant (name) : nullptr;
}
} // namespace

void indexSequence (CoreNodeList<NodeRef>& index, const CoreNode& node, std::string_view key, CoreNode* owner)
{
    for (const auto& child : node.children())
    {
        if (child->isValue())
            continue;

        if (child->isCalled (key))
            index.insert (child->firstChild()->name()).node = owner;
        else
            indexSequence (index, *child, key, owner != nullptr ? owner : child.get());
    }
}

void mergeBySequence (CoreNode* sourceTree, CoreNode* targetTree, std::string_view name)
{
    auto* const source = findElement (sourceTree, name);
    auto* const target = findElement (targetTree, name);
    if (source == nullptr || target == nullptr)
        return;

    CoreNodeList<NodeRef> sourceIndex, targetIndex;
    indexSequence (sourceIndex, *source, keyword::sequence);
    indexSequence (targetIndex, *target, keyword::sequence);

    // An entry can stand in the index under several numbers, so replaced entries stay alive until the merge
    // is done. removeChild returns null for an entry that has already been removed.
    EngineVector<CoreNode::Owned> replaced;
    for (int i = 0; i < sourceIndex.size(); ++i)
    {
        const auto& item = *sourceIndex.at (i);
        auto entry = source->removeChild (item.node);
        if (entry == nullptr)
            continue;

        if (const auto* counterpart = targetIndex.findByName (item.name))
            replaced.push_back (target->removeChild (counterpart->node));
        target->addChild (std::move (entry));
    }
}
} // namespace vorlan
