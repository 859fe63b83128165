// The texts that an instance keeps for its users, and saves with its state: five META and five POPUPMENU.
#pragma once

#include "engine/documents/keyword_tree.h"
#include "engine/runtime/threads/locks.h"

#include <array>

namespace vorlan
{
// "0" is unset. An index out of range reads as the empty text and takes nothing.
// For any thread but the audio thread.
class StoredTexts
{
public:
    static constexpr int kCount = 5;

    // The META values that stand in for a variable of the processors.
    static constexpr int kSaveName = 2, kSaveLocation = 3, kGroup = 4;

    StoredTexts();

    CoreString meta (int index) const { return read (metas, index); }
    void setMeta (int index, const CoreString& text);

    CoreString popupMenu (int index) const { return read (popupMenus, index); }
    void setPopupMenu (int index, const CoreString& text);
    bool takePopupChanged() { return popupChanged.exchange (false); }

    // From a state document's SETUP. A META that it lacks is unset; a POPUPMENU that it lacks stays.
    void readFrom (const CoreNode& setup);

private:
    using Texts = std::array<CoreString, kCount>;

    CoreString read (const Texts& from, int index) const;

    mutable CoreLock lock;
    Texts metas, popupMenus;
    std::atomic<bool> popupChanged { false };
};

// "META1", "SETUP2".
CoreString numberedKey (std::string_view keyword, std::int64_t number);
} // namespace vorlan
