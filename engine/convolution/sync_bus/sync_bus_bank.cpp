// The sync bus's entries.
#include "engine/convolution/sync_bus/sync_bus_bank.h"

#include <bit>
#include <functional>

namespace vorlan
{
namespace
{
// Compares the bits, so that a NaN which stays counts as no change.
bool replace (double& sample, double value)
{
    return std::bit_cast<std::uint64_t> (std::exchange (sample, value))
           != std::bit_cast<std::uint64_t> (value);
}

// True when a sample has changed.
bool copyScaledPadded (std::span<double> channel, const double* source, int count, double gain)
{
    bool changed = false;
    for (int i = 0; i < count; ++i)
        changed |= replace (channel[std::size_t (i)], source[i] * gain);
    for (auto& sample : channel.subspan (std::size_t (count)))
        changed |= replace (sample, 0.0);
    return changed;
}

double polarityOf (const SyncBlock& block, int length)
{
    const auto isNegative =
        block.position > 0 && block.position < length && block.kernels[0][block.position] < 0;
    return block.alignPolarity && isNegative ? -1 : 1;
}
} // namespace

void readBlock (std::span<const double> channel, std::int64_t shift, std::span<double> destination)
{
    if (shift >= std::ssize (destination) || shift <= -std::ssize (channel))
        return;

    if (shift >= 0)
        destination = destination.subspan (std::size_t (shift));
    else
        channel = channel.subspan (std::size_t (-shift));

    channel = channel.first (std::min (channel.size(), destination.size()));
    std::transform (channel.begin(), channel.end(), destination.begin(), destination.begin(), std::plus());
}

void SyncBusBank::Entry::clear()
{
    active = false;
    written = {};
    for (int channel = 0; channel < buffer.channelCount(); ++channel)
        std::ranges::fill (buffer.channel (channel), 0.0);
    ++changes;
}

void SyncBusBank::Entry::write (const SyncBlock& block)
{
    const auto count = std::min (block.length, buffer.frameCount());
    if (count <= 0)
        return;

    const auto polarity = polarityOf (block, count);
    const auto isSingle = block.channel == 0 || block.channel == 1;
    bool changed =
        copyScaledPadded (buffer.channel (isSingle ? block.channel : 0), block.kernels[0], count, polarity);
    if (isSingle)
        written[std::size_t (block.channel)] = true;
    else
        changed |= copyScaledPadded (buffer.channel (1), block.kernels[1], count, polarity);

    const auto isComplete = ! isSingle || (written[0] && written[1]);
    changed |= std::exchange (active, isComplete) != isComplete;
    changed |= std::exchange (position, block.position) != block.position;
    changed |= std::exchange (length, count) == 0;
    if (changed)
        ++changes;
}

SyncBusBank::Entry* SyncBusBank::find (int entry)
{
    return entry >= 0 && entry < kEntryCount ? &entries[std::size_t (entry)] : nullptr;
}

SyncRange SyncBusBank::withinBank (SyncRange range)
{
    return { std::max (range.first, 0), std::min (range.last, kEntryCount - 1) };
}

void SyncBusBank::reserve (int entry, int samples)
{
    auto* found = find (entry);
    if (found == nullptr)
        return;

    const CoreLock::Hold hold (found->lock);
    if (samples <= found->buffer.frameCount())
        return;

    found->buffer = MultiChannelBuffer (pool, samples, 2);
    found->clear();
}

void SyncBusBank::resetEntry (int entry)
{
    if (auto* found = find (entry))
    {
        const CoreLock::Hold hold (found->lock);
        found->clear();
    }
}

void SyncBusBank::resetEntries (SyncRange range)
{
    const auto [first, last] = withinBank (range);
    for (auto entry = first; entry <= last; ++entry)
        resetEntry (entry);
}

bool SyncBusBank::writeBlock (int entry, const SyncBlock& block, std::uint32_t* changeCountAfter)
{
    std::uint32_t count = 0;
    if (auto* found = find (entry))
    {
        if (! found->lock.tryAcquire())
            return false;

        found->write (block);
        count = found->changes;
        found->lock.release();
    }

    if (changeCountAfter != nullptr)
        *changeCountAfter = count;
    return true;
}

bool SyncBusBank::storeValue (int entry, double value)
{
    auto* found = find (entry);
    if (found == nullptr)
        return true;
    if (! found->lock.tryAcquire())
        return false;

    if (found->buffer.frameCount() > 0)
    {
        bool changed = replace (found->buffer.channel (0).front(), value);
        changed |= ! std::exchange (found->active, true);
        changed |= std::exchange (found->length, 0) != 0;
        if (changed)
            ++found->changes;
    }

    found->lock.release();
    return true;
}

std::optional<double> SyncBusBank::fetchValue (int entry)
{
    auto* found = find (entry);
    if (found == nullptr)
        return 0.0;
    if (! found->lock.tryAcquire())
        return std::nullopt;

    const auto value = found->active ? found->buffer.channel (0).front() : 0.0;
    found->lock.release();
    return value;
}

std::uint32_t SyncBusBank::changeCount (int entry) const
{
    return changeCount (SyncRange { entry, entry });
}

std::uint32_t SyncBusBank::changeCount (SyncRange range) const
{
    std::uint32_t sum = 0;
    const auto [first, last] = withinBank (range);
    for (auto entry = first; entry <= last; ++entry)
        sum += entries[std::size_t (entry)].changes;
    return sum;
}

bool SyncBusBank::sumKernels (SyncRange range, int position, OutputPair destination, int length,
                              WhenBusy whenBusy)
{
    for (auto* side : destination)
        std::fill_n (side, length, 0.0);

    const auto [first, last] = withinBank (range);
    for (auto index = first; index <= last; ++index)
    {
        auto& entry = entries[std::size_t (index)];
        if (whenBusy == WhenBusy::wait)
            entry.lock.acquire();
        else if (! entry.lock.tryAcquire())
            return false;

        if (entry.active && entry.length > 0)
            for (int side = 0; side < 2; ++side)
                readBlock (entry.buffer.channel (side), std::int64_t (position) - entry.position,
                           { destination[std::size_t (side)], std::size_t (length) });
        entry.lock.release();
    }
    return true;
}
} // namespace vorlan
