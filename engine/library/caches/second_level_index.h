// The records of all cache files in memory, and the one file that keeps them between runs.
#pragma once

#include "engine/library/caches/cache_folder.h"
#include "engine/library/caches/cache_record.h"
#include "engine/library/library_settings.h"

#include <set>

namespace vorlan
{
// In the document form that file is "~2ndlevel.xml", written whole. In the line form it is the journal
// "~2ndlevel.csv", to which each change is appended: key, byte 8, the cache line, byte 8, byte 13.
//
// Keys are base names, trimmed and in upper case.
class SecondLevelIndex
{
public:
    explicit SecondLevelIndex (const LibrarySettings& settings);

    static std::string keyOf (std::string_view baseName);

    // Finds a name only when it is spelled like a key. Null when there is no record.
    const CacheRecord* find (std::string_view name) const;

    void put (CacheFolder& folder, const std::string& key, CacheRecord record);

    // The journal keeps the record, which does no harm: an entry counts only while its cache file exists.
    void remove (const std::string& key);
    void clear();

    // In the document form both take what other instances have written, but for the records that were changed
    // here since the last save. `saveIfChanged` does nothing before the first `load`.
    void load (CacheFolder& folder);
    void saveIfChanged (CacheFolder& folder);

    // Also rewrites a journal that has grown stale, or whose last record was cut short.
    void replayJournal (CacheFolder& folder);

private:
    using Records = std::map<std::string, CacheRecord, std::less<>>;

    static std::optional<Records> recordsIn (const CacheFolder::File& indexFile);
    void takeStored (Records stored);
    bool differs (const CacheRecord& first, const CacheRecord& second) const;

    const CacheForm form;
    const bool keepsIndexFile, keepsJournal;
    const int compactionThreshold;

    Records records;
    std::set<std::string> changedKeys; // since the last save, also those that were removed
    bool isLoaded = false, isChanged = false, isReplayed = false;
    std::string journalPath; // empty when the name is taken by a file that isn't ours
};
} // namespace vorlan
