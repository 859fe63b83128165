// The items of a file system, found by id and by name.
#include "engine/storage/item_table.h"

#include "engine/runtime/files/paths.h"
#include "engine/runtime/text/runtime_texts.h"
#include "platform/letter_case.h"

namespace vorlan
{
namespace
{
// Ids start again here, long before they could overflow.
constexpr ItemId kIdCycle = 1 << 30;

std::string_view fileNameOf (std::string_view key)
{
    return key.substr (key.rfind ('/') + 1);
}

bool oneEndsTheOther (std::string_view shorter, std::string_view longer)
{
    if (shorter.size() > longer.size())
        shorter.swap (longer);

    const auto extra = longer.size() - shorter.size();
    return longer.ends_with (shorter) && (extra == 0 || longer[extra - 1] == '/');
}
} // namespace

ItemId ItemTable::find (std::string_view name) const
{
    if (name == texts::none)
        return kNoItem;

    const auto key = normalizePath (name);
    const auto id = findKey (key);
    if (id != kNoItem && ! at (id)->isEmpty())
        return id;

    const auto entry = findByEnd (key);
    return entry != kNoItem ? entry : id;
}

ItemId ItemTable::findOrAdd (std::string_view name)
{
    const auto id = find (name);
    return id != kNoItem || name == texts::none ? id : add (name, normalizePath (name));
}

ItemId ItemTable::findExactly (std::string_view name) const
{
    return name == texts::none ? kNoItem : findKey (normalizePath (name));
}

ItemId ItemTable::findExactlyOrAdd (std::string_view name)
{
    const auto id = findExactly (name);
    return id != kNoItem || name == texts::none ? id : add (name, normalizePath (name));
}

void ItemTable::put (Item item, bool keepLoaded)
{
    const auto key = normalizePath (item.name);
    auto id = findKey (key);
    if (id == kNoItem)
        id = add (item.name, key);

    if (auto& old = *at (id); ! (keepLoaded && old.data))
        old = std::move (item);
}

void ItemTable::clear()
{
    firstId = ItemId ((firstId + std::ssize (items)) % kIdCycle);
    keysByFileName.clear();
    idByKey.clear();
    items.clear();
}

ItemId ItemTable::findKey (std::string_view key) const
{
    const auto found = orOutOfMemory ([&] { return idByKey.find (std::string (key)); });
    return found != idByKey.end() ? found->second : kNoItem;
}

ItemId ItemTable::findByEnd (std::string_view key) const
{
    const auto namesakes = keysByFileName.find (fileNameOf (key));
    if (namesakes == keysByFileName.end())
        return kNoItem;

    auto best = kNoItem;
    std::size_t bestLength = 0;
    for (const auto& [otherKey, id] : namesakes->second)
        if (otherKey.size() > bestLength && oneEndsTheOther (key, otherKey) && at (id)->source.isReadable())
        {
            best = id;
            bestLength = otherKey.size();
        }
    return best;
}

ItemId ItemTable::add (std::string_view name, std::string_view key)
{
    const auto id = ItemId (firstId + std::ssize (items));
    items.push_back ({ .name = name });
    orOutOfMemory (
        [&]
        {
            const std::string_view keptKey = idByKey.emplace (key, id).first->first;
            keysByFileName[fileNameOf (keptKey)].emplace_back (keptKey, id);
        });
    return id;
}

bool answersTo (const TableOfContents& table, std::string_view name)
{
    const auto key = normalizePath (name);
    return std::ranges::any_of (
        table, [&] (const TocEntry& entry)
        { return ! entry.layout.enciphered && oneEndsTheOther (key, normalizePath (entry.name)); });
}

bool isOfType (std::string_view name, std::string_view extension)
{
    // Not splitPath's extension: a capture's only item is called ".WAV", and is of that type.
    const auto key = normalizePath (name);
    const auto file = fileNameOf (key);
    return platform::equalsIgnoringCase (file.substr (std::min (file.rfind ('.'), file.size())), extension);
}
} // namespace vorlan
