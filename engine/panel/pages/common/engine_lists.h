// Lists of names that the engine gives one entry at a time.
#pragma once

#include "engine/panel/variable_handle.h"

#include <vector>

namespace vorlan
{
// Lists are cut at this length, since a server may send any count.
inline constexpr std::int32_t kLongestList = 100'000;

// Reading `countVariable` makes the library collect the names.
std::vector<CoreString> readStringList (CoreHandle& handle, IntId countVariable);

// Lists a folder on the engine's machine, which for a client is the server's.
std::vector<CoreString> listFiles (CoreHandle& handle, const CoreString& folder, const CoreString& pattern);
} // namespace vorlan
