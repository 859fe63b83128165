// The images of a skin that an add-on may replace, by name.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/containers/named_list.h"

#include <optional>

namespace vorlan
{
enum class SkinImageKind : std::int32_t
{
    addon = -1,
    background,
    buttonLed
};

struct SkinNamedData
{
    CoreString name; // trimmed, in upper case
    bool loaded = false;
    SkinImageKind kind = SkinImageKind::addon;
    CoreRef<EngineBytes> data;
    CoreString fileName; // the add-on item that the data came from
};

// Any thread but the audio thread may call it.
class SkinImageStore
{
public:
    // A new name only gets its entry: the bytes of that call are dropped. For a known one, no bytes mean "no
    // longer loaded"; bytes replace its data when it is loaded, or with markLoaded. "NULL" is no name.
    void registerImage (std::string_view name, SkinImageKind kind, bool markLoaded = false,
                        std::string_view bytes = {}, std::string_view fileName = {});

    // Whether data has ever arrived for an entry that had none.
    bool imagesChanged() const;

    std::optional<SkinNamedData> find (std::string_view name) const;

private:
    mutable CoreLock imageLock;
    CoreNodeList<SkinNamedData> images;
    bool changed = false;
};
} // namespace vorlan
