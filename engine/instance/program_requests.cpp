// The queue of program requests.
#include "engine/instance/program_requests.h"

namespace vorlan
{
namespace
{
constexpr int kBitsPerRequest = 4;
constexpr std::int32_t kOldest = (1 << kBitsPerRequest) - 1;
constexpr std::int32_t kClosed = -1;

static_assert (kPreampProgramNames.size() * kBitsPerRequest < 32);

std::int32_t withLast (std::int32_t waiting, std::int32_t request)
{
    std::int32_t kept = 0;
    int shift = 0;
    for (; waiting != 0; waiting >>= kBitsPerRequest)
    {
        if ((waiting & kOldest) != request)
        {
            kept |= (waiting & kOldest) << shift;
            shift += kBitsPerRequest;
        }
    }
    return kept | request << shift;
}
} // namespace

void ProgramRequests::push (PreampProgram program)
{
    auto waiting = word.load();
    do
    {
        if (waiting == kClosed)
            return;
    } while (! word.compare_exchange_weak (waiting, withLast (waiting, int (program) + 1)));

    if (waiting == 0)
        platform::wakeAllOnWord (&word);
}

std::optional<PreampProgram> ProgramRequests::take()
{
    for (auto waiting = word.load(); waiting != kClosed; waiting = word.load())
    {
        if (waiting == 0)
            platform::waitOnWord (word, 0, platform::kWaitForever);
        else if (word.compare_exchange_weak (waiting, waiting >> kBitsPerRequest))
            return PreampProgram ((waiting & kOldest) - 1);
    }
    return std::nullopt;
}

void ProgramRequests::close()
{
    word = kClosed;
    platform::wakeAllOnWord (&word);
}
} // namespace vorlan
