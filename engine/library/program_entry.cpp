// One location of a program library, and the numbered list of them.
#include "engine/library/program_entry.h"

#include "engine/documents/keyword_document.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/library/library_names.h"

namespace vorlan
{
bool ProgramEntry::isPacked() const
{
    return hasExtension (originalFileName, texts::programExtension);
}

bool ProgramEntry::isSameProgramAs (const ProgramEntry& other) const
{
    return originalFileName == other.originalFileName && containerPath == other.containerPath
           && setup == other.setup && patch == other.patch;
}

void ProgramEntry::setDocument (CoreString text)
{
    programText = orOutOfMemory ([&] { return CoreRef<const CoreString>::make (std::move (text)); });
}

CoreNode::Owned ProgramEntry::document() const
{
    return programText.isSet() ? readTreeOrNull (*programText) : nullptr;
}

void ProgramEntry::clear()
{
    *this = { .originalFileName = originalFileName,
              .containerPath = containerPath,
              .setup = setup,
              .patch = patch,
              .load = load };
}

void ProgramEntryList::ensureCount (int wanted)
{
    if (wanted > count())
        entries.resize (std::size_t (std::min (wanted, kMostLocations)));
}

ProgramEntry* ProgramEntryList::entryAt (int index)
{
    if (! isLocation (index))
        return nullptr;

    ensureCount (index + 1);
    auto& entry = entries[std::size_t (index)];
    if (entry == nullptr)
        entry = orOutOfMemory ([] { return std::make_unique<ProgramEntry>(); });
    return entry.get();
}

ProgramEntry* ProgramEntryList::usedEntryAt (int index)
{
    if (isLocation (index))
        ensureCount (index + 1);
    return peek (index) != nullptr ? entryAt (index) : nullptr;
}

const ProgramEntry* ProgramEntryList::peek (int index) const
{
    const auto* entry = index >= 0 && index < count() ? entries[std::size_t (index)].get() : nullptr;
    return entry != nullptr && entry->used ? entry : nullptr;
}

int ProgramEntryList::firstFreeFrom (int index)
{
    while (usedEntryAt (index) != nullptr)
        ++index;
    return isLocation (index) ? index : -1;
}

void ProgramEntryList::clear (int index)
{
    if (auto* entry = usedEntryAt (index))
        entry->clear();
}

void ProgramEntryList::clearBank (int bank)
{
    if (isBank (bank))
        for (int offset = 0; offset < kBankSize; ++offset)
            clear (bank * kBankSize + offset);
}

void ProgramEntryList::copy (int from, int to, bool move)
{
    if (from == to)
        return;

    auto &source = *entryAt (from), &target = *entryAt (to);
    if (move)
        target = std::exchange (source, {});
    else
    {
        // A copy is about to get a file of its own. It must not load the original's file for another rate,
        // nor be flagged beside the original.
        target = source;
        target.originalAlternativeFileName = texts::none;
        target.load = false;
    }
}
} // namespace vorlan
