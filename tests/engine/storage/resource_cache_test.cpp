// Sharing kernel pairs, and freeing each block exactly once.
#include "engine/storage/resource_cache.h"

#include <gtest/gtest.h>

#include <optional>

namespace vorlan
{
namespace
{
struct Kernels : testing::Test
{
    // Blocks go by their place in `blocks`.
    using Numbers = std::vector<std::ptrdiff_t>;

    struct Acquired
    {
        ResourceCache::ResourceId id;
        Numbers pair;
    };

    Acquired acquire (int leftBlock, int rightBlock, std::string_view name, std::int32_t rate = 48000)
    {
        const auto noteFreed = [] (void* context, CorePool&, double* block)
        {
            auto& self = *static_cast<Kernels*> (context);
            self.freed.push_back (block - self.blocks);
        };
        auto *left = blocks + leftBlock, *right = blocks + rightBlock;
        const auto id = cache->acquire (noteFreed, this, left, right, name, { 1, rate, 3, 4 });
        return { id, { left - blocks, right - blocks } };
    }

    double blocks[8] = {};
    Numbers freed;
    std::optional<ResourceCache> cache { CoreRef<CorePool>::make() };
};
} // namespace

TEST_F (Kernels, theSecondUserGetsTheFirstPairAndTheLastFreesIt)
{
    const auto first = acquire (0, 1, "k"), second = acquire (2, 3, "k"), third = acquire (0, 1, "k");
    EXPECT_EQ (second.pair, (Numbers { 0, 1 }));
    EXPECT_EQ (freed, (Numbers { 2, 3 }));

    cache->release (first.id);
    cache->release (second.id);
    EXPECT_EQ (freed.size(), 2u);
    cache->release (third.id);
    EXPECT_EQ (freed, (Numbers { 2, 3, 0, 1 }));
}

TEST_F (Kernels, anotherNameOrRateIsAnotherPairAndAllGoWithTheCache)
{
    acquire (0, 1, "k");
    EXPECT_EQ (acquire (2, 3, "k", 44100).pair, (Numbers { 2, 3 }));
    EXPECT_EQ (acquire (4, 4, "mono").pair, (Numbers { 4, 4 }));
    EXPECT_EQ (freed, Numbers());

    cache.reset();
    EXPECT_EQ (freed, (Numbers { 0, 1, 2, 3, 4 }));
}

TEST_F (Kernels, aForcedReleaseFreesAtOnceAndLaterOnesHarmNobody)
{
    const auto id = acquire (0, 1, "k").id;
    acquire (0, 1, "k");
    cache->release (id, true);
    EXPECT_EQ (freed, (Numbers { 0, 1 }));

    acquire (2, 3, "k");
    cache->release (id);
    EXPECT_EQ (freed, (Numbers { 0, 1 }));
}

TEST_F (Kernels, aPairCalledNullIsNeitherSharedNorFreed)
{
    const auto first = acquire (0, 0, "NULL");
    EXPECT_EQ (acquire (1, 1, "NULL").pair, (Numbers { 1, 1 }));
    cache->release (first.id, true);
    cache.reset();
    EXPECT_EQ (freed, Numbers());
}
} // namespace vorlan
