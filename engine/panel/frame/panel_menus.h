// The panel's pop-up menus, and the add-on catalogues behind all but the first.
#pragma once

#include "engine/panel/panel_core.h"
#include "engine/panel/skin/addon_menu.h"
#include "engine/panel/skin/skin_description.h"
#include "engine/panel/widgets/popup_menus.h"

namespace vorlan
{
// Under the page lock.
class PanelMenus
{
public:
    // Reads the catalogues, and tells the engine of a remembered resize value.
    PanelMenus (PanelCore& core, PanelHost& host, SkinDescription& skin);

    // The catalogue of menu 1 to 4; null when its slot is not in use.
    AddonMenu* addonMenu (int index);

    // The files of all catalogues' items, as `normalizePath` gives them.
    std::vector<CoreString> addonFiles() const;

    PopupMenuList popupMenus;

private:
    void readAddonMenus (PanelCore& core, SkinDescription& skin);
    void sendResizeValue (EngineVariables& variables) const;

    std::array<std::optional<AddonMenu>, SkinDescription::kAddonSlots> addonMenus;
};
} // namespace vorlan
