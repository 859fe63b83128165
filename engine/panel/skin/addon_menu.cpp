// The catalogue behind an add-on slot's menu.
#include "engine/panel/skin/addon_menu.h"

#include "engine/documents/keyword_document.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/panel/skin/readers/skin_section.h"
#include "engine/panel/skin/skin_files.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/files/text_files.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/text/text_editing.h"
#include "engine/storage/file_system.h"

namespace vorlan
{
namespace
{
// The group of the items that have none. They stand at the menu's top level.
constexpr std::string_view kTopLevelGroup = keyword::item;

CoreString groupOf (const CoreString& name)
{
    const auto opening = name.find ("[");
    if (opening == 0)
        return kTopLevelGroup;

    const auto group = midText (name, opening + 1, name.find ("]") - opening - 1);
    return group.trimmed().isEmpty() ? kTopLevelGroup : group.view();
}

bool isImage (std::string_view name)
{
    return fileExtension (name) == texts::pngExtension;
}
} // namespace

AddonMenu::AddonMenu (CoreRef<CorePool> memoryPool, SkinImageStore& skinImages, const Settings& menuSettings)
    : pool (std::move (memoryPool)), images (skinImages), settings (menuSettings)
{
    const auto pattern = CoreString::concat (fileName (settings.rootName, true), "*");
    for (const auto& name : listVisibleFiles (settings.folder, pattern))
        loadDocument (CoreString::concat (settings.folder, name));

    if (! settings.resizeValues)
        return;

    const auto* item = items.findByName (readSelection());
    remembered = item != nullptr ? Resize { item->imageSetName, item->resizeValue } : Resize {};
}

void AddonMenu::loadDocument (std::string_view path)
{
    const auto root = readSkinDocument (path);
    for (const auto& child : SkinSection (root.get()).section (keyword::setup).children())
    {
        const SkinSection section (child.get());
        const auto name = section.text (keyword::fileName, texts::none);
        if (name == texts::none)
            continue;

        auto& item = items.insert (name);
        item.imageSetName = section.text (keyword::originalFileName, texts::none);
        item.resizeValue = section.number (keyword::resizeValue);
    }
}

void AddonMenu::buildMenu (CoreNode& menuRoot) const
{
    // Groups come in the order of their first items. Names that differ only in letter case are one group.
    CoreNode groups (keyword::addon);
    items.forEach (
        [&] (const AddonItem& item)
        {
            const auto name = groupOf (item.name);
            auto* group = groups.findChild (name);
            (group != nullptr ? *group : groups.addChild (name)).addChild (item.name);
        });

    for (const auto& group : groups.children())
    {
        auto& parent = group->isCalled (kTopLevelGroup) ? menuRoot : menuRoot.addChild (group->name());
        for (const auto& line : group->children())
            parent.addChild (line->name());
    }
}

std::vector<CoreString> AddonMenu::fileNames() const
{
    std::vector<CoreString> names;
    items.forEach ([&] (const AddonItem& item) { names.push_back (item.imageSetName); });
    return names;
}

CoreString AddonMenu::apply (std::string_view name)
{
    writeSelection (name);

    const auto* item = items.findByName (name);
    if (item == nullptr)
        return texts::none;

    if (isSkinContainer (settings.skinName))
        applyImageContainer (*item);
    else
        applyImageFolder (*item);
    return item->imageSetName;
}

// "0", which is no item's name, when nothing is remembered.
CoreString AddonMenu::readSelection() const
{
    const auto root = isPersistent() ? readSkinDocument (settings.selectionFile) : nullptr;
    return SkinSection (root.get()).section (keyword::persistent).text (keyword::popupMenu, texts::none);
}

void AddonMenu::writeSelection (std::string_view name) const
{
    if (! isPersistent() || name.empty() || name == texts::none)
        return;

    CoreXml_ document;
    document.setAtPath ({ keyword::persistent, keyword::popupMenu }, CoreNode::fromText (name), true);
    if (! writeDocumentFile (settings.selectionFile, document.toText (false, false), false))
        engineLogFileError (settings.selectionFile, 1);
}

CoreString AddonMenu::imageSetPath (const AddonItem& item) const
{
    return CoreString::concat (settings.folder, item.imageSetName)
        .append (texts::slash)
        .append (settings.skinName);
}

// Where the item's file is a container too, the images' container lies within it.
void AddonMenu::applyImageContainer (const AddonItem& item)
{
    CoreRef<CoreFsys> outer;
    if (isSkinContainer (item.imageSetName))
    {
        outer = CoreFsys::constructBare (pool);
        outer->loadFile (CoreString::concat (settings.folder, item.imageSetName));
    }

    CoreFsys source (pool);
    source.load (imageSetPath (item), texts::none, false, outer);
    for (int index = 0; index < source.itemCount(); ++index)
        applyImage (source, source.itemName (index), item);
}

void AddonMenu::applyImageFolder (const AddonItem& item)
{
    const auto folder = imageSetPath (item).append (texts::slash);

    CoreFsys source (pool, folder);
    for (const auto& name : listVisibleFiles (folder, "*"))
        applyImage (source, name, item);
}

void AddonMenu::applyImage (CoreFsys& source, std::string_view imageName, const AddonItem& item)
{
    if (! isImage (imageName))
        return;

    if (const auto id = source.openItem (imageName); source.loadItemFile (id))
        images.registerImage (imageName, SkinImageKind::addon, true, source.itemBytes (id), item.name);
}
} // namespace vorlan
