// The engine's registry: a locked list of items, sorted by name.
#pragma once

#include "engine/runtime/memory/engine_allocator.h"
#include "engine/runtime/text/engine_string.h"
#include "engine/runtime/text/runtime_texts.h"
#include "engine/runtime/threads/locks.h"

#include <algorithm>
#include <concepts>
#include <memory>
#include <string_view>

namespace vorlan
{
struct NamedText
{
    CoreString name, text;
};

// An item is a CoreString or has a CoreString `name`; a list that is only appended to may hold anything.
// Names sort as unsigned bytes, equal ones in the order they came. The list owns its items, and they never
// move. Any thread may call it: each call holds the lock, but an item that it returns is no longer protected.
template <typename Item>
class CoreNodeList
{
public:
    int size() const noexcept
    {
        const CoreLock::Hold hold (lock);
        return int (items.size());
    }

    // Null when out of range.
    Item* at (int index) const noexcept
    {
        const CoreLock::Hold hold (lock);
        return holds (index) ? items[std::size_t (index)].get() : nullptr;
    }

    // "0" when out of range.
    CoreString nameAt (int index) const
    {
        const CoreLock::Hold hold (lock);
        return holds (index) ? nameOf (*items[std::size_t (index)]) : CoreString (texts::none);
    }

    // The position after the last name that is not greater; -1 for an empty list.
    int upperBound (std::string_view name) const noexcept
    {
        const CoreLock::Hold hold (lock);
        return items.empty() ? -1 : int (positionAfter (name) - items.begin());
    }

    // The last item of that name, or null.
    Item* findByName (std::string_view name) const noexcept
    {
        const CoreLock::Hold hold (lock);
        const auto found = lastNamed (name);
        return found != items.end() ? found->get() : nullptr;
    }

    // A new item with default values, after all equal names.
    Item& insert (CoreString name)
    {
        auto item = makeNamed (std::move (name));
        const CoreLock::Hold hold (lock);
        return place (std::move (item));
    }

    void insertSortedString (CoreString text) requires std::same_as<Item, CoreString>
    {
        insert (std::move (text));
    }

    // The new item takes the place of an equal name. "0" is ignored.
    void insertUnique (CoreString name)
    {
        if (name == texts::none)
            return;

        auto item = makeNamed (std::move (name));
        const CoreLock::Hold hold (lock);
        removeLastNamed (nameOf (*item));
        place (std::move (item));
    }

    // At the end, whatever its name: for lists that are read by index only.
    Item& append (Item item) { return appendOwned (makeItem (std::move (item))); }
    Item& appendNew() { return appendOwned (makeItem()); }

    // Frees the last item of that name; false when there is none.
    bool removeByName (std::string_view name)
    {
        const CoreLock::Hold hold (lock);
        return removeLastNamed (name);
    }

    // An index out of range changes nothing.
    void removeAt (int index)
    {
        const CoreLock::Hold hold (lock);
        if (holds (index))
            items.erase (items.begin() + index);
    }

    // Keeps the capacity.
    void clear()
    {
        const CoreLock::Hold hold (lock);
        items.clear();
    }

    // In order and under the lock, so the action must not call this list.
    template <std::invocable<Item&> Action>
    void forEach (Action&& action) const
    {
        const CoreLock::Hold hold (lock);
        for (auto& item : items)
            action (*item);
    }

private:
    using Owned = std::unique_ptr<Item>;

    static CoreString& nameOf (Item& item) noexcept
    {
        if constexpr (std::same_as<Item, CoreString>)
            return item;
        else
            return item.name;
    }

    template <typename... Arguments>
    static Owned makeItem (Arguments&&... arguments)
    {
        return orOutOfMemory ([&]
                              { return std::make_unique<Item> (std::forward<Arguments> (arguments)...); });
    }

    static Owned makeNamed (CoreString name)
    {
        auto item = makeItem();
        nameOf (*item) = std::move (name);
        return item;
    }

    Item& appendOwned (Owned item)
    {
        const CoreLock::Hold hold (lock);
        return *items.emplace_back (std::move (item));
    }

    // Those below expect the lock to be held.
    bool holds (int index) const noexcept { return index >= 0 && index < int (items.size()); }

    auto positionAfter (std::string_view name) const noexcept
    {
        return std::ranges::upper_bound (items, name, {}, [] (auto& item) { return nameOf (*item).view(); });
    }

    auto lastNamed (std::string_view name) const noexcept
    {
        const auto after = positionAfter (name);
        return after != items.begin() && nameOf (*after[-1]).view() == name ? after - 1 : items.end();
    }

    bool removeLastNamed (std::string_view name)
    {
        const auto found = lastNamed (name);
        if (found == items.end())
            return false;

        items.erase (found);
        return true;
    }

    Item& place (Owned item)
    {
        const auto position = positionAfter (nameOf (*item));
        return **items.insert (position, std::move (item));
    }

    EngineVector<Owned> items;
    mutable CoreLock lock;
};
} // namespace vorlan
