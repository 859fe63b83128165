// Lists of names that the engine gives one entry at a time.
#pragma once

#include "engine/panel/variable_handle.h"

#include <vector>

namespace vorlan
{
// A count may be a server's, and make no sense.
inline constexpr std::int32_t kLongestList = 100'000;

// Reading the count has the library collect the names.
std::vector<CoreString> readStringList (CoreHandle& handle, IntId countVariable);

// On the engine's machine, which need not be this one.
std::vector<CoreString> listFiles (CoreHandle& handle, const CoreString& folder, const CoreString& pattern);
} // namespace vorlan
