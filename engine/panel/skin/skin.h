// A skin: the layout of the panel and of the instance's controls, and the container of their images.
#pragma once

#include "engine/documents/keyword_document.h"
#include "engine/panel/skin/skin_description.h"

#include <span>

namespace vorlan
{
class CoreFsys;
class CorePool;
class PatchList;

// Read once, from "ROM.XML" with its patch and add-ons. Whatever is missing or unreadable leaves its
// defaults. Afterwards any thread may read the description, of which only the image store changes; document
// and container can be freed.
struct Skin
{
    // Only the defaults, and no container.
    Skin();

    // The skin and each add-on is a folder or a ".V2S" file; later add-ons win. A skin file may be an item of
    // the data container, and the alternate file takes its place when it exists. Both handles may be empty.
    Skin (CoreRef<CorePool> memoryPool, std::string_view skinPath, const CoreRef<CoreFsys>& dataContainer,
          const CoreRef<PatchList>& patchList, std::string_view alternateSkinFile,
          std::span<const CoreString> addonPaths, bool altShortcut);

    CoreString folder = "";
    CoreXml_ document;
    CoreRef<CorePool> pool;
    CoreRef<CoreFsys> container;
    SkinDescription description;
    bool hasButtons = false; // the document has the section "BUTTONS"
};
} // namespace vorlan
