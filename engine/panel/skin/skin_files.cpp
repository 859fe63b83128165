// How the files of skins and add-ons are found and read.
#include "engine/panel/skin/skin_files.h"

#include "engine/documents/keyword_document.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/runtime/engine_error.h"
#include "engine/runtime/files/folders.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/log/engine_log.h"

namespace vorlan
{
bool isSkinContainer (std::string_view path)
{
    return fileExtension (path) == texts::setupExtension;
}

std::vector<CoreString> listVisibleFiles (std::string_view folder, std::string_view pattern)
{
    std::vector<CoreString> names;
    for (auto& name : listDirectory (folder, pattern))
        if (! name.view().starts_with ('.'))
            names.push_back (std::move (name));
    return names;
}

CoreNode::Owned readSkinDocument (std::string_view path)
{
    try
    {
        CoreXml_ document;
        document.loadFile (path);
        return document.detachRoot();
    }
    catch (const CoreAnsx& failure)
    {
        engineLogError ({ path, " cannot be read: ", failure.message() }, 1);
        return nullptr;
    }
}
} // namespace vorlan
