// The channel functions through which the rack feeds a processor, and the routing document that picks them.
//
//   ROUTING { ROW0 { COL0 { SETUP, INPUT, OUTPUT, CHANFUN1 { FUN, A, B, C, D, CONFIGB2, ... }, ... } } }
#pragma once

#include "engine/documents/keyword_tree.h"

#include <array>
#include <atomic>
#include <map>

namespace vorlan
{
struct ChannelFunction
{
    bool isUsed() const { return fun != texts::nullKeyword; }

    CoreString fun = texts::nullKeyword;
    CoreString a = texts::nullKeyword, b = texts::nullKeyword, c = texts::nullKeyword, d = texts::nullKeyword;
    std::map<std::string, CoreString, std::less<>> keys; // all of its section, among them the variants
};

// These only describe the routing for the rack: the processor's own audio doesn't pass through them.
// programLock guards the records.
class ChannelFunctions
{
public:
    static constexpr int kCount = 24;
    static constexpr std::int16_t kNoCell = -1, kNoDocument = -2;

    struct Cell
    {
        std::int16_t number = kNoCell; // among those present, row by row
        std::int16_t row = -1, column = -1;
    };

    // INPUT, OUTPUT and the CHANFUNs of a section. What it lacks stays as it is.
    void readChannelFunctions (const CoreNode& section);

    // Reads the cell of that setup. A routing without one leaves no function; other documents change nothing.
    Cell applyRouting (const CoreNode& root, std::int32_t setupNumber);

    // Gives B and C their variants for a configuration; a negative one has none.
    void selectVariants (std::int16_t configuration);

    std::array<ChannelFunction, kCount> records;
    std::atomic<std::int16_t> input { 0 }, output { 0 };
    std::atomic<bool> variantsChanged { false }; // the last selection differed from the one before

private:
    void resetChannelFunctions();

    std::int16_t chanfunConfig = -1;
};
} // namespace vorlan
