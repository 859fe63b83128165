// A program's PRMs as the pages show them: one line each, with label, bar and value.
#pragma once

#include "engine/panel/pages/page_context.h"
#include "engine/panel/widgets/bar_gauge.h"

namespace vorlan
{
// A PRM is in one of these slots. Its ordinal counts from 0 among those that are shown, or those that are
// not.
inline constexpr int kPrmSlots = 16;

struct PrmLineForm
{
    BarGauge gauge;
    int valueColumns; // of bar, value and unit
    bool longLabel;   // a character more, and no colon
};

namespace prm_line
{
inline constexpr int columns = 29;

inline constexpr PrmLineForm halfPage { kNarrowGauge, 15, false };
inline constexpr PrmLineForm besideList { kWideGauge, 20, false };
inline constexpr PrmLineForm longLabel { kNarrowGauge, 15, true };
} // namespace prm_line

// The line is blank when there is no shown PRM of that ordinal.
void drawPrmLine (PageContext& context, int column, int row, int ordinal, const PrmLineForm& form,
                  bool selected);

// The slot of the PRM with that ordinal; -1 for none.
int findPrm (CoreHandle& handle, int ordinal, bool shown = true);

// The control slot that a shown PRM's PRELABEL names; -1 for none.
int prmSlot (CoreHandle& handle, int ordinal);

// At most eight characters: its label, or else its function.
CoreString prmCaption (CoreHandle& handle, int slot);

// Swaps it with the next PRM round the ring that is shown or hidden as it is, and gives its new slot.
int movePrm (CoreHandle& handle, int slot, bool backwards);
} // namespace vorlan
