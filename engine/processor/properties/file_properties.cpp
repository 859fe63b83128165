// The path macros, property files and container imports behind a processor's variables.
#include "engine/processor/properties/file_properties.h"

#include "engine/documents/keywords/keywords.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/files/text_files.h"
#include "engine/runtime/text/text_editing.h"
#include "platform/user_environment.h"

#include <limits>

namespace vorlan::properties
{
CoreString expandPathMacros (std::string_view path)
{
    const auto withUser = replaceAllRescan (path, texts::userMacro, platform::userName());
    return replaceAllRescan (withUser, texts::homeMacro, platform::applicationDataFolder());
}

PropertyFile::PropertyFile (const ProcessorSettings& settings, ProgramLibrary& library, std::int32_t location)
    : bodyName (settings.skinBodyName)
{
    const auto name = fileName (library.locationProgramFile (location, true).name, true);
    const auto path = CoreString::concat (settings.dataPath, settings.propertySubPath)
                          .append (name)
                          .append (texts::xmlExtension);
    root = readTreeOrNull (readFileText (path));
}

CoreString PropertyFile::propertyText (std::int32_t number) const
{
    const auto* skins = root != nullptr ? root->findChild (keyword::property) : nullptr;
    if (skins == nullptr)
        return bodyName;
    return skins->getTextOr (CoreString::concat (keyword::skin, intToText (number)), bodyName);
}

std::int16_t PropertyFile::skinCount() const
{
    std::int16_t count = 0;
    while (count < std::numeric_limits<std::int16_t>::max() && propertyText (count + 1) != bodyName)
        ++count;
    return count;
}

bool importContainer (const CoreRef<CorePool>& pool, std::string_view itemFile,
                      std::string_view containerPath)
{
    CoreFsys container (pool);
    container.load (containerPath);

    const auto wanted = fileName (itemFile, true).toUpper();
    for (int index = 0; index < container.itemCount(); ++index)
    {
        const auto name = container.itemName (index);
        if (name.toUpper().find (wanted) == 0)
            continue;

        auto tree = readTreeOrNull (container.readItemText (name).value_or (texts::none));
        if (tree == nullptr)
            return false;

        CoreXml_ document;
        document.setRoot (std::move (tree));
        return container.setItemData (name, document.toText (false, false));
    }
    return false;
}
} // namespace vorlan::properties
