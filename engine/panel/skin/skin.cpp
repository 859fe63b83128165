// Builds a skin from its container, its patch and its add-ons.
#include "engine/panel/skin/skin.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/documents/merging/patch_list.h"
#include "engine/documents/merging/tree_merge.h"
#include "engine/panel/skin/readers/skin_readers.h"
#include "engine/panel/skin/skin_files.h"
#include "engine/runtime/engine_error.h"
#include "engine/runtime/files/folders.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/storage/file_system.h"

namespace vorlan
{
namespace
{
void loadSkinFile (CoreFsys& container, std::string_view path, const CoreRef<CoreFsys>& dataContainer,
                   std::string_view alternatePath)
{
    if (! alternatePath.empty() && fileExists ({}, alternatePath))
        container.load (alternatePath, texts::none, true);
    else
        container.load (path, texts::none, true, dataContainer);
}

CoreNode::Owned readDescription (const CoreFsys& container)
{
    const auto text = container.readItemText (texts::skinDescriptionFile);
    return text ? readTreeOrNull (*text) : nullptr;
}

// Merges the add-on's description into the skin's. The other files become items of the skin's container.
void mergeAddonFolder (Skin& skin, const CoreString& path)
{
    const auto folder = CoreString::concat (path, texts::slash);
    for (const auto& name : listVisibleFiles (folder, "*"))
    {
        const auto file = CoreString::concat (folder, name);
        if (name.toUpper() == texts::skinDescriptionFile)
            mergeKeywordTree (readSkinDocument (file).get(), *skin.document.root());
        else
            skin.container->addItemFile (name, file, true);
    }
}

// The add-on's description is read from a container of its own. In the skin's container, an add-on without
// one would seem to have that of the skin or of an earlier add-on.
void mergeAddonContainer (Skin& skin, const CoreString& path)
{
    skin.container->loadFile (path);

    CoreFsys addon (skin.pool, CoreString::concat (path, texts::slash));
    if (addon.loadFile (path))
        mergeKeywordTree (readDescription (addon).get(), *skin.document.root());
}

// Without a description of its own, a skin takes neither patch nor add-ons.
void readDocument (Skin& skin, const CoreRef<PatchList>& patchList, std::span<const CoreString> addonPaths)
{
    auto root = readDescription (*skin.container);
    if (root == nullptr)
        return;

    skin.document.setRoot (std::move (root));
    if (patchList.isSet())
        patchList->applyToDocument (skin.document, keyword::skin);

    for (const auto& path : addonPaths)
        if (isSkinContainer (path))
            mergeAddonContainer (skin, path);
        else if (! path.isEmpty())
            mergeAddonFolder (skin, path);
}

void readSections (Skin& skin, bool altShortcut)
{
    const auto sections = SkinSection (skin.document.root()).section (keyword::skin);
    skin.hasButtons = bool (sections.section (keyword::buttons));

    readDisplaySections (sections, skin.description);
    readSliders (sections, skin.description);
    readSetupItems (sections, skin.description, altShortcut);
    readOtherControls (sections, skin.description);
}

void provideFontSet (SkinDescription& description)
{
    if (description.fontSetCount() == 0)
        description.fontSetNames.emplace_back (texts::defaultSkinName);

    description.elements.fontSets.resize (description.fontSetNames.size());
}
} // namespace

Skin::Skin()
{
    provideFontSet (description);
}

Skin::Skin (CoreRef<CorePool> memoryPool, std::string_view skinPath, const CoreRef<CoreFsys>& dataContainer,
            const CoreRef<PatchList>& patchList, std::string_view alternateSkinFile,
            std::span<const CoreString> addonPaths, bool altShortcut)
    : folder (CoreString::concat (skinPath, texts::backslash)), pool (std::move (memoryPool)),
      container (CoreRef<CoreFsys>::make (pool, folder))
{
    if (isSkinContainer (skinPath))
        loadSkinFile (*container, skinPath, dataContainer, alternateSkinFile);

    try
    {
        readDocument (*this, patchList, addonPaths);
        readSections (*this, altShortcut);
    }
    catch (const CoreAnsx& failure)
    {
        engineLogError ({ "the skin ", skinPath, " was not read to its end: ", failure.message() }, 1);
    }

    provideFontSet (description);
}
} // namespace vorlan
