// A signal's newest samples behind some of its past, all in one piece.
#pragma once

#include <algorithm>
#include <cstddef>
#include <span>

namespace bridges
{
// When the memory is full, the past moves to its front. The longer the memory, the more seldom that is.
template <typename Sample>
class SlidingBuffer
{
public:
    SlidingBuffer() = default;

    // The memory belongs to the caller, and starts as zeros.
    SlidingBuffer (std::span<Sample> memoryToUse, std::size_t past)
        : memory (memoryToUse), pastLength (past), end (past)
    {
    }

    // Where the next samples are written. With the past they must fit into the memory.
    Sample* makeRoom (std::size_t count)
    {
        if (end + count > memory.size())
        {
            std::copy_n (memory.begin() + (end - pastLength), pastLength, memory.begin());
            end = pastLength;
        }
        return memory.data() + end;
    }

    void advance (std::size_t count) { end += count; }

    // Its oldest sample. The newest samples follow it.
    Sample* past() const { return memory.data() + (end - pastLength); }

private:
    std::span<Sample> memory;
    std::size_t pastLength = 0, end = 0;
};
} // namespace bridges
