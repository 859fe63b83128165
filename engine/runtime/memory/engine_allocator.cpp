// Heap requests that end in a block or in a CoreAnsx.
#include "engine/runtime/memory/engine_allocator.h"

#include "engine/runtime/engine_error.h"

namespace vorlan
{
namespace
{
const OutOfMemory& outOfMemory()
{
    static const OutOfMemory error ("Memory request failed");
    return error;
}

[[maybe_unused]] const auto& madeAtLoad = outOfMemory();
} // namespace

void throwOutOfMemory()
{
    throw outOfMemory();
}

void* allocateOrThrow (std::size_t bytes)
{
    constexpr int attempts = 10;
    for (int attempt = 0; attempt < attempts; ++attempt)
        if (auto* block = operator new (bytes, std::nothrow))
            return block;
    throwOutOfMemory();
}
} // namespace vorlan
