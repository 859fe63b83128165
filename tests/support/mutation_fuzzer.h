// Feeds a reader damaged copies of good inputs.
#pragma once

#include <functional>
#include <string>
#include <vector>

namespace test
{
struct FuzzPlan
{
    std::vector<std::string> seeds;       // good inputs
    std::vector<std::string> tokens = {}; // pieces of the format that are worth inserting
    int rounds = 5000;
};

// The same inputs on every run. With FUZZ_SECONDS in the environment it runs for that long instead,
// starting from FUZZ_SEED when that is set. It stops at the first failed expectation and shows the input.
void fuzz (const FuzzPlan& plan, const std::function<void (const std::string&)>& read);
} // namespace test
