// The pop-up menus that the panel offers to the host.
#pragma once

#include "engine/documents/keyword_tree.h"
#include "engine/panel/panel_host.h"

#include <vector>

namespace vorlan
{
// Every node below the root is a line, whose text is its name; one with children is a sub-menu.
class PopupMenu
{
public:
    CoreNode& menuRoot() { return root; }
    void reset() { root.clearChildren(); }

    // The label that the menu opens from: its row, and its last column.
    void setAnchor (int row, int lastColumn);
    const std::array<std::int16_t, 4>& anchor() const { return anchorValues; }

    // Texts are cut to what an entry holds.
    std::vector<MenuTableEntry> table (std::string_view heading, std::string_view trailer) const;

private:
    CoreNode root { "ROOT" };
    std::array<std::int16_t, 4> anchorValues {};
};

// Menu 0 is the library's, and always there. The others exist only after makeMenu.
class PopupMenuList
{
public:
    PopupMenuList (PanelHost& panelHost, int entryCount);

    int size() const { return int (menus.size()); }

    PopupMenu& libraryMenu() { return *menus.front(); }
    PopupMenu& makeMenu (int index);

    // These tell the host. The trailer is the menu's present choice.
    void show (int index, std::int16_t value, std::string_view heading, std::string_view trailer);
    void hideAll();

private:
    PanelHost& host;
    std::vector<std::unique_ptr<PopupMenu>> menus;
};
} // namespace vorlan
