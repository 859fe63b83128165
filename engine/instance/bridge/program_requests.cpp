// The queue of program requests.
#include "engine/instance/bridge/program_requests.h"

namespace vorlan
{
namespace
{
// The word, from its lowest bit: the waiting requests, oldest first; the request last made; two flags.
// A request is its program's number plus one.
constexpr int kBitsPerRequest = 4;
constexpr int kLastShift = kPreampProgramNames.size() * kBitsPerRequest;

constexpr std::int32_t kOldest = (1 << kBitsPerRequest) - 1;
constexpr std::int32_t kWaiting = (1 << kLastShift) - 1;
constexpr std::int32_t kLast = kOldest << kLastShift;
constexpr std::int32_t kRunning = 1 << (kLastShift + kBitsPerRequest);
constexpr std::int32_t kClosed = kRunning << 1;

static_assert (kClosed > 0);

std::int32_t withLast (std::int32_t state, std::int32_t request)
{
    std::int32_t kept = 0;
    int shift = 0;
    for (auto waiting = state & kWaiting; waiting != 0; waiting >>= kBitsPerRequest)
    {
        if ((waiting & kOldest) != request)
        {
            kept |= (waiting & kOldest) << shift;
            shift += kBitsPerRequest;
        }
    }
    return (state & kRunning) | request << kLastShift | request << shift | kept;
}

std::int32_t withOldestRunning (std::int32_t state)
{
    return (state & kLast) | kRunning | (state & kWaiting) >> kBitsPerRequest;
}

bool isServed (std::int32_t state)
{
    return (state & (kWaiting | kRunning)) == 0;
}
} // namespace

bool ProgramRequests::push (PreampProgram program)
{
    const int request = int (program) + 1;
    auto state = word.load();
    do
    {
        if (state == kClosed || (state & kLast) == request << kLastShift)
            return false;
    } while (! word.compare_exchange_weak (state, withLast (state, request)));

    if (isServed (state))
        platform::wakeAllOnWord (&word);
    return true;
}

std::optional<PreampProgram> ProgramRequests::take()
{
    for (auto state = word.load(); state != kClosed; state = word.load())
    {
        if (isServed (state))
            platform::waitOnWord (word, state, platform::kWaitForever);
        else if ((state & kWaiting) == 0)
        {
            if (word.compare_exchange_weak (state, state & ~kRunning))
                platform::wakeAllOnWord (&word);
        }
        else if (word.compare_exchange_weak (state, withOldestRunning (state)))
            return PreampProgram ((state & kOldest) - 1);
    }
    return std::nullopt;
}

bool ProgramRequests::waitUntilServed (platform::Deadline deadline) const
{
    for (auto state = word.load(); ! isServed (state); state = word.load())
    {
        const int milliseconds = deadline.millisecondsLeft();
        if (milliseconds == 0)
            return false;
        platform::waitOnWord (word, state, milliseconds);
    }
    return true;
}

void ProgramRequests::close()
{
    word = kClosed;
    platform::wakeAllOnWord (&word);
}
} // namespace vorlan
