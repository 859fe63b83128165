// One location of a program library, and the numbered list of them.
#pragma once

#include "engine/documents/keyword_tree.h"
#include "engine/runtime/containers/counted_handle.h"

#include <array>

namespace vorlan
{
inline constexpr int kCategoryLevels = 3;

constexpr bool isCategoryLevel (int level)
{
    return level >= 0 && level < kCategoryLevels;
}

using Categories = std::array<CoreString, kCategoryLevels>;

// What a list says about a program.
struct ListedProgram
{
    CoreString fileName = "";
    CoreString setup = texts::none;
    CoreString patch = texts::none;
};

struct ProgramEntry
{
    bool used = false;
    bool cached = false; // only listed, or filled from a cache: its file is read at its first use
    bool pluginProgram = false;

    CoreString name = "", description = "", vendor = "";
    Categories category { "", "", "" };

    CoreString originalFileName = "";                     // below the program folder
    CoreString originalAlternativeFileName = texts::none; // as listed, with "$RATEKHZ"
    CoreString vectorFileName = texts::none;              // "0" stands for originalFileName
    CoreString programPath = "";                          // of the file that was read; "0" while only listed
    CoreString containerPath = "";                        // of its ".V2S", or of a plug-in's document

    // From its list entry.
    CoreString setup = texts::none; // the sub-folder, which may name a ".V2S"
    CoreString patch = texts::none; // a document's text
    bool load = false;              // the flag LOAD; in bank 0 the selected location counts

    // Its document as unformatted text, which takes a seventh of a tree's memory. Copies share it.
    CoreRef<const CoreString> programText = {};

    bool isPacked() const; // its file is a ".V2P"

    // Packs may hold programs of the same file name, and a list may give one file different vectors or
    // patches.
    bool isSameProgramAs (const ProgramEntry& other) const;

    void setDocument (CoreString text);

    // Null without a document.
    CoreNode::Owned document() const;

    // Keeps the file name, its container and what the list gave. A host's document, which may refill the
    // location, says nothing of what the list gave.
    void clear();
};

// It only grows. Entries stay at their addresses, and take no memory until they are written to.
class ProgramEntryList
{
public:
    static constexpr int kBankSize = 100;

    // A limit, because location numbers come from host projects and peers.
    static constexpr int kMostLocations = 100'000;

    static bool isLocation (int index) { return index >= 0 && index < kMostLocations; }
    static bool isBank (int bank) { return bank >= 0 && bank < kMostLocations / kBankSize; }

    int count() const { return int (entries.size()); }
    void ensureCount (int wanted);

    // Both make the location exist, and are null when the index names none. The second is also null for a
    // location that isn't used.
    ProgramEntry* entryAt (int index);
    ProgramEntry* usedEntryAt (int index);

    // As `usedEntryAt`, but never grows the list.
    const ProgramEntry* peek (int index) const;

    // -1 when all from there on are used.
    int firstFreeFrom (int index);

    void clear (int index);
    void clearBank (int bank);
    void copy (int from, int to, bool move);

    // In ascending order, with the index and the entry.
    template <typename Action>
    void forEachUsed (Action&& action) const
    {
        for (int index = 0; index < count(); ++index)
            if (const auto* entry = peek (index))
                action (index, *entry);
    }

private:
    EngineVector<std::unique_ptr<ProgramEntry>> entries;
};
} // namespace vorlan
