// The engine's dictionary: values by text, in the order of their keys. What a library container holds is in
// item_table.h.
#pragma once

#include "engine/runtime/text/engine_string.h"
#include "engine/runtime/threads/locks.h"

#include <map>
#include <memory>
#include <variant>

namespace vorlan
{
// Keys sort as unsigned bytes, equal ones in the order they came. Values never move, and may hold
// dictionaries of their own kind. Any thread may call it: each call holds the lock, but a value that it
// returns is no longer protected.
template <typename Value>
class CoreDictionary
{
public:
    int count() const noexcept
    {
        const CoreLock::Hold hold (lock);
        return int (entries.size());
    }

    // Behind all equal keys. The value is made from the arguments before any other thread can find it.
    template <typename... Arguments>
    Value& insertEntry (std::string_view key, Arguments&&... arguments)
    {
        auto value =
            orOutOfMemory ([&] { return std::make_unique<Value> (std::forward<Arguments> (arguments)...); });
        const CoreLock::Hold hold (lock);
        return *entries.emplace (key, std::move (value))->second;
    }

    // The value added last under that key, or null.
    Value* findNode (std::string_view key) const noexcept
    {
        const CoreLock::Hold hold (lock);
        const auto found = lastWith (key);
        return found != entries.end() ? found->second.get() : nullptr;
    }

    // Removes what findNode finds; false when there is nothing.
    bool remove (std::string_view key)
    {
        const CoreLock::Hold hold (lock);
        const auto found = lastWith (key);
        if (found == entries.end())
            return false;

        entries.erase (found);
        return true;
    }

    // A set holds each text once.
    void insertString (std::string_view text) requires std::same_as<Value, std::monostate>
    {
        const CoreLock::Hold hold (lock);
        if (! entries.contains (text))
            entries.emplace (text, orOutOfMemory ([] { return std::make_unique<Value>(); }));
    }

    bool removeString (std::string_view text) requires std::same_as<Value, std::monostate>
    {
        return remove (text);
    }

    void clear()
    {
        const CoreLock::Hold hold (lock);
        entries.clear();
    }

    // action (key, value), in order and under the lock: it must not call this dictionary.
    template <typename Action>
    void forEach (Action&& action) const
    {
        const CoreLock::Hold hold (lock);
        for (const auto& [key, value] : entries)
            action (key, *value);
    }

private:
    struct ByteOrder
    {
        using is_transparent = void;
        bool operator() (std::string_view first, std::string_view second) const { return first < second; }
    };

    auto lastWith (std::string_view key) const noexcept
    {
        const auto after = entries.upper_bound (key);
        return after != entries.begin() && std::prev (after)->first.view() == key ? std::prev (after)
                                                                                  : entries.end();
    }

    using Owned = std::unique_ptr<Value>;

    std::multimap<CoreString, Owned, ByteOrder, EngineAllocator<std::pair<const CoreString, Owned>>> entries;
    mutable CoreLock lock;
};

// For indexes and nested listings.
struct DictionaryEntry
{
    CoreString text;
    bool leaf = false;
    std::int32_t index = 0;
    CoreDictionary<DictionaryEntry> children = {};
};

using EntryMap = CoreDictionary<DictionaryEntry>;
using StringSet = CoreDictionary<std::monostate>;
using NamedTexts = CoreDictionary<CoreString>;
} // namespace vorlan
