// What the meter-like types of an envelope follower have in common: blocks of floats in, one reading out.
#pragma once

#include <span>

namespace vorlan
{
// Only construction and destruction touch the heap.
class CoreEvfb
{
public:
    struct Block
    {
        std::span<const float> samples;
        std::span<const float> second; // only for a detector of two channels
    };

    struct BlockSpec
    {
        int length = 16;     // the most that a block holds
        int granularity = 4; // every block is a multiple of it
        bool twoChannels = false;
    };

    virtual ~CoreEvfb() = default;

    virtual BlockSpec blockSpec() const { return {}; }
    virtual void process (Block) = 0;

    // As a gain. Most detectors of peaks give the highest since their last reading.
    virtual double level() = 0;
};
} // namespace vorlan
