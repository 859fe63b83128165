// A program's PRMs as the pages show them: one line each, with label, bar and value.
#pragma once

#include "engine/panel/pages/page_context.h"
#include "engine/panel/widgets/bar_gauge.h"

namespace vorlan
{
// PRMs are the values that a program puts on the panel, each in one of these slots. A PRM's ordinal counts
// from 0 among the shown ones, or among the hidden ones.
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

// The PRM's label, or else its function, cut to eight characters.
CoreString prmCaption (CoreHandle& handle, int slot);

// Swaps the PRM with its neighbour among the shown ones or, for a hidden PRM, among the hidden ones. The last
// one's neighbour is the first. Gives the PRM's new slot.
int movePrm (CoreHandle& handle, int slot, bool backwards);
} // namespace vorlan
