// Fills a location from its program: a document, a ".V2P" container (loose or in a ".V2S") or a ".VCP".
#pragma once

#include "engine/library/caches/location_caches.h"

namespace vorlan
{
// It lives for one operation of the library, and keeps the setup containers open that long.
class ProgramReader
{
public:
    ProgramReader (const LibrarySettings& settings, FileFinder& finder, const DataFolders& dataFolders,
                   LocationCaches& caches);

    // A failure leaves the location with its listed name, without a document, and used or unused as it was.
    bool readProgramFile (ProgramEntry& entry, ListedProgram listed, bool bracketCategory = false);

    // Makes the location used without reading anything.
    static void registerLazyLocation (ProgramEntry& entry, const ListedProgram& listed);

    void readIfDeferred (ProgramEntry& entry);

    // Only a read tells whether a program that was listed with a setup container really lies in it, and where
    // a plug-in's document is.
    void readIfContainerUnknown (ProgramEntry& entry);

    // A location that a document has filled knows its program's setup container afterwards, or has none.
    void findContainer (ProgramEntry& entry);

private:
    bool findPluginDocument (ProgramEntry& entry);
    bool readDocument (ProgramEntry& entry, bool bracketCategory);
    bool readPacked (ProgramEntry& entry);
    bool readLoose (ProgramEntry& entry, bool bracketCategory);
    void describe (ProgramEntry& entry, const CoreNode& program) const;

    CoreRef<CoreFsys> setupContainerFor (ProgramEntry& entry);
    CoreRef<CoreFsys> openSetupContainer (const CoreString& path);

    const LibrarySettings& settings;
    FileFinder& finder;
    const DataFolders& dataFolders;
    LocationCaches& caches;
    std::map<std::string, CoreRef<CoreFsys>> setupContainers; // by path; empty for one that didn't open
};
} // namespace vorlan
