// The records of all cache files in memory, and the one file that keeps them between runs.
#include "engine/library/caches/second_level_index.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/library/caches/text_lines.h"
#include "engine/library/library_names.h"
#include "engine/runtime/files/paths.h"
#include "platform/files.h"

namespace vorlan
{
namespace
{
std::string journalRecordOf (std::string_view key, const CacheRecord& record)
{
    const auto line = record.toText (CacheForm::line);
    return TextLineList { { key, line } }.join (kJournalFieldEnd) + kJournalRecordEnd;
}
} // namespace

SecondLevelIndex::SecondLevelIndex (const LibrarySettings& settings)
    : form (settings.cacheCsv ? CacheForm::line : CacheForm::document),
      keepsIndexFile (isCacheEnabled (settings) && settings.secondLevelCache && ! settings.cacheCsv),
      keepsJournal (isCacheEnabled (settings) && settings.secondLevelCache && settings.cacheCsv),
      compactionThreshold (settings.compactionThreshold)
{
}

std::string SecondLevelIndex::keyOf (std::string_view baseName)
{
    return CoreString (baseName).trimmed().toUpper().text();
}

const CacheRecord* SecondLevelIndex::find (std::string_view name) const
{
    const auto found = records.find (name);
    return found != records.end() ? &found->second : nullptr;
}

void SecondLevelIndex::put (CacheFolder& folder, const std::string& key, CacheRecord record)
{
    // Only the replay finds out whether the journal may be appended to.
    if (! isReplayed)
        replayJournal (folder);

    if (const auto* old = find (key); old != nullptr && ! differs (*old, record))
        return;

    if (! journalPath.empty() && CacheFolder::isUsableBaseName (key))
        platform::appendToFile (journalPath, journalRecordOf (key, record));
    records.insert_or_assign (key, std::move (record));
    changedKeys.insert (key);
    isChanged = true;
}

void SecondLevelIndex::remove (const std::string& key)
{
    if (records.erase (key) == 0)
        return;

    changedKeys.insert (key);
    isChanged = true;
}

void SecondLevelIndex::clear()
{
    records.clear();
    changedKeys.clear();
    isChanged = true;
}

void SecondLevelIndex::load (CacheFolder& folder)
{
    const auto file = folder.claim (texts::secondLevelCacheFile);
    auto stored = file ? recordsIn (*file) : std::nullopt;
    isLoaded = true;
    if (! stored)
        isChanged = true;
    else if (! keepsJournal)
        takeStored (std::move (*stored));
    else
        for (auto& [key, record] : *stored)
            if (! records.contains (key))
                put (folder, key, std::move (record));
}

void SecondLevelIndex::saveIfChanged (CacheFolder& folder)
{
    if (! keepsIndexFile || ! isLoaded || ! std::exchange (isChanged, false))
        return;

    const auto file = folder.claim (texts::secondLevelCacheFile);
    if (! file)
        return;

    takeStored (recordsIn (*file).value_or (Records()));

    std::string text;
    text.append (texts::tagOpen).append (keyword::cache2ndLevel).append (texts::tagClose);
    for (const auto& [key, record] : records)
        text += record.toText (CacheForm::document);
    text.append (texts::closingTagOpen)
        .append (keyword::cache2ndLevel)
        .append (texts::tagClose)
        .append ("\r\n");
    if (file->text == text || folder.replace (texts::secondLevelCacheFile, *file, text))
        changedKeys.clear();
}

// Other instances write the file too, so it has the last word on every key that wasn't changed here since.
void SecondLevelIndex::takeStored (Records stored)
{
    for (const auto& key : changedKeys)
    {
        stored.erase (key);
        stored.insert (records.extract (key)); // nothing for a key that was removed
    }
    records = std::move (stored);
}

void SecondLevelIndex::replayJournal (CacheFolder& folder)
{
    isReplayed = true;
    const auto file = keepsJournal ? folder.claim (CacheFolder::journalName()) : std::nullopt;
    journalPath = file ? file->path : "";
    if (! file || ! file->text)
        return;

    const auto journal = TextLineList::split (*file->text, kJournalRecordEnd);
    int repeats = 0;
    for (const auto line : journal.lines)
    {
        const auto fields = TextLineList::split (line, kJournalFieldEnd);
        const auto key = keyOf (fields.lineAt (0));
        repeats += int (records.erase (key));
        if (auto record = CacheRecord::fromText (fields.lineAt (1), form);
            record && CacheFolder::isUsableBaseName (key))
            records.emplace (key, std::move (*record));
    }

    // A record that is appended behind a truncated one would be lost with it.
    if (repeats <= compactionThreshold && journal.stump.empty())
        return;

    std::string text;
    for (const auto& [key, record] : records)
        text += journalRecordOf (key, record);
    folder.replace (CacheFolder::journalName(), *file, text);
}

std::optional<SecondLevelIndex::Records> SecondLevelIndex::recordsIn (const CacheFolder::File& file)
{
    const auto root = file.text ? readTreeOrNull (*file.text) : nullptr;
    const auto* index = root != nullptr ? root->findChild (keyword::cache2ndLevel) : nullptr;
    if (index == nullptr)
        return {};

    Records stored;
    for (const auto& child : index->children())
        if (auto record = child->name() == keyword::cache ? CacheRecord::fromElement (*child) : std::nullopt)
        {
            auto key = keyOf (splitPath (record->originalFileName).name);
            stored.insert_or_assign (stored.end(), std::move (key), std::move (*record));
        }
    return stored;
}

// Compares the text forms, which leave out what a file would not bring back.
bool SecondLevelIndex::differs (const CacheRecord& first, const CacheRecord& second) const
{
    return first.toText (form) != second.toText (form);
}
} // namespace vorlan
