// A group of page buttons, of which six are shown at a time.
#pragma once

#include "engine/panel/page_table.h"

#include <optional>
#include <vector>

namespace vorlan
{
class PageButtonList
{
public:
    static constexpr int kSlots = 6;

    struct Label
    {
        std::string_view text;
        bool enabled = true; // all are, but the shown page's own
    };

    void add (PageButton button) { buttons.push_back (button); }

    // True when the page is one of this group.
    bool showPage (PageNumber page);

    void scroll (bool forward);

    // Where there are more buttons on either side, the outer slot scrolls. An unused slot is one blank.
    Label buttonLabel (int slot) const;

private:
    int remaining() const { return int (buttons.size()) - firstShown; }

    std::vector<PageButton> buttons;
    std::optional<PageNumber> shownPage;
    int firstShown = 0;
};
} // namespace vorlan
