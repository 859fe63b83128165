// The batch store: named texts through which a caller hands a batch its arguments and its next step.
#pragma once

#include "engine/runtime/text/engine_string.h"
#include "engine/runtime/threads/locks.h"

#include <map>

namespace vorlan
{
// Case and surrounding blanks of a key don't count. Any thread but the audio thread may call it.
class XmlValueStore
{
public:
    void reset();
    void set (std::string_view key, std::string_view value);

    // Empty for a key that was never set. Callers write "NULL" for "0", and get "0" back.
    CoreString get (std::string_view key) const;

private:
    std::map<std::string, CoreString, std::less<>> values;
    mutable CoreLock lock;
};
} // namespace vorlan
