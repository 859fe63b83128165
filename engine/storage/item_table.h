// The items of a file system in stored order, found by id and by name.
#pragma once

#include "engine/storage/item.h"

#include <unordered_map>

namespace vorlan
{
using ItemId = std::int32_t;
inline constexpr ItemId kNoItem = -1;

// Names are compared by their keys (normalizePath). The same document is asked for with and without its
// folder, so when no key is equal, a container's entry also answers if one key is the other's end behind a
// "/". Of several such entries the one with the longest name wins, then the first. An empty item, as a
// failed open leaves one, hides no entry.
//
// Its file system serialises access. Adding an item may move the others.
class ItemTable
{
public:
    ItemId find (std::string_view name) const;
    ItemId findOrAdd (std::string_view name);

    // By the whole key only, for writing.
    ItemId findExactly (std::string_view name) const;
    ItemId findExactlyOrAdd (std::string_view name);

    // It takes the place and the id of the item of its key, unless that holds data which is to be kept.
    void put (Item item, bool keepLoaded);

    // Null for an id that is not, or no longer, in use.
    Item* at (ItemId id) { return isInUse (id) ? &items[std::size_t (id - firstId)] : nullptr; }
    const Item* at (ItemId id) const { return isInUse (id) ? &items[std::size_t (id - firstId)] : nullptr; }

    std::span<Item> all() { return items; }
    std::span<const Item> all() const { return items; }

    void clear();

private:
    bool isInUse (ItemId id) const { return id >= firstId && id - firstId < std::ssize (items); }
    ItemId findKey (std::string_view key) const;
    ItemId findByEnd (std::string_view key) const;
    ItemId add (std::string_view name, std::string_view key);

    EngineVector<Item> items;
    ItemId firstId = 0; // moves on at clear(), so that an id kept for too long finds no other item

    // `keysByFileName` finds the same keys by what follows their last "/". It holds views of the strings in
    // `idByKey`.
    std::unordered_map<std::string, ItemId> idByKey;
    std::unordered_map<std::string_view, std::vector<std::pair<std::string_view, ItemId>>> keysByFileName;
};

// Whether an entry of the table answers to the name, by the same rules.
bool answersTo (const TableOfContents& table, std::string_view name);

// The extension has its dot, and may be in any case.
bool isOfType (std::string_view name, std::string_view extension);
} // namespace vorlan
