// Lists: which programs fill which locations.
//
//   <SETUP><PROGRAM><SEQUENCE> 0 </SEQUENCE><FILENAME> Hall.xml </FILENAME></PROGRAM></SETUP>
//
// An entry may also hold LOAD, VECTORSUBPATH and PATCH.
#pragma once

#include "engine/library/reading/program_reader.h"

namespace vorlan
{
struct ListEntry
{
    ListedProgram program;
    int sequence = 0;
    bool load = false;
};

// In the order of their sequence numbers. Nothing for a text that is no list.
std::optional<std::vector<ListEntry>> readListEntries (std::string_view text);

// For a document made by resetToElement (SETUP).
void appendListEntry (CoreXml_& list, const ListEntry& entry);

// Fills locations from a list's entries.
struct ListLoader
{
    ProgramEntryList& locations;
    ProgramReader& reader;
    LocationCaches& caches;
    const ListOptions& options;
    int& selectedLocation;

    // Each entry replaces the location that its sequence number names, until one names none.
    void placeBySequence (std::span<const ListEntry> entries);

    // Each entry takes the next free location, also beyond the end of the bank.
    void fillFrom (int firstLocation, std::span<const ListEntry> entries);

private:
    void fill (int index, std::span<const ListEntry> entries, std::size_t position);
};

// In bank 0 the flag LOAD goes to the selected location, which the engine boots with. In other banks the
// programs keep the flags that they were listed with. False when nothing was written.
bool writeListFile (const ProgramEntryList& locations, int selectedLocation, int bank,
                    const CoreString& folder, std::string_view name);
} // namespace vorlan
