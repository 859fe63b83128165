// Saves the playing program: as a text, into its library location, into its file, and as a new version.
#pragma once

#include "engine/processor/programs/program_loader.h"

namespace vorlan
{
// Under programLock. File names are bare: without the program folder, and without an extension.
class ProgramStore
{
public:
    struct Parts
    {
        const Configuration& configuration;
        ProcessorStatus& status;
        ProgramLibrary& library;
        ProgramChain& program;
        const AdoptedProgram& adopted;
        const ProgramRate& programRate;
        ProgramLoader& loader;
    };

    explicit ProgramStore (const Parts& processorParts) : parts (processorParts) {}

    // The document that it was loaded from, with all edits.
    CoreString programText();

    // False while location 0 plays in its place, and after a list or a move has given the location another
    // file: a save would then overwrite a different program.
    bool playsCurrentLocation() const;

    // Stores the program in the current location, where the next load finds it, unless playsCurrentLocation
    // is false.
    void storeInLibrary();

    // Saves the program to the current location's file. A program of a ".V2S" is never written. Failures and
    // refusals are logged.
    void storeProgram();

    // These two refuse, with a log line, a name that leaves the program folder or belongs to another file.
    void setProgramFileName (std::string_view name);

    // Saves the program to the next free location, which becomes the current one.
    void saveProgramAs (std::string_view name);

    // "Warm_01" for Warm.xml, or the first name after that which no file has. Empty without a file name.
    CoreString suggestProgramFileName();

private:
    bool maySave() const;
    void restoreDeletedLocation();
    bool writeLooseFile (const CoreString& name, const CoreString& text) const;
    bool writeContainer (const CoreString& name, const CoreString& text) const;

    CoreString fileFor (std::string_view name);
    bool isTaken (const CoreString& file) const;
    bool isFree (const CoreString& file) const;
    bool acceptsNewName (std::string_view name);
    void rename (std::string_view name);
    int nextFreeLocation();

    Parts parts;
};
} // namespace vorlan
