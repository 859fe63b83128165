// The images of a skin that an add-on may replace, by name.
#include "engine/panel/skin/image_store.h"

#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
void SkinImageStore::registerImage (std::string_view name, SkinImageKind kind, bool markLoaded,
                                    std::string_view bytes, std::string_view fileName)
{
    const auto key = normalizeName (name);
    if (name == texts::nullKeyword || key.isEmpty())
        return;

    const CoreLock::Hold hold (imageLock);
    auto* image = images.findByName (key);
    if (image == nullptr)
    {
        auto& added = images.insert (key);
        added.kind = kind;
        added.fileName = fileName;
    }
    else if (bytes.empty())
        image->loaded = false;
    else if (markLoaded || image->loaded)
    {
        image->data = CoreRef<EngineBytes>::make (bytes);
        image->fileName = fileName;
        changed |= ! std::exchange (image->loaded, true);
    }
}

bool SkinImageStore::imagesChanged() const
{
    const CoreLock::Hold hold (imageLock);
    return changed;
}

std::optional<SkinNamedData> SkinImageStore::find (std::string_view name) const
{
    const CoreLock::Hold hold (imageLock);
    const auto* image = images.findByName (normalizeName (name));
    return image != nullptr ? std::optional (*image) : std::nullopt;
}
} // namespace vorlan
