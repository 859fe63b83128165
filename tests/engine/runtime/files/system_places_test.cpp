// The module's place and the registry, as the engine sees them.
#include "engine/runtime/files/system_places.h"

#include "engine/runtime/files/folders.h"

#include <gtest/gtest.h>

namespace vorlan
{
TEST (SystemPlaces, theModuleLiesUnderItsNameInItsFolder)
{
    CoreString folder;
    const auto name = moduleNameAndFolder (folder);
    EXPECT_TRUE (fileExists (folder, name) || fileExists (folder, CoreString::concat (name, ".exe")));
}

TEST (SystemPlaces, aMissingRegistryValueIsZero)
{
    EXPECT_EQ (readMachineRegistryText ("SOFTWARE\\No such maker", "DATAPATH").view(), "0");
}
} // namespace vorlan
