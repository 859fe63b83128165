// The bounds that every reader sets to a text, which may come from a host project, a peer or a foreign file.
#pragma once

#include <cstddef>

namespace vorlan
{
// Readers, writers and merges recurse once per level.
inline constexpr int kDeepestNesting = 512;

// Every item of a list gets a copy of the list's name, so memory would grow with the square of the text.
inline constexpr std::size_t kLongestListName = 255;
} // namespace vorlan
