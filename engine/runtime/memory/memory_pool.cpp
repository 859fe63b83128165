// The pool's blocks, retries and counters.
#include "engine/runtime/memory/memory_pool.h"

#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/memory/engine_allocator.h"
#include "platform/clock.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <memory>
#include <string>

namespace vorlan
{
namespace
{
// Lies right before the data, so that a data pointer and its pool are all it takes to free a block.
struct alignas (16) BlockHead
{
    // The address as the source gave it. giveBack must get this one, not the data pointer.
    void* rawBlock;
    // Includes the overhead, so that free subtracts exactly what allocate added.
    std::int32_t bytes;
};
static_assert (sizeof (BlockHead) == 16);

// 16 for the head and at most 16 of slack in front of it.
constexpr std::int64_t kOverheadBytes = sizeof (BlockHead) + alignof (BlockHead);

// Counts come from files; this bound only keeps the product within 64 bits.
constexpr std::int64_t kAbsurdCount = INT64_MAX / 16;

void* writeHead (void* rawBlock, std::int32_t bytes)
{
    // From 1 to 16, never 0. A raw address 8 past a boundary gets 8, so its data starts at byte
    // 24; an aligned one gets 16 and starts at 32. Both stay within the overhead.
    const auto slack =
        alignof (BlockHead) - reinterpret_cast<std::uintptr_t> (rawBlock) % alignof (BlockHead);
    auto* head = reinterpret_cast<BlockHead*> (static_cast<std::byte*> (rawBlock) + slack);
    return std::construct_at (head, BlockHead { rawBlock, bytes }) + 1;
}
} // namespace

CorePool::~CorePool()
{
    engineLog ("CorePool main died", 0, 7);
}

void* CorePool::allocate (ElementType type, std::int64_t count)
{
    // 100 elements of float32 make 400 + 32 = 432 bytes.
    const auto bytes =
        std::clamp (count, -kAbsurdCount, kAbsurdCount) * bufferElementSize (type) + kOverheadBytes;
    // The limit is compared with what is already allocated, not with the sum, so one request may
    // cross it and the next one fails.
    if (count < 0 || bytes > INT32_MAX || isOverLimit())
        fail (bytes);

    auto* rawBlock = takeWithRetries (std::uint32_t (bytes));
    if (rawBlock == nullptr)
        fail (bytes);

    // Must come before writeHead, which would otherwise have its head wiped. It also runs outside
    // the lock, so clearing a large block holds up no other thread.
    std::memset (rawBlock, 0, std::size_t (bytes));

    const CoreLock::Hold hold (poolLock);
    allocatedBytes += bytes;
    peakAllocatedBytes = std::max (peakAllocatedBytes, allocatedBytes);
    peakRequestBytes = std::max (peakRequestBytes, bytes);
    return writeHead (rawBlock, std::int32_t (bytes));
}

void CorePool::free (void* data) noexcept
{
    if (data == nullptr)
        return;

    // A copy, because the head lies inside the block and its size is still needed after giveBack.
    const auto head = static_cast<const BlockHead*> (data)[-1];
    source.giveBack (head.rawBlock);

    const CoreLock::Hold hold (poolLock);
    allocatedBytes -= head.bytes;
}

void CorePool::setLimit (std::int32_t bytes) noexcept
{
    const CoreLock::Hold hold (poolLock);
    limit = bytes;
}

void CorePool::logStatistics() const
{
    constexpr int level = 2;
    if (! engineLogWants (level))
        return;

    engineLog ({ "max mem alloc: ", std::to_string (peakAllocated()) }, 0, level);
    engineLog ({ "max mem reqst: ", std::to_string (peakRequest()) }, 0, level);
    engineLog ({ "memory alloct: ", std::to_string (allocated()) }, 0, level);
}

// The counter comes by reference so that it is loaded under the lock, not by the caller before it.
std::int32_t CorePool::read (const std::int64_t& counter) const noexcept
{
    const CoreLock::Hold hold (poolLock);
    return std::int32_t (std::min<std::int64_t> (counter, INT32_MAX));
}

bool CorePool::isOverLimit() const noexcept
{
    const CoreLock::Hold hold (poolLock);
    return limit && allocatedBytes > *limit;
}

void* CorePool::takeWithRetries (std::uint32_t bytes) const
{
    // One first attempt and up to five more; when all fail, the pauses add up to half a second.
    constexpr int retries = 5, pauseMilliseconds = 100;

    auto* block = source.take (bytes);
    for (int retry = 0; block == nullptr && retry < retries; ++retry)
    {
        block = source.take (bytes);
        platform::sleepMilliseconds (pauseMilliseconds);
    }
    return block;
}

// Call it without holding poolLock, since logStatistics takes that lock for each counter.
void CorePool::fail (std::int64_t bytes) const
{
    // If there is no memory even for this text, the ready-made error leaves from here and nothing
    // is logged.
    const auto error =
        orOutOfMemory ([&] { return OutOfMemory ("Memory request failed " + std::to_string (bytes)); });
    engineLogError (error.message(), 1);
    logStatistics();
    throw error;
}
} // namespace vorlan
