// The pool's blocks, counters and failures, and the buffers that hold its blocks.
#include "engine/runtime/memory/memory_pool.h"

#include "engine/runtime/containers/plain_array.h"
#include "engine/runtime/memory/pool_buffer.h"
#include "platform/clock.h"
#include "tests/engine/runtime/log/captured_log.h"
#include "tests/engine/runtime/threads/on_threads.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

namespace vorlan
{
namespace
{
// Hands out dirty blocks at a chosen misalignment, after refusing a number of times.
struct Source
{
    static void* take (std::uint32_t bytes)
    {
        // Refused requests are noted too, so the list's size is the number of attempts.
        requests.push_back (bytes);
        // The count runs on below zero, which still means that nothing is refused.
        if (refusals-- > 0)
            return nullptr;
        // The 0xAB filling shows whether the pool clears the data itself. The block starts offset
        // bytes into the real one, and giveBack takes the same number off again.
        return std::memset (static_cast<char*> (bridges::allocateAligned (bytes + offset)) + offset, 0xAB,
                            bytes);
    }

    static void giveBack (void* block) { bridges::freeAligned (static_cast<char*> (block) - offset); }

    // Resets what the tests share. Blocks of an earlier pool must be back by then, as giveBack
    // would use the new offset on them.
    static CoreRef<CorePool> makePool (int refuseFirst = 0, unsigned misalignment = 0)
    {
        requests.clear();
        refusals = refuseFirst;
        offset = misalignment;
        return CoreRef<CorePool>::make (CorePool::BlockSource { take, giveBack });
    }

