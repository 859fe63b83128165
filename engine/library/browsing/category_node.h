// A category with what it holds, or a program.
#pragma once

#include "engine/runtime/text/engine_string.h"

#include <map>
#include <vector>

namespace vorlan
{
struct CategoryNode
{
    CoreString name;
    int location = -1; // of a program
    std::vector<CategoryNode> children = {};

    // Positions among the children, by trimmed, upper-cased name. They hold until the children are sorted.
    std::map<std::string, std::size_t> subCategories = {};

    // Found among the categories only, since a program may be called like one. A new one is appended.
    CategoryNode& subCategory (const CoreString& categoryName)
    {
        const auto key = categoryName.trimmed().toUpper();
        const auto [place, isNew] = subCategories.try_emplace (key.text(), children.size());
        if (isNew)
            children.push_back ({ categoryName });
        return children[place->second];
    }
};
} // namespace vorlan
