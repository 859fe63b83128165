// The algorithms that a unit can be set up with; an optimisation level is an index into them.
#pragma once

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
};

struct AlgorithmTable
{
    static constexpr int kSize = 27;
    static constexpr int kFallback = 3;   // for a level without an entry
    static constexpr int kNotLoaded = 17; // silent, but it passes the chain on

    // One that is not available for an index outside the table.
    static const AlgorithmEntry& entry (int index);
    static bool isAvailable (int index) { return entry (index).available; }
};
} // namespace vorlan
