// Taking paths apart and building new ones.
#include "engine/runtime/files/paths.h"

#include "engine/runtime/text/text_editing.h"
#include "platform/files.h"
#include "platform/number_text.h"

namespace vorlan
{
namespace
{
// From the last dot on, unless that is the first character behind the drive.
std::string_view fromLastDot (std::string_view behindDrive)
{
    const auto dot = behindDrive.rfind ('.');
    return behindDrive.substr (dot == behindDrive.npos || dot == 0 ? behindDrive.size() : dot);
}

CoreString joined (const PathParts& parts)
{
    return CoreString (parts.drive).append (parts.folder).append (parts.name).append (parts.extension);
}

CoreString nextNumberedName (std::string_view name)
{
    constexpr std::size_t digits = 2;
    if (name.size() <= digits || name[name.size() - digits - 1] != '_')
        return CoreString::concat (name, "_01");

    const auto stem = name.substr (0, name.size() - digits);
    const auto next = (platform::parseInt (name.substr (stem.size())) + 1) % 100;
    return CoreString::concat (stem, padLeft (intToText (next), digits, '0'));
}
} // namespace

PathParts splitPath (std::string_view path)
{
    PathParts parts;
    parts.drive = path.substr (0, path.find (':') + 1);
    path.remove_prefix (parts.drive.size());

    parts.folder = platform::folderPartOf (path);
    parts.name = path.substr (parts.folder.size());
    if (const auto extension = fromLastDot (path); extension.size() <= parts.name.size())
    {
        parts.extension = extension;
        parts.name.remove_suffix (extension.size());
    }
    return parts;
}

CoreString fileExtension (std::string_view path)
{
    return CoreString (fromLastDot (path.substr (splitPath (path).drive.size()))).toUpper();
}

CoreString replaceExtension (std::string_view path, std::string_view extension)
{
    path.remove_suffix (splitPath (path).extension.size());
    return CoreString::concat (path, CoreString (extension).toLower());
}

CoreString fileName (std::string_view path, bool stripExtension)
{
    const auto parts = splitPath (path);
    return CoreString::concat (parts.name, stripExtension ? "" : parts.extension);
}

CoreString fileFolder (std::string_view path)
{
    const auto parts = splitPath (path);
    return CoreString::concat (parts.drive, parts.folder);
}

CoreString insertBeforeExtension (std::string_view path, std::string_view text)
{
    const auto parts = splitPath (path);
    return joined ({ parts.drive, parts.folder, CoreString::concat (parts.name, text), parts.extension });
}

CoreString nextNumberedPath (std::string_view path)
{
    const auto parts = splitPath (path);
    return joined (
        { parts.drive, parts.folder, nextNumberedName (parts.name), CoreString (parts.extension).toLower() });
}

CoreString forwardSlashes (std::string_view path)
{
    return replaceChar (path, '\\', '/');
}

CoreString normalizePath (std::string_view path)
{
    return forwardSlashes (path).toUpper().trimmed();
}
} // namespace vorlan
