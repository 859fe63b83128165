// The readers of a skin's sections. Each takes the section "SKIN", and leaves alone what that doesn't give.
#pragma once

#include "engine/documents/keywords/keywords.h"
#include "engine/panel/skin/readers/skin_section.h"
#include "engine/panel/skin/skin_description.h"

#include <algorithm>

namespace vorlan
{
// "FONTS", "EDIT", "GLOBAL" and "ADDONS".
void readDisplaySections (const SkinSection& skin, SkinDescription& description);

// "SLIDERS", with the pads. Sliders that have characters of the control strip replace the strip of "GLOBAL".
void readSliders (const SkinSection& skin, SkinDescription& description);

// "SETUP" or "BUTTONS", then "SETUPLED".
void readSetupItems (const SkinSection& skin, SkinDescription& description, bool altShortcut);

// "PEXORA4", "VORLAN4", "IFACES", "METERS" and "SCREWS".
void readOtherControls (const SkinSection& skin, SkinDescription& description);

// The element's "ROUTING" children fill its column of the matrix, as far as there are rows.
template <typename Matrix>
void readRouting (const SkinSection& section, Matrix& matrix, int element, std::int32_t& rowsInUse)
{
    const auto targets = section.sectionsNamed (keyword::routing);
    const auto rows = std::min (int (targets.size()), matrix.size());
    for (int row = 0; row < rows; ++row)
        matrix[row][element] = targets[std::size_t (row)].ownIndex();

    rowsInUse = std::max (rowsInUse, rows);
}
} // namespace vorlan
