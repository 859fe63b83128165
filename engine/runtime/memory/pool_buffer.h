// One block of a pool, owned together with a handle to that pool.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/memory/memory_pool.h"

#include <cstddef>
#include <cstdint>
#include <span>

namespace vorlan
{
// Its owner serialises access. The audio thread may use the data, but never allocates or releases.
class CoreBuffer
{
public:
    CoreBuffer() = default;
    CoreBuffer (CoreBuffer&& other) noexcept;
    CoreBuffer& operator= (CoreBuffer&& other) noexcept;
    ~CoreBuffer() { release(); }

    // Drops the old block and takes a cleared one. A count below 1 leaves it empty, and so does a CoreAnsx.
    void allocate (CoreRef<CorePool> pool, ElementType type, std::int64_t count);
    void allocateBytes (const CoreRef<CorePool>& pool, std::int64_t count)
    {
        allocate (pool, ElementType::byte, count);
    }

    // Allocates that many bytes when it holds fewer elements; the old content is not kept.
    void ensureCapacity (const CoreRef<CorePool>& pool, std::int64_t count);

    void release() noexcept;

    // In elements, not bytes.
    int count() const noexcept { return block.count; }
    bool isEmpty() const noexcept { return block.count == 0; }

    void* data() noexcept { return block.data; }
    const void* data() const noexcept { return block.data; }

    // The whole block as elements of a type: buffer.as<double>().
    template <typename T>
    std::span<T> as() noexcept
    {
        return { static_cast<T*> (block.data), block.bytes / sizeof (T) };
    }

    template <typename T>
    std::span<const T> as() const noexcept
    {
        return { static_cast<const T*> (block.data), block.bytes / sizeof (T) };
    }

private:
    struct Block
    {
        CoreRef<CorePool> pool;
        void* data = nullptr;
        int count = 0;
        std::uint32_t bytes = 0;
    };

    Block block;
};
} // namespace vorlan
