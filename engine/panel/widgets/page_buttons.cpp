// A group of page buttons, of which six are shown at a time.
#include "engine/panel/widgets/page_buttons.h"

#include "engine/panel/texts/display_texts.h"

#include <algorithm>

namespace vorlan
{
bool PageButtonList::showPage (PageNumber page)
{
    shownPage = page;
    return std::ranges::find (buttons, page, &PageButton::page) != buttons.end();
}

void PageButtonList::scroll (bool forward)
{
    if (forward && remaining() > kSlots)
        ++firstShown;
    else if (! forward && firstShown > 0)
        --firstShown;
}

PageButtonList::Label PageButtonList::buttonLabel (int slot) const
{
    if (slot == 0 && firstShown > 0)
        return { display_text::earlierButtons };
    if (slot == kSlots - 1 && remaining() > kSlots)
        return { display_text::laterButtons };
    if (slot >= remaining())
        return { " " };

    const auto& button = buttons[std::size_t (firstShown + slot)];
    return { button.name, button.page != shownPage };
}
} // namespace vorlan
