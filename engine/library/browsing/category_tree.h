// The programs as a tree of categories, which a menu walks by child indexes.
#pragma once

#include "engine/documents/section_dictionary.h"
#include "engine/library/browsing/category_node.h"
#include "engine/library/program_entry.h"

namespace vorlan
{
// It shows the locations as they were when it was built. The path outlasts a rebuild, and may no longer fit.
class CategoryTree
{
public:
    CategoryTree();

    void build (const ProgramEntryList& locations, bool keepCase, int labelMode);
    void sortTopLevel (const SectionDictionary& translations);

    void setPathIndex (int level, int childIndex);

    // 0 for a path that doesn't fit.
    int childCount() const;

    // The name of the last node that the path reaches. `wasLeaf` then says whether that node is a leaf.
    CoreString currentName();
    bool wasLeaf() const { return namedALeaf; }

private:
    struct Walk
    {
        const CategoryNode* node;
        bool fits;
    };

    Walk walk() const;

    CategoryNode root;
    std::array<int, 5> path { -1, -1, -1, -1, -1 };
    bool namedALeaf = false;
};

// "17 - Bright Plate".
CoreString numberedLabel (int location, const CoreString& name);
} // namespace vorlan
