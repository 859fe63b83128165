// The whole library as one document, ordered by category.
#include "engine/library/browsing/category_listing.h"

#include "engine/documents/keyword_document.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/library/browsing/category_tree.h"

#include <algorithm>

namespace vorlan
{
namespace
{
void appendCategoryNodes (CoreNode& parent, CategoryNode& category, const SectionDictionary& translations)
{
    std::ranges::stable_sort (category.children, {}, [] (const auto& child) { return child.name.view(); });
    for (auto& child : category.children)
    {
        auto& node = parent.addChild (keyword::node);
        if (child.location >= 0)
        {
            node.addChild (keyword::name).addChild (numberedLabel (child.location, child.name));
            continue;
        }

        auto label = translations.lookup (keyword::category, child.name);
        node.addChild (keyword::category).addChild (label.append (" (").append (child.name).append (")"));
        appendCategoryNodes (node, child, translations);
    }
}
} // namespace

CoreString writeCategoryListing (const ProgramEntryList& locations, const SectionDictionary& translations)
{
    CategoryNode top;
    locations.forEachUsed (
        [&] (int index, const ProgramEntry& entry)
        {
            auto* node = &top;
            for (const auto& category : entry.category)
            {
                if (category.isEmpty())
                    break;
                node = &node->subCategory (category.toUpper());
            }
            node->children.push_back ({ entry.name, index });
        });

    CoreXml_ document;
    document.resetToElement (keyword::setup);
    appendCategoryNodes (*document.root()->firstChild(), top, translations);
    return document.toText (false, false);
}
} // namespace vorlan
