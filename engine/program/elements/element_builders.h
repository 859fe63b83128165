// Builds a program's elements from their sections and files.
#pragma once

#include "engine/program/elements/impulse_elements.h"
#include "engine/program/elements/memory_budget.h"
#include "engine/program/elements/vector_tree.h"

namespace vorlan
{
// Both functions throw WrongShape, OutOfMemory, or a CoreAnsx for a file that can't be read, which they log.

RawElements buildRawElements (const Section& program, const ReadingContext&, MemoryBudget&);

struct ElementRoles
{
    int stretched = -1; // the index of the element that the time stretch works on, which takes more memory
    bool isHybrid = false;
};

// The elements get their inputs and lengths; they are not mixed yet.
void buildImpulseElements (const Section& program, const ReadingContext&, ElementRoles, MemoryBudget&,
                           ImpulseElements&);
} // namespace vorlan
