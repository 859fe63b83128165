// The catalogue behind an add-on slot's menu: items that each name a file, and may bring images for the skin.
#pragma once

#include "engine/documents/keyword_tree.h"
#include "engine/panel/skin/image_store.h"

namespace vorlan
{
class CoreFsys;
class CorePool;

// The items are read once, from the documents in the folder whose names begin like the root name. One that
// cannot be read adds none. One thread at a time uses it.
class AddonMenu
{
public:
    struct Settings
    {
        CoreString folder, rootName;
        CoreString skinName;                    // an item's images lie in folder / its file's name / this
        CoreString selectionFile = texts::none; // where the last choice is remembered
        bool resizeValues = false;
    };

    // The remembered item's values. The defaults, for when no item is remembered, resize nothing.
    struct Resize
    {
        CoreString name = "";
        double value = 1;
    };

    AddonMenu (CoreRef<CorePool> memoryPool, SkinImageStore& skinImages, const Settings& menuSettings);

    bool isPersistent() const { return settings.selectionFile != texts::none; }

    // Empty unless the settings have resizeValues.
    const std::optional<Resize>& resize() const { return remembered; }

    // In the order of their names. "[Dark]Night" goes into the sub-menu "Dark".
    void buildMenu (CoreNode& menuRoot) const;

    // The files that the items name.
    std::vector<CoreString> fileNames() const;

    // Remembers the name, hands the item's images to the skin, and gives its file. "0" when there is no item.
    CoreString apply (std::string_view name);

private:
    struct AddonItem
    {
        CoreString name, imageSetName;
        double resizeValue = 0;
    };

    void loadDocument (std::string_view path);

    CoreString readSelection() const;
    void writeSelection (std::string_view name) const;

    void applyImageContainer (const AddonItem& item);
    void applyImageFolder (const AddonItem& item);
    void applyImage (CoreFsys& source, std::string_view imageName, const AddonItem& item);
    CoreString imageSetPath (const AddonItem& item) const;

    const CoreRef<CorePool> pool;
    SkinImageStore& images;
    const Settings settings;
    CoreNodeList<AddonItem> items;
    std::optional<Resize> remembered;
};
} // namespace vorlan
