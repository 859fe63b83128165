// The names of all engine variables: one enumeration for each family of typed calls. What a processor does
// for a name stands in its family's table in engine/processor/properties/.
//
// Links and stored scripts know the numbers, so they never change, and any number may be cast in: one that a
// family doesn't have reads as zero and is ignored when set. Brackets say what the index pair selects. An id
// that "acts" does something when it is read, so nothing may loop over ids to show their values.
#pragma once

#include "engine/variables/ids/bool_ids.h"
#include "engine/variables/ids/command_ids.h"
#include "engine/variables/ids/double_ids.h"
#include "engine/variables/ids/int_ids.h"
#include "engine/variables/ids/long_ids.h"
#include "engine/variables/ids/short_ids.h"
#include "engine/variables/ids/text_ids.h"
