// The folder of the cache files, which may also hold the user's.
#include "engine/library/caches/cache_folder.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/library/caches/text_lines.h"
#include "engine/library/library_names.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/files/text_files.h"
#include "engine/storage/extraction.h"
#include "platform/letter_case.h"

namespace vorlan
{
namespace
{
using platform::equalsIgnoringCase;

bool isPrintable (std::string_view text)
{
    return std::ranges::none_of (text, [] (unsigned char byte) { return byte < ' '; });
}

bool isIndexBaseName (std::string_view baseName)
{
    return equalsIgnoringCase (baseName, splitPath (texts::secondLevelCacheFile).name);
}

// Behind any declarations. Empty when the text doesn't begin with a tag.
std::string_view firstElementOf (std::string_view text)
{
    for (;;)
    {
        text = platform::trimAscii (text);
        const auto end = text.find (texts::tagClose);
        if (! text.starts_with (texts::tagOpen) || end == text.npos)
            return {};
        if (text[1] != '?')
            return text.substr (1, end - 1);
        text.remove_prefix (end + 1);
    }
}

// Empty when no separator ends the field, or when the field isn't printable.
std::string_view firstFieldOf (std::string_view text, char separator)
{
    const auto end = text.find (separator);
    return end != text.npos && isPrintable (text.substr (0, end)) ? text.substr (0, end) : "";
}

// The text is the file's without its zero bytes, so a file of zeros counts as empty.
bool isOurs (std::string_view name, std::string_view text)
{
    if (text.empty())
        return true;

    const auto baseName = splitPath (name).name;
    const bool isIndex = isIndexBaseName (baseName);
    if (hasExtension (name, texts::xmlExtension))
        return firstElementOf (text) == (isIndex ? keyword::cache2ndLevel : keyword::cache);
    if (isIndex)
        return ! firstFieldOf (text, kJournalFieldEnd).empty();
    return equalsIgnoringCase (splitPath (firstFieldOf (text, kCacheFieldEnd)).name, baseName);
}
} // namespace

CacheFolder::CacheFolder (CoreString path, FileFinder& finderToUse)
    : folder (std::move (path)), finder (finderToUse)
{
}

CoreString CacheFolder::journalName()
{
    return replaceExtension (texts::secondLevelCacheFile, texts::csvExtension);
}

bool CacheFolder::isUsableBaseName (std::string_view name)
{
    return name != texts::none && staysInFolder (name) && isPrintable (name) && ! isIndexBaseName (name);
}

bool CacheFolder::holds (std::string_view name)
{
    return finder.find (pathOf (name)).has_value();
}

std::optional<CacheFolder::File> CacheFolder::claim (std::string_view name)
{
    auto place = finder.placeToWrite (pathOf (name));
    if (! place)
        return {};
    if (! place->exists)
        return File { std::move (place->path), {} };

    auto text = readFileText (place->path);
    if (! isOurs (name, text))
        return {};
    return File { std::move (place->path), std::move (text) };
}

bool CacheFolder::replace (std::string_view name, const File& file, std::string_view bytes)
{
    const bool isWritten = platform::replaceDisposableFile (file.path, bytes);
    if (isWritten)
        finder.noteWritten (pathOf (name));
    return isWritten;
}

void CacheFolder::remove (std::string_view name)
{
    if (const auto file = claim (name); file && file->text && platform::deleteFile (file->path))
        finder.noteDeleted (pathOf (name));
}

void CacheFolder::removeAll()
{
    // Without its separator, folder + name would be a file beside the folder.
    if (platform::folderPartOf (folder) != folder.view())
        return;

    for (const auto extension : { texts::xmlExtension, texts::csvExtension })
        for (const auto& name : finder.namesIn (folder, extension))
            if (hasExtension (name, extension))
                remove (name);
}
} // namespace vorlan