    // Static because take and giveBack have no object to keep their state in.
    static inline std::vector<std::uint32_t> requests;
    static inline int refusals = 0;
    static inline unsigned offset = 0;
};

// The order is current bytes, their peak, and the largest single request, with the 32 extra bytes
// of each block included.
std::vector<int> countersOf (const CorePool& pool)
{
    return { pool.allocated(), pool.peakAllocated(), pool.peakRequest() };
}
} // namespace

TEST (CorePool, aRequestTakesItsElementsPlus32Bytes)
{
    // Code and element size. Ten elements of code 0 make 10 * 8 + 32 = 112 bytes, while 7, 9 and
    // the unknown -1 have size 0 and ask for the bare 32.
    for (auto [code, size] : { std::pair { 0, 8u },
                               { 1, 4 },
                               { 2, 4 },
                               { 3, 4 },
                               { 4, 1 },
                               { 5, 1 },
                               { 6, 2 },
                               { 7, 0 },
                               { 8, 8 },
                               { 9, 0 },
                               { -1, 0 } })
    {
        const auto pool = Source::makePool();
        pool->free (pool->allocate (ElementType (code), 10));
        EXPECT_EQ (Source::requests, std::vector { 10 * size + 32 }) << code;
    }
}

TEST (CorePool, dataIsClearedAndAlignedWhereverTheRawBlockLies)
{
    // Up to 15 bytes may be lost in moving the data to a multiple of 16, and the extra 32 bytes
    // have to cover that.
    for (const unsigned misalignment : { 0u, 1u, 8u, 15u })
    {
        const auto pool = Source::makePool (0, misalignment);
        auto* data = static_cast<char*> (pool->allocate (ElementType::float64, 10));
        EXPECT_EQ (reinterpret_cast<std::uintptr_t> (data) % 16, 0u);
        EXPECT_EQ (std::count (data, data + 80, 0), 80);

        // Overwrites the whole data area before the free, which must still find the raw block and
        // its size.
        std::memset (data, 0xFF, 80);
        pool->free (data);
        EXPECT_EQ (pool->allocated(), 0);
    }
}

TEST (CorePool, keepsItsPeaksAndLogsItsDeath)
{
    const test::CapturedLog log (7);
    auto pool = CoreRef<CorePool>::make();
    // This takes 112 bytes and the buffer 16 + 32 = 48, so the peak is 160 and 48 remain after the
    // free.
    auto* first = pool->allocate (ElementType::float64, 10);
    CoreBuffer second;
    second.allocateBytes (pool, 16);
    pool->free (first);
    pool->logStatistics();

    // The buffer holds a reference of its own, so the pool outlives this one and its death is
    // logged at the release below.
    pool.reset();
    test::Lines expected { ">max mem alloc: 160<", ">max mem reqst: 112<", ">memory alloct: 48<" };
    EXPECT_EQ (log.lines(), expected);

    second.release();
    expected.push_back (">CorePool main died<");
    EXPECT_EQ (log.lines(), expected);
}

TEST (CorePool, givesUpAfterSixAttemptsAndLeavesTheBufferEmpty)
{
    const test::CapturedLog log (2);
    // Exactly as many refusals as there are attempts, so the source is willing again afterwards.
    const auto pool = Source::makePool (6);
    CoreBuffer buffer;
    const auto before = platform::millisecondClock();
    try
    {
        buffer.allocate (pool, ElementType::float64, 10);
        ADD_FAILURE();
    }
    catch (const CoreAnsx& error)
    {
        EXPECT_EQ (error.message(), "Memory request failed 112");
    }

    // Five retries at about 100 milliseconds apiece, with a little slack for the clock.
    EXPECT_GE (platform::millisecondClock() - before, 490);
    EXPECT_EQ (Source::requests.size(), 6u);
    // A failed request leaves no trace in the counters, not even in the peak request.
    EXPECT_EQ (countersOf (*pool), (std::vector { 0, 0, 0 }));
    EXPECT_EQ (buffer.count(), 0);
    EXPECT_EQ (log.lines(), (test::Lines { "***ERROR***> Memory request failed 112", ">max mem alloc: 0<",
                                           ">max mem reqst: 0<", ">memory alloct: 0<" }));

    // Had the buffer kept a count of 10 from the failed call, it would take this as already
    // satisfied and stay without a block.
    buffer.ensureCapacity (pool, 10);
    EXPECT_NE (buffer.data(), nullptr);
}

// One refusal and one success cost a full pause. The bound of 95 milliseconds leaves room for the
// clock's steps.
TEST (CorePool, pausesAfterASuccessfulRetryToo)
{
    const auto pool = Source::makePool (1);
    const auto before = platform::millisecondClock();
    pool->free (pool->allocate (ElementType::byte, 1));
    EXPECT_GE (platform::millisecondClock() - before, 95);
    EXPECT_EQ (Source::requests.size(), 2u);
}

TEST (CorePool, countsThatWouldOverflowFailAsAShortage)
{
    const test::CapturedLog log (1);
    // With 8 bytes an element, 2^29 gives 2^32 + 32, which would wrap to 32 in 32 bits. 2^28 - 4
    // gives 2^31, one more than an int holds, and 2^61 + 1 would wrap to 8 even in 64 bits. The
    // free is reached just when nothing is thrown.
    const auto pool = Source::makePool();
    for (const std::int64_t count : { 1LL << 29, (1LL << 28) - 4, (1LL << 61) + 1, -1LL })
        EXPECT_THROW (pool->free (pool->allocate (ElementType::float64, count)), CoreAnsx) << count;

    // The source is not asked at all, and the message below shows the first size unwrapped.
    EXPECT_TRUE (Source::requests.empty());
    EXPECT_EQ (log.lines().at (0), "***ERROR***> Memory request failed 4294967328");
}

#ifndef __SANITIZE_THREAD__ // its shadow would take many times the block
TEST (CorePool, reportedCountersStopAtTheLargestInt)
{
    // One block lent over and over adds up to 2 GiB.
    static std::vector<char> lent;
    lent.resize (1 << 22);
    CorePool pool ({ [] (std::uint32_t) -> void* { return lent.data(); }, [] (void*) {} });

    void* data = nullptr;
    // Each request is 4 MiB with its 32 extra bytes, so 513 of them come to 2 GiB and 4 MiB.
    for (int i = 0; i < 513; ++i)
        data = pool.allocate (ElementType::byte, (1 << 22) - 32);
    EXPECT_EQ (countersOf (pool), (std::vector { INT32_MAX, INT32_MAX, 1 << 22 }));

    // Repeated frees of one address work because the loans are alike. What is left is one loan, so
    // the true sum went on behind the capped figure.
    for (int i = 0; i < 512; ++i)
        pool.free (data);
    EXPECT_EQ (pool.allocated(), 1 << 22);
}
#endif

TEST (CorePool, refusesOnceItIsAboveItsLimit)
{
    const auto pool = Source::makePool();
    // The limit is compared with what is already taken: the first request passes from 0 though it
    // needs 232 bytes, and the second fails at 232 without reaching the source.
    pool->setLimit (100);
    CoreBuffer first, second;
    first.allocateBytes (pool, 200);
    EXPECT_THROW (second.allocateBytes (pool, 1), CoreAnsx);
    EXPECT_EQ (Source::requests.size(), 1u);
}

TEST (CorePool, countsRightOnManyThreads)
{
    CorePool pool;
    test::onThreads (4,
                     [&] (int)
                     {
                         // Sizes run from 0 to 68, so the largest request is 68 + 32 = 100.
                         for (int i = 0; i < 3000; ++i)
                             pool.free (pool.allocate (ElementType::byte, i % 69));
                     });
    EXPECT_EQ (pool.allocated(), 0);
    EXPECT_EQ (pool.peakRequest(), 100);
}

TEST (CoreBuffer, countsElementsAndHoldsOneBlockAtATime)
{
    const auto pool = Source::makePool();
    CoreBuffer buffer;
    buffer.allocate (pool, ElementType::float64, 10);
    EXPECT_EQ (buffer.count(), 10);
    EXPECT_EQ (buffer.as<double>().size(), 10u);

    buffer.as<double>()[9] = 0.5;
    // Ten is enough, so the block and its contents stay.
    buffer.ensureCapacity (pool, 10);
    EXPECT_EQ (buffer.as<double>()[9], 0.5);

    // Eleven exceeds the count of 10, and the new block is measured in bytes: 11 + 32 = 43. The
    // peak stays at 112 because the old block goes back before the new one is taken; both together
    // would make 155.
    buffer.ensureCapacity (pool, 11);
    EXPECT_EQ (countersOf (*pool), (std::vector { 43, 112, 112 }));

    // A negative size gives up the block and takes no other.
    buffer.allocateBytes (pool, -1);
    EXPECT_EQ (buffer.data(), nullptr);
    EXPECT_EQ (pool->allocated(), 0);
}

TEST (CoreBuffer, takesItsBlockAlongWhenItMoves)
{
    const auto pool = Source::makePool();
    CoreArray<CoreBuffer> buffers (2);
    buffers[0].allocateBytes (pool, 8);
    buffers[1].allocateBytes (pool, 16);
    // Growing moves the buffers to new storage, and their blocks must neither be lost nor given
    // back twice.
    buffers.grow (50);

    buffers[0] = std::move (buffers[1]);
    EXPECT_EQ (buffers[0].count(), 16);
    EXPECT_TRUE (buffers[1].isEmpty());
    // The assignment gave back the 8 byte block, which leaves 16 + 32.
    EXPECT_EQ (pool->allocated(), 48);

    buffers.free();
    EXPECT_EQ (pool->allocated(), 0);
}
} // namespace vorlan
