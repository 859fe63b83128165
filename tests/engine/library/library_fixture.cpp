// A data folder with programs and lists, and libraries on it.
#include "tests/engine/library/library_fixture.h"

#include <sstream>

namespace test
{
using namespace vorlan;
namespace fs = std::filesystem;

std::string tag (std::string_view key, std::string_view content)
{
    const std::string name (key), blank (content.empty() || content.starts_with ('<') ? "" : " ");
    return "<" + name + ">" + blank + std::string (content) + blank + "</" + name + ">";
}

std::string program (std::string_view name, std::string_view category, std::string_view further)
{
    return tag ("PROGRAM", tag ("NAME", name) + (category.empty() ? "" : tag ("CATEGORY", category))
                               + std::string (further));
}

std::string packed (std::string_view baseName, std::string_view document)
{
    return imageOf ({ { std::string (baseName) + ".xml", std::string (document) } });
}

std::string entry (int sequence, std::string_view file, std::string_view further)
{
    return tag ("PROGRAM",
                tag ("SEQUENCE", std::to_string (sequence)) + tag ("FILENAME", file) + std::string (further));
}

std::string list (std::string_view entries)
{
    return tag ("SETUP", entries);
}

std::string listOf (const Texts& files)
{
    std::string entries;
    for (int sequence = 0; const auto& file : files)
        entries += entry (sequence++, file);
    return list (entries);
}

std::map<int, Texts> fieldsOf (ProgramLibrary& library)
{
    std::map<int, Texts> fields;
    for (int i = 0; i < library.locationCount(); ++i)
        if (library.isLocationUsed (i))
            for (const auto& text :
                 { library.locationName (i), library.locationCategory (i, 0), library.locationCategory (i, 1),
                   library.locationCategory (i, 2), library.locationDescription (i),
                   library.locationVendor (i), library.locationSetup (i), library.locationSourceText (i),
                   library.locationExtraText (i), library.locationOriginalFileName (i),
                   library.locationResolvedPath (i), library.locationFileForRate (i, "", 96000).path,
                   CoreString (library.isLocationPacked (i) ? "packed" : "loose"),
                   CoreString (library.isPluginProgram (i) ? "plug-in" : "program"),
                   CoreString (library.hasContainerPath (i) ? "contained" : "free") })
                fields[i].push_back (text.text());
    return fields;
}

Names namesOf (ProgramLibrary& library)
{
    Names names;
    for (int index = 0; index < library.locationCount(); ++index)
        if (library.isLocationUsed (index))
            names[index] = library.locationName (index).text();
    return names;
}

std::vector<int> deferredIn (const ProgramLibrary& library)
{
    std::vector<int> locations;
    std::istringstream lines (library.listingText().text());
    for (std::string line; std::getline (lines, line);)
        if (line.ends_with ("-CACHED1"))
            locations.push_back (std::stoi (line));
    return locations;
}

LibraryFixture::LibraryFixture()
    : settings { .pool = CoreRef<CorePool>::make(),
                 .dataPath = folder.path(),
                 .setupSubPath = "Setups/",
                 .programSubPath = "Programs/",
                 .vectorSubPath = "Vectors/",
                 .cacheSubPath = "Cache/",
                 .virelSubPath = "Banks/",
                 .virelPluginSubPath = "Plugins/" }
{
    folder.write ("Setups/Main.xml", list (""));
}

void LibraryFixture::addProgram (std::string_view file, std::string_view bytes) const
{
    const auto name = "Programs/" + std::string (file);
    folder.write (name, bytes);
    setAge (name, 10);
}

void LibraryFixture::addBank (std::string_view file, const Contents& items) const
{
    const auto name = "Banks/" + std::string (file);
    folder.write (name, imageOf (items));
    setAge (name, 10);
}

void LibraryFixture::setAge (std::string_view file, int hours) const
{
    fs::last_write_time (folder.path (file), fs::file_time_type::clock::now() - std::chrono::hours (hours));
}

LibraryFixture::Library LibraryFixture::withList (std::string_view text, const ListOptions& options) const
{
    const auto library = make();
    EXPECT_TRUE (library->loadListFile (texts::none, 0, options, text));
    return library;
}

LibraryFixture::Library LibraryFixture::boot (const ListOptions& options) const
{
    const auto library = make();
    library->replayCsvJournal();
    EXPECT_TRUE (library->loadListFile ("Main.xml", 0, options));
    library->scanFolders (true);
    EXPECT_TRUE (library->loadListFile (texts::none, 2, options));
    return library;
}

LibraryFixture::Snapshot LibraryFixture::snapshot() const
{
    Snapshot files;
    for (const auto& file : fs::recursive_directory_iterator (folder.path()))
    {
        const auto name = file.path().lexically_relative (folder.path()).generic_string();
        if (file.is_directory())
            files[name];
        else
            files[name] = { folder.read (name), file.last_write_time().time_since_epoch().count() };
    }
    return files;
}
} // namespace test
