// A value that threads hand to each other whole.
#pragma once

#include "engine/runtime/threads/locks.h"

#include <utility>

namespace vorlan
{
// Its lock is held for a copy only, so it stays readable during a load. Not for the audio thread.
template <typename Value>
class Guarded
{
public:
    Value get() const
    {
        const CoreLock::Hold hold (lock);
        return value;
    }

    void set (Value newValue) { exchange (std::move (newValue)); }
    Value take() { return exchange ({}); }

private:
    Value exchange (Value newValue)
    {
        const CoreLock::Hold hold (lock);
        return std::exchange (value, std::move (newValue));
    }

    Value value {};
    mutable CoreLock lock;
};
} // namespace vorlan
