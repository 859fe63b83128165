// Aligned blocks from the C++ library's allocator.
#include "bridges/aligned_memory.h"

#include <new>

namespace bridges
{
constexpr std::align_val_t cacheLine { 64 };

void* allocateAligned (std::uint32_t bytes)
{
    return operator new (bytes, cacheLine, std::nothrow);
}

void freeAligned (void* block)
{
    operator delete (block, cacheLine);
}
} // namespace bridges
