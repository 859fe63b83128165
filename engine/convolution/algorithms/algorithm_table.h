// The algorithms that a unit can be set up with; an optimisation level is an index into them.
#pragma once

#include "engine/convolution/algorithms/buffer_routines.h"

#include <array>
#include <cstdint>
#include <string_view>

namespace vorlan
{
// All that are available run the same convolver, except the one for elements that are not loaded. They keep
// their numbers and names because configurations and programs refer to them.
struct AlgorithmEntry
{
    std::string_view name;
    bool marked = false; // of the frequency-domain family: it plays its element's second length set
    bool available = false;
    bool forcesWorker = false;
    BufferRoutines routines = {};
};

// A member of every player; the elements that it plays point to it.
struct AlgorithmTable
{
    static constexpr int kSize = 27;
    static constexpr int kFallback = 3;   // for a level without an entry
    static constexpr int kNotLoaded = 17; // silent, but it passes the chain on

    AlgorithmTable();

    bool isAvailable (int index) const;

    // Null when none is selected.
    const AlgorithmEntry* selectedEntry() const;

    std::int16_t selected = -1;
    std::array<AlgorithmEntry, kSize> entries;
    void* context = nullptr;
};

// The selected algorithm's routines, none of them null. Without a table or a selection: the defaults.
BufferRoutines bufferRoutinesOf (const AlgorithmTable*);
} // namespace vorlan
