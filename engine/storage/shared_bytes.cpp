// A block of bytes that never changes.
#include "engine/storage/shared_bytes.h"

#include "engine/runtime/memory/engine_allocator.h"

namespace vorlan
{
SharedBytes::SharedBytes (const CoreRef<CorePool>& pool, std::size_t size)
    : block (orOutOfMemory ([] { return CoreRef<CoreBuffer>::make(); }))
{
    block->allocateBytes (pool, std::int64_t (size));
    bytes = { block->as<char>().data(), size };
}

SharedBytes SharedBytes::copyOf (const CoreRef<CorePool>& pool, std::string_view bytes)
{
    SharedBytes copy (pool, bytes.size());
    bytes.copy (copy.block->as<char>().data(), bytes.size());
    return copy;
}

SharedBytes SharedBytes::borrow (std::string_view bytes)
{
    SharedBytes borrowed;
    borrowed.bytes = bytes;
    return borrowed;
}

SharedBytes SharedBytes::part (std::size_t start, std::size_t count) const
{
    auto narrowed = *this;
    narrowed.bytes = bytes.substr (start, count);
    return narrowed;
}
} // namespace vorlan
