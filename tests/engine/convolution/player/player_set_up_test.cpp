// Choosing a player's algorithm, and the life of its running state.
#include "tests/engine/convolution/unit_rig.h"

#include <gtest/gtest.h>

using namespace test;
using namespace vorlan;

namespace
{
constexpr UnitSizes kSizes { .dspBlockLength = 8192, .block = 128 };
const Stereo kOnes = both (Samples (4, 1.0)), kSilence = both (Samples (4));
} // namespace

TEST (PlayerSetUp, selectsTheLevelOrWhatStandsInForIt)
{
    struct Case
    {
        int level, defaultIndex, index;
        std::string_view name;
        bool secondLengthSet;
    };
    for (const auto& c : { Case { 1, 20, 1, "1 FPU 1Stereo", false },
                           { 6, 20, 6, "6 FFTW 2Mono", true },
                           { 17, 20, 17, "17RESE", false },
                           { 26, 20, 26, "26IPPS 7l 2Mono", true },
                           { 12, 20, 20, "20IPPS 7z 2Mono", true },
                           { 16, 5, 5, "5 SSE2f 2Mono", false },
                           { 16, 15, 3, "3 FPU 2Mono", false },
                           { 0, 20, 3, "3 FPU 2Mono", false },
                           { 27, 20, 3, "3 FPU 2Mono", false },
                           { -1, 20, 3, "3 FPU 2Mono", false } })
    {
        UnitRig rig ({});
        rig.player.defaultIndex = std::int16_t (c.defaultIndex);
        EXPECT_EQ (rig.player.selectAlgorithm (c.level, kSizes), 128) << c.level;
        EXPECT_EQ (rig.player.currentIndex(), c.index) << c.level;
        EXPECT_EQ (rig.player.algorithmName(), c.name) << c.level;
        EXPECT_EQ (rig.player.usesSecondLengthSet(), c.secondLengthSet) << c.level;
    }
}

TEST (PlayerSetUp, playsWithEveryAlgorithmThatIsAvailableButTheOneForUnloadedElements)
{
    for (int level = -1; level <= 27; ++level)
    {
        UnitRig rig (nodeWith (both ({ 1.0 })), { .level = level });
        const auto available = level >= 1 && level <= 26 && (level < 12 || level > 16);
        EXPECT_EQ (AlgorithmTable::isAvailable (level), available) << level;
        EXPECT_EQ (rig.play (kOnes, 4), level == 17 ? kSilence : kOnes) << level;
    }
}

TEST (PlayerSetUp, takesTheShortestOf128TheEngineBlockAndAPartitionedHostBlock)
{
    struct Case
    {
        int dspBlock, hostBlock;
        bool partitioned;
        int expected;
    };
    const auto kernel = noise (300, 1), input = noise (1024, 2);

    for (const auto& c : { Case { 8192, 32, false, 128 },
                           { 16, 8192, false, 16 },
                           { 8192, 32, true, 32 },
                           { 64, 256, true, 64 },
                           { 4, 4, true, 4 } })
    {
        UnitRig rig (nodeWith (both (kernel)));
        EXPECT_EQ (rig.player.selectAlgorithm (3, { .dspBlockLength = c.dspBlock, .block = 128 },
                                               { .hostBlock = c.hostBlock, .partitioned = c.partitioned }),
                   c.expected);
        ASSERT_TRUE (rig.player.prepare() && rig.player.reinitAlgorithm());

        const auto stereo = both (input);
        auto output = both (Samples (input.size()));
        for (int position = 0; position < std::ssize (input); position += c.expected)
            rig.player.processBlock (rig.call (stereo, output, position, -1));
        EXPECT_LT (largestDifference (output[1], convolved (input, kernel)), 1e-12) << c.expected;
    }
}

