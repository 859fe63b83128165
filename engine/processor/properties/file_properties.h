// The path macros, property files and container imports behind a processor's variables.
#pragma once

#include "engine/library/program_library.h"
#include "engine/processor/configuration/processor_settings.h"

namespace vorlan::properties
{
// "$USER" is the user's name, and "$HOME" their folder for application data.
CoreString expandPathMacros (std::string_view path);

// The skins that go with a program: PROPERTY { SKIN1, SKIN2, ... } in the property folder, under its file's
// name.
class PropertyFile
{
public:
    PropertyFile (const ProcessorSettings&, ProgramLibrary&, std::int32_t location);

    // SKINBODYNAME for a number that the file lacks, and without a file.
    CoreString propertyText (std::int32_t number) const;

    // How many there are from 1 on.
    std::int16_t skinCount() const;

private:
    CoreString bodyName;
    CoreNode::Owned root;
};

// Rewrites the first item of the container whose name contains the given file's name as a plain document.
// That happens in memory: no file is written. False when there is no such item, or it is no document.
bool importContainer (const CoreRef<CorePool>&, std::string_view itemFile, std::string_view containerPath);
} // namespace vorlan::properties
