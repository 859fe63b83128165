// A seeded mutation loop: flips, cuts, repeats and splices bytes.
#include "tests/support/mutation_fuzzer.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <random>

namespace test
{
namespace
{
class Mutator
{
public:
    Mutator (const FuzzPlan& planToUse, unsigned seed) : plan (planToUse), random (seed) {}

    std::string next()
    {
        auto input = oneOf (plan.seeds);
        for (auto changes = 1 + below (1 + below (8)); changes > 0; --changes)
            mutate (input);
        return input;
    }

private:
    std::size_t below (std::size_t limit) { return random() % limit; }
    const std::string& oneOf (const std::vector<std::string>& texts) { return texts[below (texts.size())]; }

    // Four little-endian bytes that a length field is likely to trip over.
    std::string extremeCount()
    {
        constexpr std::uint32_t counts[] = { 0, 1, 0x7fff, 0xffff, 0x7fffffff, 0x80000000, 0xffffffff };
        const auto count = counts[below (std::size (counts))];
        return { char (count), char (count >> 8), char (count >> 16), char (count >> 24) };
    }

    void mutate (std::string& input)
    {
        const auto at = below (input.size() + 1);
        const auto length = 1 + below (16);

        switch (below (8))
        {
            case 0:
                if (at < input.size())
                    input[at] ^= char (1 << below (8));
                break;
            case 1:
                input.replace (at, 1, 1, char (random()));
                break;
            case 2:
                input.erase (at, length);
                break;
            case 3:
                input.resize (at);
                break;
            case 4:
                input.replace (at, 4, extremeCount());
                break;
            case 5:
                repeat (input, at, length);
                break;
            case 6:
                splice (input, at, oneOf (plan.seeds));
                break;
            default:
                if (! plan.tokens.empty())
                    input.insert (at, oneOf (plan.tokens));
        }
    }

    // Inserts a piece a few times, and now and then so often that opening tags exceed any limit on nesting.
    void repeat (std::string& input, std::size_t at, std::size_t length)
    {
        const auto piece = input.substr (at, length);
        for (auto times = 1 + below (below (32) == 0 ? 2000 : 4); times > 0; --times)
            input.insert (at, piece);
    }

    void splice (std::string& input, std::size_t at, const std::string& other)
    {
        input.replace (at, std::string::npos, other, below (other.size() + 1));
    }

    const FuzzPlan& plan;
    std::mt19937 random;
};

int fromEnvironment (const char* name)
{
    const auto* text = std::getenv (name);
    return text != nullptr ? std::atoi (text) : 0;
}
} // namespace

void fuzz (const FuzzPlan& plan, const std::function<void (const std::string&)>& read)
{
    using Clock = std::chrono::steady_clock;
    const auto seconds = fromEnvironment ("FUZZ_SECONDS");
    const auto end = Clock::now() + std::chrono::seconds (seconds);
    Mutator mutator (plan, unsigned (fromEnvironment ("FUZZ_SEED")));

    for (long round = 0; seconds > 0 ? Clock::now() < end : round < plan.rounds; ++round)
    {
        const auto input = mutator.next();
        read (input);
        ASSERT_FALSE (testing::Test::HasFailure())
            << "round " << round << ", input " << testing::PrintToString (input);
    }
}
} // namespace test
