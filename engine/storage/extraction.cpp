// Writing an item out as a loose file.
#include "engine/storage/extraction.h"

#include "engine/documents/keyword_document.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/runtime/text/text_editing.h"
#include "engine/storage/item_table.h"
#include "platform/files.h"

namespace vorlan
{
namespace
{
// Windows drops the dots and blanks that end a part, so ".. " leads upwards as well.
bool leadsUpwards (std::string_view part)
{
    return part.starts_with ("..") && part.find_first_not_of (". ") == part.npos;
}

// Zero bytes are left out as they are when a document's file is read, which lets UTF-16 through.
bool readsAsDocument (CoreXml_& document, std::string_view data)
{
    const auto text = withoutZeroBytes (data);
    try
    {
        return document.parse (text) != nullptr && ! document.root()->isValue();
    }
    catch (const CoreAnsx&)
    {
        return false;
    }
}
} // namespace

bool staysInFolder (std::string_view name)
{
    // A colon leads to another drive, or to an alternate data stream of some other file.
    if (name.empty() || name.find_first_of (platform::kPathSeparators) == 0 || name.find (':') != name.npos)
        return false;

    for (std::size_t start = 0, end = 0; end != name.npos; start = end + 1)
    {
        end = name.find_first_of (platform::kPathSeparators, start);
        if (leadsUpwards (name.substr (start, end - start)))
            return false;
    }
    return true;
}

bool extractItem (std::string_view folder, std::string_view name, std::string_view data, bool asJson)
{
    if (! staysInFolder (name))
        return false;

    const auto path = CoreString::concat (folder, name);
    platform::createFolders (path);

    // What doesn't read as a document is written as it is, rather than as an empty one.
    if (CoreXml_ document; isOfType (name, texts::xmlExtension) && readsAsDocument (document, data))
        return document.saveFile (path, true, false, asJson);
    return platform::replaceFile (path, data);
}
} // namespace vorlan
