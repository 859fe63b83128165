// The programs as a tree of categories.
#include "engine/library/browsing/category_tree.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/documents/keywords/keywords.h"

#include <algorithm>

namespace vorlan
{
namespace
{
constexpr int kNameOnlyLabels = 2;
} // namespace

CategoryTree::CategoryTree() : root { texts::root } {}

void CategoryTree::build (const ProgramEntryList& locations, bool keepCase, int labelMode)
{
    root = { texts::root };
    locations.forEachUsed (
        [&] (int index, const ProgramEntry& entry)
        {
            auto* node = &root;
            for (const auto& category : entry.category)
                if (! category.isEmpty())
                    node = &node->subCategory (keepCase ? category : category.toUpper());
            node->children.push_back (
                { labelMode == kNameOnlyLabels ? entry.name : numberedLabel (index, entry.name), index });
        });
}

void CategoryTree::sortTopLevel (const SectionDictionary& translations)
{
    std::multimap<std::string, CategoryNode> byDisplayName;
    for (auto& child : root.children)
    {
        const auto displayName = translations.lookup (keyword::category, child.name);
        byDisplayName.emplace (displayName.view(), std::move (child));
    }

    root.children.clear();
    for (auto& [displayName, child] : byDisplayName)
        root.children.push_back (std::move (child));
}

void CategoryTree::setPathIndex (int level, int childIndex)
{
    if (level >= 0 && level < std::ssize (path))
        path[std::size_t (level)] = childIndex;
}

int CategoryTree::childCount() const
{
    const auto [node, fits] = walk();
    return fits ? int (node->children.size()) : 0;
}

CoreString CategoryTree::currentName()
{
    const auto* node = walk().node;
    namedALeaf = node->children.empty();
    return node->name;
}

CategoryTree::Walk CategoryTree::walk() const
{
    const auto* node = &root;
    for (const auto index : path)
    {
        if (index < 0)
            break;
        if (index >= std::ssize (node->children))
            return { node, false };
        node = &node->children[std::size_t (index)];
    }
    return { node, true };
}

CoreString numberedLabel (int location, const CoreString& name)
{
    return CoreString::constructFromInt (location).append (" - ").append (name);
}
} // namespace vorlan
