// Lists of names that the engine gives one entry at a time.
#include "engine/panel/pages/common/engine_lists.h"

#include <algorithm>

namespace vorlan
{
namespace
{
std::vector<CoreString> readNames (CoreHandle& handle, IntId countVariable, TextId nameVariable)
{
    const auto count = std::min (handle.getbi (countVariable), kLongestList);

    std::vector<CoreString> names;
    for (std::int32_t index = 0; index < count; ++index)
        names.push_back (handle.getbs (nameVariable, element (index)));
    return names;
}
} // namespace

std::vector<CoreString> readStringList (CoreHandle& handle, IntId countVariable)
{
    return readNames (handle, countVariable, TextId::matchedName);
}

std::vector<CoreString> listFiles (CoreHandle& handle, const CoreString& folder, const CoreString& pattern)
{
    handle.setbs (TextId::listingFolder, folder);
    handle.setbs (TextId::listingPattern, pattern);
    handle.setbv (CommandId::listFolder);
    return readNames (handle, IntId::listingCount, TextId::listingName);
}
} // namespace vorlan
