// Aligned memory for the engine's pools.
#pragma once

#include <cstdint>

namespace bridges
{
// An uninitialised block that starts on a cache line, or null when there is no room.
void* allocateAligned (std::uint32_t bytes);

// Frees a block of allocateAligned; null is fine.
void freeAligned (void* block);
} // namespace bridges
