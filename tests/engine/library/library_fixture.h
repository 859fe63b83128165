// A data folder with programs and lists, and libraries on it.
#pragma once

#include "engine/library/program_library.h"
#include "tests/engine/storage/container_fixture.h"

#include <map>

namespace vorlan
{
inline void PrintTo (const CoreString& text, std::ostream* stream)
{
    *stream << '"' << text.view() << '"';
}
} // namespace vorlan

namespace test
{
// "<KEY> value </KEY>" for a value, as the engine writes it, and "<KEY>...</KEY>" around elements.
std::string tag (std::string_view key, std::string_view content);

std::string program (std::string_view name, std::string_view category = {}, std::string_view further = {});

// The bytes of a ".V2P" whose file has that base name.
std::string packed (std::string_view baseName, std::string_view document);

std::string entry (int sequence, std::string_view file, std::string_view further = {});
std::string list (std::string_view entries);

// With ascending sequence numbers from 0.
std::string listOf (const Texts& files);

inline const std::string kInBank = tag ("VECTORSUBPATH", "Bank.v2s/");
inline const std::string kPatch = tag ("PATCH", tag ("GAIN", "3"));

// What the accessors answer for each used location, but for the vector file.
std::map<int, Texts> fieldsOf (vorlan::ProgramLibrary& library);
std::map<int, std::string> namesOf (vorlan::ProgramLibrary& library);
using Names = std::map<int, std::string>;

// The locations that have not been read.
std::vector<int> deferredIn (const vorlan::ProgramLibrary& library);

struct LibraryFixture : testing::Test
{
    using Library = vorlan::CoreRef<vorlan::ProgramLibrary>;

    LibraryFixture();

    // Dated back, so that a cache written now is newer.
    void addProgram (std::string_view file, std::string_view bytes) const;
    void addBank (std::string_view file, const Contents& items) const;
    void setAge (std::string_view file, int hours) const;

    Library make() const { return Library::make (settings); }
    Library withList (std::string_view text, const vorlan::ListOptions& options = {}) const;

    // As the processor does it, with "Main.xml".
    Library boot (const vorlan::ListOptions& options = {}) const;

    // Every folder, and every file with its bytes and its time.
    using Snapshot = std::map<std::string, std::pair<std::string, std::int64_t>>;
    Snapshot snapshot() const;

    TemporaryFolder folder;
    vorlan::LibrarySettings settings;
};
} // namespace test
