// Taking and returning a buffer's block.
#include "engine/runtime/memory/pool_buffer.h"

#include <utility>

namespace vorlan
{
// Ties a pool block to a single owner: moving hands it on and leaves the source empty, and release
// returns it through the pool handle kept beside it.
CoreBuffer::CoreBuffer (CoreBuffer&& other) noexcept : block (std::exchange (other.block, {})) {}

CoreBuffer& CoreBuffer::operator= (CoreBuffer&& other) noexcept
{
    // Taken out first, so that a move onto itself finds nothing to release and gets its block
    // back.
    auto taken = std::exchange (other.block, {});
    release();
    block = std::move (taken);
    return *this;
}

void CoreBuffer::allocate (CoreRef<CorePool> pool, ElementType type, std::int64_t count)
{
    // Comes first, so a throwing pool leaves the buffer empty.
    release();
    if (count <= 0)
        return;

    auto* data = pool->allocate (type, count);
    block = { std::move (pool), data, int (count), std::uint32_t (count * bufferElementSize (type)) };
}

void CoreBuffer::ensureCapacity (const CoreRef<CorePool>& pool, std::int64_t count)
{
    if (block.count < count)
        allocateBytes (pool, count);
}

void CoreBuffer::release() noexcept
{
    if (block.data != nullptr)
        block.pool->free (block.data);
    block = {};
}
} // namespace vorlan
