// Finds files in any letter case, listing each folder once at most.
#include "engine/library/reading/file_finder.h"

#include "platform/files.h"
#include "platform/letter_case.h"

#include <utility>

namespace vorlan
{
namespace
{
// For this many files that are spelled right, asking the disk for each is cheaper than listing their folder.
constexpr int kHitsBeforeListing = 16;

std::string nameIn (std::string_view path)
{
    return std::string (path.substr (platform::folderPartOf (path).size()));
}

std::string upperCased (std::string name)
{
    std::ranges::transform (name, name.begin(), platform::toUpperAscii);
    return name;
}

bool isAscii (std::string_view name)
{
    return std::ranges::all_of (name, [] (unsigned char byte) { return byte < 0x80; });
}
} // namespace

std::optional<std::string> FileFinder::find (std::string_view path)
{
    auto& folder = folderAt (platform::folderPartOf (path));
    if (folder.path.empty())
        return {};

    const auto name = nameIn (path);
    if (const auto matches = folder.matchesFor (name); matches.size() == 1)
        return folder.path + matches.front();

    // Windows also ignores the case of letters that the listing compares as bytes.
    if (! isAscii (name) && platform::fileExistsAsSpelled (folder.path + name))
        return folder.path + name;
    return {};
}

std::optional<FileFinder::Place> FileFinder::placeToWrite (std::string_view path)
{
    auto& folder = folderAt (platform::folderPartOf (path));
    if (folder.path.empty())
        return {};

    const auto name = nameIn (path);
    const auto matches = folder.matchesFor (name);
    if (matches.size() > 1)
        return {};

    // The listing may be out of date, and a mistake here could cost a file.
    const auto spelled = folder.path + (matches.empty() ? name : matches.front());
    return Place { spelled, platform::fileExistsAsSpelled (spelled) };
}

std::vector<std::string> FileFinder::namesIn (std::string_view folderPath, std::string_view extension)
{
    if (folderPath.empty())
        return {};

    auto& folder = folderAt (folderPath);
    folder.list();

    const auto ending = upperCased (std::string (extension));
    std::vector<std::string> names;
    for (const auto& [key, spellings] : folder.spellings)
        if (key.ends_with (ending))
            names.insert (names.end(), spellings.begin(), spellings.end());
    return names;
}

void FileFinder::noteWritten (std::string_view path)
{
    auto& folder = folderAt (platform::folderPartOf (path));
    if (const auto name = nameIn (path); folder.isListed)
        folder.spellings.try_emplace (upperCased (name), 1, name);
}

void FileFinder::noteDeleted (std::string_view path)
{
    folderAt (platform::folderPartOf (path)).spellings.erase (upperCased (nameIn (path)));
}

FileFinder::Folder& FileFinder::folderAt (std::string_view path)
{
    auto known = folders.find (path);
    if (known == folders.end())
        known =
            folders.emplace (path, Folder { platform::exactSpellingOf (path.empty() ? "./" : path) }).first;
    return known->second;
}

void FileFinder::Folder::list()
{
    if (std::exchange (isListed, true))
        return;

    for (auto& name : platform::listFolder (path, "*", platform::EntryKind::file))
        spellings[upperCased (name)].push_back (std::move (name));
}

// The names in the folder that differ from the given one in case only, or that name alone when it is there.
std::vector<std::string> FileFinder::Folder::matchesFor (const std::string& name)
{
    if (! isListed && ++directHits <= kHitsBeforeListing && platform::fileExistsAsSpelled (path + name))
        return { name };

    list();
    const auto found = spellings.find (upperCased (name));
    if (found == spellings.end())
        return {};
    return std::ranges::count (found->second, name) > 0 ? std::vector { name } : found->second;
}
} // namespace vorlan
