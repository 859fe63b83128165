// The batch store.
#include "engine/processor/state/value_store.h"

#include "engine/runtime/text/runtime_texts.h"

namespace vorlan
{
namespace
{
std::string storedKey (std::string_view key)
{
    return CoreString (key).trimmed().toUpper().text();
}
} // namespace

void XmlValueStore::reset()
{
    const CoreLock::Hold hold (lock);
    values.clear();
}

void XmlValueStore::set (std::string_view key, std::string_view value)
{
    const CoreLock::Hold hold (lock);
    values.insert_or_assign (storedKey (key), CoreString (value == texts::nullKeyword ? texts::none : value));
}

CoreString XmlValueStore::get (std::string_view key) const
{
    const CoreLock::Hold hold (lock);
    const auto found = values.find (storedKey (key));
    return found != values.end() ? found->second : "";
}
} // namespace vorlan
