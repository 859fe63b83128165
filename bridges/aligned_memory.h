// Memory blocks aligned for vector instructions: what the engine's pools hand out.
#pragma once

#include <cstdint>

namespace bridges
{
// An uninitialised block that starts on a cache line, or null when there is no room.
void* aml8u (std::uint32_t bytes);

// Frees a block of aml8u; null is fine.
void afr8u (void* block);
} // namespace bridges
