// Merges one keyword tree into another, element by element.
#include "engine/documents/merging/tree_merge.h"

#include "engine/documents/formats/level_reader.h"
#include "platform/ascii.h"

#include <algorithm>

namespace vorlan
{
namespace
{
bool holdsSelector (const CoreNode& node, std::string_view key, std::string_view value)
{
    return std::ranges::any_of (node.children(),
                                [&] (const auto& child) {
                                    return child->name() == key && containsKeyValue (child.get(), key, value);
                                });
}
} // namespace

void mergeKeywordTree (const CoreNode* source, CoreNode& target, std::string_view selectorKey,
                       std::string_view selectorValue)
{
    if (source == nullptr)
        return;

    if (! selectorKey.empty())
    {
        if (holdsSelector (*source, selectorKey, selectorValue))
            selectorKey = {};
        else if (! containsKeyValue (source, selectorKey, selectorValue))
            return;
    }

    const auto children = source->children();
    for (std::size_t i = 0; i < children.size(); ++i)
    {
        if (isListHead (children, i))
            continue;

        const auto& child = *children[i];
        if (child.isValue())
            target.clearChildren();

        auto* counterpart = target.findChild (child.name());
        if (counterpart == nullptr)
            counterpart = &target.addChild (child.name());
        mergeKeywordTree (&child, *counterpart, selectorKey, selectorValue);
    }
}

void copyKeywordTree (const CoreNode& source, CoreNode& target)
{
    const auto children = source.children();
    for (std::size_t i = 0; i < children.size(); ++i)
        if (! isListHead (children, i))
            copyKeywordTree (*children[i], target.addChild (children[i]->name()));
}

bool containsKeyValue (const CoreNode* node, std::string_view key, std::string_view value)
{
    if (node == nullptr || key == texts::none)
        return false;

    const auto isKey = node->name() == key;
    for (const auto& child : node->children())
        if ((isKey && platform::trimAscii (child->name()) == value)
            || containsKeyValue (child.get(), key, value))
            return true;
    return false;
}
} // namespace vorlan
