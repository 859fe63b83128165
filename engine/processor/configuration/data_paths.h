// Where a processor's files are: its data path, and the paths that follow from it.
#pragma once

#include "engine/documents/keyword_tree.h"
#include "engine/processor/configuration/processor_settings.h"
#include "engine/runtime/containers/named_list.h"
#include "engine/storage/file_system.h"

#include <vector>

namespace vorlan
{
// The data path itself is a setting. After the construction only dataFolders changes, which has its own lock.
struct DataPaths
{
    // Finds the data path from the keys that only MASTER has. A data path that names a ".V2S" is opened in
    // the given container.
    void resolveDataPath (const CoreNode& master, ProcessorSettings&, std::string_view moduleFolder,
                          const CoreRef<CoreFsys>& given, bool configuredByText);

    // Sets all other paths, once all sections have been read.
    void derive (const ProcessorSettings&, std::string_view moduleFolder);

    bool isConfigured = false; // by DATAPATH or the registry
    bool isContainer = false;  // the data path names a ".V2S"

    CoreRef<CoreFsys> resourceFileSystem; // that container; else empty

    std::vector<CoreString> alternativeDataPaths; // as given, in upper case
    CoreNodeList<CoreString> dataFolders;         // the same with forward slashes: sorted, and each once

    CoreString chosenSkin = ""; // SKINNAME, or one of the skin folder by chance
    CoreString alternateSkinFile = "";
    std::vector<CoreString> mergeSkinAddons;
    CoreString addonFolder = "";
};
} // namespace vorlan
