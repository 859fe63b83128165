// The argument of the array calls: many elements of one variable, asked for at once.
#pragma once

#include <cstdint>
#include <vector>

namespace vorlan
{
// The four arrays are equally long: size them through resize().
template <typename Value>
struct IndexedValueList
{
    IndexedValueList() = default;
    explicit IndexedValueList (std::size_t entries) { resize (entries); }

    std::uint32_t entryCount() const { return std::uint32_t (values.size()); }

    void resize (std::size_t entries)
    {
        selection.resize (entries);
        firstKeys.resize (entries);
        secondKeys.resize (entries);
        values.resize (entries);
    }

    bool operator== (const IndexedValueList&) const = default;

    std::vector<std::uint8_t> selection; // not 0: this entry is wanted
    std::vector<std::int32_t> firstKeys, secondKeys;
    std::vector<Value> values;
};

// Request flags in `selection`, parameter indexes in `firstKeys`, result flags in `values`.
using PropertyArrays = IndexedValueList<std::uint8_t>;
} // namespace vorlan
