// The containers' checksum against its bit-by-bit definition.
#include "bench/support/goal.h"
#include "engine/runtime/numbers/checksums.h"
#include "tests/engine/runtime/numbers/bitwise_checksum.h"

#include <algorithm>
#include <random>

namespace
{
// Runs a checksum over the same mebibyte of pseudo-random bytes in each pass, and compares the
// library's incremental function with the one the tests define. The generator has its default
// seed, so both functions get identical input. DoNotOptimize keeps the unused results, and with
// them the work, from being removed.
template <typename Checksum>
void measure (benchmark::State& state, Checksum checksumOf)
{
    std::string noise (1 << 20, '\0');
    std::ranges::generate (noise, [random = std::mt19937()]() mutable { return char (random()); });

    for (auto _ : state)
        benchmark::DoNotOptimize (checksumOf (noise));
    state.SetBytesProcessed (state.iterations() * std::ssize (noise));
}

void checksumByTables (benchmark::State& state)
{
    measure (state,
             [] (std::string_view bytes)
             {
                 std::uint32_t checksum = 0;
                 vorlan::crc32Update (bytes.data(), std::ssize (bytes), checksum);
                 return checksum;
             });
}

void checksumBitByBit (benchmark::State& state)
{
    measure (state, [] (std::string_view bytes) { return test::bitwiseChecksum (bytes); });
}

BENCHMARK (checksumByTables);
BENCHMARK (checksumBitByBit);

// The slow time is on top, so a larger figure is better: 14 ms against 1 ms just meets the limit.
const bench::Goal goal ("crc32Update is faster than bit by bit", bench::Bound::atLeast, 14, "times",
                        [] (const auto& run)
                        { return run.seconds ("checksumBitByBit") / run.seconds ("checksumByTables"); });
} // namespace
