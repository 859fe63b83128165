// The panel's pop-up menus, and the add-on catalogues behind all but the first.
#include "engine/panel/frame/panel_menus.h"

#include "engine/runtime/files/paths.h"
#include "engine/storage/extraction.h"
#include "engine/variables/engine_variables.h"

namespace vorlan
{
namespace
{
// The suffix is the skin's, and the file gets written: it must not lead out of the folder, nor to the
// configuration, which lies there too unless it names another persistent folder.
CoreString selectionFileOf (const SkinAddon& addon, EngineVariables& variables)
{
    if (addon.persistentSuffix == texts::nullKeyword)
        return texts::none;

    const auto configuration = variables.getbs (TextId::configurationPath);
    const auto name = CoreString::concat (fileName (configuration, true), addon.persistentSuffix);
    const auto path = CoreString::concat (variables.getbs (TextId::persistentPath), name);
    if (! staysInFolder (name) || normalizePath (path) == normalizePath (configuration))
        return texts::none;

    return path;
}
} // namespace

PanelMenus::PanelMenus (PanelCore& core, PanelHost& host, SkinDescription& skin)
    : popupMenus (host, 1 + SkinDescription::kAddonSlots)
{
    readAddonMenus (core, skin);
    sendResizeValue (core.variables());
}

AddonMenu* PanelMenus::addonMenu (int index)
{
    auto& menu = addonMenus.at (std::size_t (index - 1));
    return menu ? &*menu : nullptr;
}

std::vector<CoreString> PanelMenus::addonFiles() const
{
    std::vector<CoreString> files;
    for (const auto& menu : addonMenus)
        if (menu)
            for (const auto& name : menu->fileNames())
                files.push_back (normalizePath (name));
    return files;
}

void PanelMenus::readAddonMenus (PanelCore& core, SkinDescription& skin)
{
    auto& variables = core.variables();
    const auto folder = variables.getbs (TextId::addOnFolder);
    if (folder.isEmpty())
        return;

    for (int slot = 0; slot < skin.addons.size(); ++slot)
    {
        const auto& addon = skin.addons[slot];
        if (addon.rootName == texts::nullKeyword)
            continue;

        const AddonMenu::Settings settings { .folder = folder,
                                             .rootName = addon.rootName,
                                             .skinName = variables.getbs (TextId::skinName),
                                             .selectionFile = selectionFileOf (addon, variables),
                                             .resizeValues = addon.resizeValue };

        addonMenus[std::size_t (slot)]
            .emplace (core.sharedSlotObject(), skin.elements.imageStore, settings)
            .buildMenu (popupMenus.makeMenu (slot + 1).menuRoot());
    }
}

// When several menus have a resize value, the last one counts.
void PanelMenus::sendResizeValue (EngineVariables& variables) const
{
    std::optional<AddonMenu::Resize> resize;
    for (const auto& menu : addonMenus)
        if (menu && menu->resize())
            resize = menu->resize();

    variables.setbb (BoolId::resizeValues, resize.has_value());
    if (! resize)
        return;

    variables.setbd (DoubleId::resizeValue, resize->value);
    variables.setbs (TextId::resizeName, resize->name);
}
} // namespace vorlan
