// The whole library as one document, ordered by category:
//
//   <SETUP><NODE><CATEGORY> Reverbs (REV) </CATEGORY><NODE><NAME> 17 - Plate </NAME></NODE></NODE></SETUP>
#pragma once

#include "engine/documents/section_dictionary.h"
#include "engine/library/program_entry.h"

namespace vorlan
{
// Each level is sorted, programs by name among categories by key. A program lies under its categories up to
// the first empty one.
CoreString writeCategoryListing (const ProgramEntryList& locations, const SectionDictionary& translations);
} // namespace vorlan
