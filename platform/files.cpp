// The file operations that are the same on every system.
#include "platform/files.h"

#include "platform/letter_case.h"
#include "platform/native_files.h"

#include <random>

namespace platform
{
namespace
{
std::size_t endOfCharacter (std::string_view text, std::size_t start)
{
    const auto continuesCharacter = [] (char byte) { return (byte & 0xc0) == 0x80; };
    return std::find_if_not (text.begin() + start + 1, text.end(), continuesCharacter) - text.begin();
}

// Windows could match patterns itself, but it also matches 8.3 short names: "*.xml" would find "a.xml_old".
bool matchesPattern (std::string_view name, std::string_view pattern)
{
    if (pattern == "*.*") // By long custom that includes names without a dot.
        return true;

    std::size_t inName = 0, inPattern = 0, behindStar = pattern.npos, starCoversTo = 0;
    while (inName < name.size())
    {
        const char wanted = inPattern < pattern.size() ? pattern[inPattern++] : '\0';
        if (wanted == '*')
        {
            behindStar = inPattern;
            starCoversTo = inName;
        }
        else if (wanted == '?')
            inName = endOfCharacter (name, inName);
        else if (foldCase (wanted) == foldCase (name[inName]))
            ++inName;
        else if (behindStar == pattern.npos)
            return false;
        else
        {
            inPattern = behindStar;
            inName = starCoversTo = endOfCharacter (name, starCoversTo);
        }
    }
    return pattern.find_first_not_of ('*', inPattern) == pattern.npos;
}

bool sortsBefore (const std::string& first, const std::string& second)
{
    if (equalsIgnoringCase (first, second))
        return first < second;
    return std::ranges::lexicographical_compare (first, second, {}, foldCase, foldCase);
}

// Random, so that no two writers share a temporary file, in this process or another. No listing takes a
// ".tmp" for a program.
std::string temporaryName()
{
    std::random_device random;
    return std::to_string (std::uniform_int_distribution<std::uint64_t>() (random)) + ".tmp";
}

bool replace (const std::string& target, std::string_view bytes, native::Flush flush)
{
    const std::string folder (folderPartOf (target));
    return target != folder && native::writeAndRename (folder + temporaryName(), target, bytes, flush);
}
} // namespace

bool replaceFile (std::string_view path, std::string_view bytes)
{
    return replaceFileAsSpelled (native::spellingOnDisk (path), bytes);
}

bool replaceFileAsSpelled (const std::string& path, std::string_view bytes)
{
    return replace (path, bytes, native::Flush::toDisk);
}

bool replaceDisposableFile (const std::string& path, std::string_view bytes)
{
    return replace (path, bytes, native::Flush::none);
}

void createFolders (std::string_view path)
{
    for (auto end = path.find_first_of (kPathSeparators, 1); end != path.npos;
         end = path.find_first_of (kPathSeparators, end + 1))
        native::createFolder (path.substr (0, end));
}

std::vector<std::string> listFolder (std::string_view folder, std::string_view pattern, EntryKind kind)
{
    if (folder.empty())
        return {};

    auto names = native::entriesOf (folder, kind);
    std::erase_if (names, [&] (const auto& name) { return ! matchesPattern (name, pattern); });
    std::ranges::sort (names, sortsBefore);
    return names;
}
} // namespace platform
