// Turns a fuzzer's text into settings, one word after the other.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/memory/memory_pool.h"
#include "engine/runtime/numbers/foreign_numbers.h"
#include "tests/support/mutation_fuzzer.h"

#include <sstream>

namespace test
{
class FuzzedSettings
{
public:
    explicit FuzzedSettings (const std::string& text) : words (text) {}

    static std::vector<std::string> tokens()
    {
        return { " 0 ",      " 1 ",    " -1 ",   " 7 ",    " 1e308 ",      " -1e308 ",
                 " 1e-320 ", " 1e30 ", " INFO ", " nan ",  " 2147483647 ", " -2147483648 ",
                 " OFF ",    " ON ",   " MIX1 ", " BUS1 ", " 65537 " };
    }

    static vorlan::CoreRef<vorlan::CorePool> limitedPool()
    {
        auto pool = vorlan::CoreRef<vorlan::CorePool>::make();
        pool->setLimit (1 << 20);
        return pool;
    }

    // "-" is the empty text.
    std::string text()
    {
        std::string word;
        words >> word;
        return word == "-" ? "" : word;
    }

    double number() { return std::strtod (text().c_str(), nullptr); }
    int integer() { return vorlan::saturatedInteger (number()); }
    bool flag() { return integer() != 0; }

    // Of something that is allocated. A pool's limit lets one last block through, however large; so sizes
    // are either moderate, or so large that it refuses them.
    int size()
    {
        const auto count = integer();
        return count > 1 << 29 ? count : std::min (count, 100'000);
    }

private:
    std::istringstream words;
};
} // namespace test
