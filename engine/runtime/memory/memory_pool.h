// The accounting pool that sample memory and large data blocks come from. The log tells what it has given.
#pragma once

#include "bridges/aligned_memory.h"
#include "engine/runtime/engine_error.h"
#include "engine/runtime/threads/locks.h"

#include <cstdint>
#include <optional>

namespace vorlan
{
// The type codes of a block's elements. Codes without a name here are valid too.
enum class ElementType : std::int16_t
{
    float64 = 0,
    float32 = 1,
    byte = 5
};

// In bytes; 0 for an unknown code.
constexpr int bufferElementSize (ElementType type) noexcept
{
    constexpr int sizes[] = { 8, 4, 4, 4, 1, 1, 2, 0, 8 };
    const int code = int (type);
    return code >= 0 && code <= 8 ? sizes[code] : 0;
}

// Shared through CoreRef. Any thread but the audio thread may call it: it clears memory and may sleep.
class CorePool
{
public:
    struct BlockSource
    {
        void* (*take) (std::uint32_t bytes);
        void (*giveBack) (void* block);
    };

    explicit CorePool (BlockSource blockSource = { bridges::allocateAligned, bridges::freeAligned })
        : source (blockSource)
    {
    }
    ~CorePool();

    // Cleared and 16-byte aligned. Logs and throws CoreAnsx when memory stays short for half a second, and at
    // once when the count is negative or the block would exceed 2^31 - 1 bytes.
    [[nodiscard]] void* allocate (ElementType type, std::int64_t count);

    // Takes back what `allocate` of this pool returned; null is fine.
    void free (void* data) noexcept;

    // From now on a request fails at once while more than this is allocated.
    void setLimit (std::int32_t bytes) noexcept;

    // In bytes, each block's 32 of overhead included; clamped to 32 bits.
    std::int32_t allocated() const noexcept { return read (allocatedBytes); }
    std::int32_t peakAllocated() const noexcept { return read (peakAllocatedBytes); }
    std::int32_t peakRequest() const noexcept { return read (peakRequestBytes); }

    void logStatistics() const;

private:
    std::int32_t read (const std::int64_t& counter) const noexcept;
    bool isOverLimit() const noexcept;
    void* takeWithRetries (std::uint32_t bytes) const;
    [[noreturn]] void fail (std::int64_t bytes) const;

    const BlockSource source;
    mutable CoreLock poolLock;
    std::optional<std::int32_t> limit;
    std::int64_t allocatedBytes = 0, peakAllocatedBytes = 0, peakRequestBytes = 0;
};
} // namespace vorlan
