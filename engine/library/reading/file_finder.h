// Finds files in any letter case, listing each folder once at most.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

namespace vorlan
{
// platform/ lists the folder again for every name that is missing or spelled in another case, and loading a
// list asks for several of those for each program. The paths that are given out here open without a search.
//
// It lives for one operation of the library, since it doesn't see what others do to a folder meanwhile.
class FileFinder
{
public:
    struct Place
    {
        std::string path;
        bool exists = false;
    };

    // As in platform/, none is chosen of several names that differ from this one in case only.
    std::optional<std::string> find (std::string_view path);

    // Where to write so that no second spelling of a name comes about. Nothing when that can't be told.
    std::optional<Place> placeToWrite (std::string_view path);

    // The bare names. The extension has its dot.
    std::vector<std::string> namesIn (std::string_view folder, std::string_view extension);

    void noteWritten (std::string_view path);
    void noteDeleted (std::string_view path);

private:
    struct Folder
    {
        std::string path; // as on disk; empty when there can be none
        int directHits = 0;
        bool isListed = false;
        std::unordered_map<std::string, std::vector<std::string>> spellings = {}; // by upper-cased name

        void list();
        std::vector<std::string> matchesFor (const std::string& name);
    };

    Folder& folderAt (std::string_view path);

    std::map<std::string, Folder, std::less<>> folders;
};
} // namespace vorlan
