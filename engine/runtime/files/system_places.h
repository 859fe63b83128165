// Where the system says that the engine's files are: beside the module, or under a path in the registry.
#pragma once

#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
// Returns the module's name without its extension. The folder ends with its separator.
CoreString moduleNameAndFolder (CoreString& folder);

// A value below HKEY_LOCAL_MACHINE; "0" when it cannot be read, and always on Linux.
CoreString readMachineRegistryText (std::string_view keyPath, std::string_view valueName);
} // namespace vorlan
