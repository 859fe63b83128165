// What the edit pages have around their fields.
#include "engine/panel/pages/edit/edit_frame.h"

#include "engine/panel/pages/common/page_texts.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
void drawEditTitle (PageContext& context, std::string_view subject)
{
    drawTitle (context, joined ({ "  EditMode: ", subject }), kSpotColumn - 2);
}

void handleEditHeader (PageContext& context, std::string_view subject)
{
    drawEditTitle (context, subject);
    if (context.hotSpot (kSpotColumn, 0, "  EXIT  "))
        context.leave (page_word::program);
}

void drawElementNumber (PageContext& context, int index, int column, int row)
{
    context.screen.writeAt (joined ({ intToText (index + 1), ":" }), column, row);
}

void handleElementStepper (PageContext& context, int& index, int count)
{
    constexpr int row = 1;
    const auto shown = index;

    if (context.hotSpot (kSpotColumn, row, "<<") && index > 0)
        --index;
    if (context.hotSpot (kSpotColumn + 5, row, ">>") && index < count - 1)
        ++index;
    if (index != shown)
        context.redraw();

    context.screen.writeAt (fitted (intToText (index + 1), 2), kSpotColumn + 3, row);
}
} // namespace vorlan
