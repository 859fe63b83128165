// The texts that an instance keeps for its users, and saves with its state: five META and five POPUPMENU.
#include "engine/instance/core/stored_texts.h"

#include "engine/documents/keywords/keywords.h"

namespace vorlan
{
namespace
{
bool isInRange (int index)
{
    return index >= 0 && index < StoredTexts::kCount;
}
} // namespace

StoredTexts::StoredTexts()
{
    metas.fill (texts::none);
    popupMenus.fill (texts::none);
}

CoreString StoredTexts::read (const Texts& from, int index) const
{
    const CoreLock::Hold held (lock);
    // The text is copied for the caller while the lock is still held.
    return isInRange (index) ? from[index] : "";
}

void StoredTexts::setMeta (int index, const CoreString& text)
{
    const CoreLock::Hold held (lock);
    if (isInRange (index))
        metas[index] = text.view();
}

void StoredTexts::setPopupMenu (int index, const CoreString& text)
{
    const CoreLock::Hold held (lock);
    // Setting the same text again doesn't raise the flag, so `takePopupChanged` reports only real
    // changes.
    if (isInRange (index) && popupMenus[index] != text)
    {
        popupMenus[index] = text.view();
        popupChanged = true;
    }
}

// Index 0 is "META1" but "POPUPMENU0", as `writeStateDocument` numbers them. Each text goes
// through its setter, so a menu that differs also raises the changed flag.
void StoredTexts::readFrom (const CoreNode& setup)
{
    for (int index = 0; index < kCount; ++index)
    {
        setMeta (index, setup.getTextOr (numberedKey (keyword::meta, index + 1), texts::none));
        if (const auto key = numberedKey (keyword::popupMenu, index); setup.hasValue (key))
            setPopupMenu (index, setup.getText (key));
    }
}

CoreString numberedKey (std::string_view keyword, std::int64_t number)
{
    // The number is plain decimal without padding: 0 gives "POPUPMENU0".
    return CoreString::concat (keyword, std::to_string (number));
}
} // namespace vorlan
