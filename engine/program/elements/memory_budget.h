// How much memory a program may still take for its kernels and values.
#pragma once

#include "engine/runtime/engine_error.h"

#include <cstdint>

namespace vorlan
{
// A few lines of a document can name one file a million times, or ask for hours of kernel. So the load asks
// before it allocates. Both calls throw OutOfMemory.
class MemoryBudget
{
public:
    void checkRoomFor (std::int64_t length, std::int64_t channels) const
    {
        if (channels > 0 && length > samplesLeft / channels)
            throw OutOfMemory ("its kernels and values would take more than 2 GiB");
    }

    void take (std::int64_t length, std::int64_t channels)
    {
        checkRoomFor (length, channels);
        samplesLeft -= length * channels;
    }

private:
    std::int64_t samplesLeft = (std::int64_t (1) << 31) / std::int64_t (sizeof (double));
};
} // namespace vorlan