TEST (PlayerSetUp, onlyRecordsTheChoiceWithoutASizeHint)
{
    UnitRig rig (nodeWith (both ({ 1.0 })));
    rig.player.uninstall();

    EXPECT_EQ (rig.player.selectAlgorithm (7, {}), -1);
    EXPECT_EQ (rig.player.currentIndex(), 7);
    EXPECT_TRUE (rig.player.prepare() && rig.player.reinitAlgorithm());
    EXPECT_EQ (rig.play (kOnes, 4), kSilence);
}

TEST (PlayerSetUp, fiveUnitsOfWhichOnlyTheThirdIsLoadedAgreeOnABlockAndPlayItsCube)
{
    const auto input = both (Samples (128, 0.5));
    auto output = both (Samples (128, 99.0)), chain = output;

    // The fourth is one that was told to play, without having anything to play; the last slot has no
    // algorithm.
    for (int unit = 0; const auto level : { 17, 17, 3, 20, 17, -1 })
    {
        UnitRig rig (unit == 2 ? nodeWith (both ({ 2.0 })) : CoreRef<NodeDouble>(),
                     { .blockLength = 8192, .level = level });
        EXPECT_TRUE (rig.isSetUp);
        EXPECT_EQ (rig.blockLength, 128);

        if (level < 0)
            rig.player.uninstall();
        EXPECT_TRUE (rig.player.reinitAlgorithm());

        rig.player.processChainStep (unit++ == 0, rig.call (input, output, 0, -1), outputAt (chain));
    }
    EXPECT_EQ (output, both (Samples (128, 0.25)));
    EXPECT_EQ (chain, both (Samples (128, 1.0 / 32)));
}

TEST (PlayerSetUp, playsTheKernelPassedToAUnitWithoutNodeAnewWhenItsAddressOrTheSelectionChanges)
{
    UnitRig rig ({});
    rig.settings->setCrossfade (0, 2);
    const auto select = [&] (int level)
    {
        rig.player.selectAlgorithm (
            level, { .dspBlockLength = 128, .block = 128, .firstLength = 1, .secondLength = 2 });
        return rig.player.prepare();
    };
    auto first = both ({ 2, 10 }), second = both ({ 3, 10 });

    ASSERT_TRUE (select (3));
    EXPECT_EQ (rig.play (kOnes, 4), kSilence);
    rig.kernels = inputAt (first);
    EXPECT_EQ (rig.play (kOnes, 4), both ({ 2, 2, 2, 2 }));
    rig.kernels = inputAt (second);
    EXPECT_EQ (rig.play (kOnes, 4), both ({ 3, 3, 3, 3 }));
    ASSERT_TRUE (select (20));
    EXPECT_EQ (rig.play (kOnes, 4), both ({ 3, 13, 13, 13 }));
}

TEST (PlayerSetUp, clearingForgetsTheSignalAndKeepsTheKernel)
{
    UnitRig rig (nodeWith ({ noise (1000, 1), noise (1000, 2) }));
    const auto input = both (noise (1280, 3)), fresh = rig.play (input, 128);
    rig.player.clear();
    const auto again = rig.play (input, 128);
    for (const auto side : { 0, 1 })
        EXPECT_LT (largestDifference (again[side], fresh[side]), 1e-12);
}

TEST (PlayerSetUp, givesAllItsMemoryBackAndSurvivesALackOfIt)
{
    UnitRig rig (nodeWith (both (noise (44100, 1))));
    const auto withSpectra = rig.pool->allocated();
    rig.player.free();
    EXPECT_FALSE (rig.player.isInitialised());
    EXPECT_GT (withSpectra - rig.pool->allocated(), 4'000'000);

    const auto withoutSpectra = rig.pool->allocated();
    rig.pool->setLimit (1'000'000);
    EXPECT_FALSE (rig.player.reinitAlgorithm());
    EXPECT_EQ (rig.pool->allocated(), withoutSpectra);
    EXPECT_EQ (rig.play (kOnes, 4), kSilence);

    rig.pool->setLimit (1);
    EXPECT_FALSE (rig.player.prepare());
    rig.player.freeBuffers();
    rig.settings->setCrossfade (0, 0);
    EXPECT_EQ (rig.pool->allocated(), 0);
}
