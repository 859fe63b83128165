// The catalogue's searches and categories: each takes the lock and asks the part that knows.
#include "engine/library/browsing/category_listing.h"
#include "engine/library/library_names.h"
#include "engine/library/library_parts.h"
#include "engine/library/searches.h"

namespace vorlan
{
// ---- Searches

int ProgramLibrary::findLocationByName (std::string_view name, bool exact) const
{
    const CoreLock::Hold hold (lock);
    return vorlan::findLocationByName (parts->locations, name, exact);
}

int ProgramLibrary::findLocationByFile (std::string_view name) const
{
    const CoreLock::Hold hold (lock);
    return vorlan::findLocationByFile (parts->locations, name, parts->settings.programSubPath);
}

int ProgramLibrary::findLocations (int start, int step, std::span<const CoreString> filter) const
{
    const CoreLock::Hold hold (lock);
    return vorlan::findLocations (parts->locations, start, step, filter);
}

std::vector<CoreString> ProgramLibrary::matchLocations (std::span<const CoreString> filter, int depth) const
{
    const CoreLock::Hold hold (lock);
    return vorlan::matchLocations (parts->locations, filter, depth);
}

CoreString ProgramLibrary::groupKey (std::string_view name) const
{
    return vorlan::groupKey (parts->settings, name);
}

// ---- The category selection

void ProgramLibrary::setCategoryFilter (int level, std::string_view text)
{
    const CoreLock::Hold hold (lock);
    parts->selection.setFilter (level, text);
}

void ProgramLibrary::saveCategoryFilter()
{
    const CoreLock::Hold hold (lock);
    parts->selection.save();
}

void ProgramLibrary::restoreCategoryFilter()
{
    const CoreLock::Hold hold (lock);
    parts->selection.restore();
}

int ProgramLibrary::findSelectedLocations (int start, int step) const
{
    const CoreLock::Hold hold (lock);
    return parts->selection.findLocation (parts->locations, start, step);
}

int ProgramLibrary::matchSelectedCategories()
{
    const CoreLock::Hold hold (lock);
    return parts->selection.match (parts->locations);
}

int ProgramLibrary::matchTopCategories()
{
    const CoreLock::Hold hold (lock);
    return parts->selection.matchTop (parts->locations);
}

int ProgramLibrary::stepCategoryDepth (int step)
{
    const CoreLock::Hold hold (lock);
    return parts->selection.stepDepth (parts->locations, step);
}

CoreString ProgramLibrary::matchListEntry (int index) const
{
    const CoreLock::Hold hold (lock);
    return parts->selection.matchAt (index);
}

// ---- The category tree

void ProgramLibrary::setCategoryTranslations (CoreRef<SectionDictionary> translations)
{
    const CoreLock::Hold hold (lock);
    if (translations.isSet())
        parts->translations = std::move (translations);
}

void ProgramLibrary::buildCategoryTree (bool keepCase, int labelMode)
{
    const CoreLock::Hold hold (lock);
    orOutOfMemory ([&] { parts->tree.build (parts->locations, keepCase, labelMode); });
}

void ProgramLibrary::sortCategoryTree()
{
    const CoreLock::Hold hold (lock);
    orOutOfMemory ([&] { parts->tree.sortTopLevel (*parts->translations); });
}

void ProgramLibrary::setCategoryIndex (int level, int childIndex)
{
    const CoreLock::Hold hold (lock);
    parts->tree.setPathIndex (level, childIndex);
}

int ProgramLibrary::categoryChildCount() const
{
    const CoreLock::Hold hold (lock);
    return parts->tree.childCount();
}

CoreString ProgramLibrary::currentCategoryName()
{
    const CoreLock::Hold hold (lock);
    return parts->tree.currentName();
}

CoreString ProgramLibrary::currentCategoryDisplayName()
{
    const CoreLock::Hold hold (lock);
    return parts->translations->lookup (keyword::category, parts->tree.currentName());
}

bool ProgramLibrary::categoryLeaf() const
{
    const CoreLock::Hold hold (lock);
    return parts->tree.wasLeaf();
}

CoreString ProgramLibrary::setupsByCategoryXml() const
{
    const CoreLock::Hold hold (lock);
    return orOutOfMemory ([&] { return writeCategoryListing (parts->locations, *parts->translations); });
}
} // namespace vorlan
