// The pop-up menus that the panel offers to the host.
#include "engine/panel/widgets/popup_menus.h"

namespace vorlan
{
namespace
{
MenuTableEntry entryOf (std::string_view text, std::int32_t parent = 0)
{
    MenuTableEntry entry { .parent = parent };
    text.copy (entry.text.data(), entry.text.size() - 1);
    return entry;
}

void appendLines (std::vector<MenuTableEntry>& entries, const CoreNode& node, std::int32_t parent)
{
    for (const auto& child : node.children())
    {
        entries.push_back (entryOf (child->name(), parent));
        appendLines (entries, *child, std::int32_t (entries.size()) - 1);
    }
}
} // namespace

void PopupMenu::setAnchor (int row, int lastColumn)
{
    constexpr std::int16_t labelHeight = 2; // it is in the large font
    anchorValues = { 0, std::int16_t (row), std::int16_t (lastColumn), labelHeight };
}

std::vector<MenuTableEntry> PopupMenu::table (std::string_view heading, std::string_view trailer) const
{
    std::vector entries { entryOf (heading) };
    appendLines (entries, root, MenuTableEntry::kTopLevel);
    entries.push_back (entryOf (trailer));
    return entries;
}

PopupMenuList::PopupMenuList (PanelHost& panelHost, int entryCount)
    : host (panelHost), menus (std::size_t (entryCount))
{
    makeMenu (0);
}

PopupMenu& PopupMenuList::makeMenu (int index)
{
    return *(menus.at (std::size_t (index)) = std::make_unique<PopupMenu>());
}

void PopupMenuList::show (int index, std::int16_t value, std::string_view heading, std::string_view trailer)
{
    const auto& menu = menus.at (std::size_t (index));
    if (menu == nullptr)
        return host.publishMenu (index, { .shown = 1 }, {});

    const auto entries = menu->table (heading, trailer);
    host.publishMenu (
        index,
        { .shown = 1, .itemCount = std::int32_t (entries.size()), .anchor = menu->anchor(), .value = value },
        entries);
}

void PopupMenuList::hideAll()
{
    for (int index = 0; index < size(); ++index)
        host.publishMenu (index, {}, {});
}
} // namespace vorlan
