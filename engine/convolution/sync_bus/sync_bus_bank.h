// The sync bus: numbered entries through which the programs of an engine hand each other kernels and values.
// vector_node.cpp writes the kernels and bus_kernels.cpp reads them; con_modulator.cpp does both for the
// values.
#pragma once

#include "engine/convolution/audio_files/multi_channel_buffer.h"
#include "engine/convolution/player/channel_pair.h"

#include <optional>

namespace vorlan
{
// What a vector node publishes.
struct SyncBlock
{
    int channel = -1; // 0 or 1: the left kernel goes to that channel alone; any other: both kernels
    InputPair kernels {};
    int length = 0;
    int position = 0;           // of the attack: the writer's pre-delay
    bool alignPolarity = false; // invert a block whose left kernel is negative at a positive position
};

// Entries from first to last; what lies outside the bank is cut off.
struct SyncRange
{
    int first = 0, last = -1;
};

// Shared through CoreRef, by any threads. Each entry has a lock. `reserve`, the resets and, if told to,
// `sumKernels` wait for it; all else is for the audio thread and only tries it. An entry outside the bank
// takes nothing and holds nothing.
class SyncBusBank
{
public:
    static constexpr int kEntryCount = 32;

    explicit SyncBusBank (CoreRef<CorePool> poolToUse) : pool (std::move (poolToUse)) {}

    // Only ever grows the entry, which is then empty and inactive. Throws CoreAnsx when memory is short.
    void reserve (int entry, int samples);

    void resetEntry (int entry);
    void resetEntries (SyncRange);

    // Cut to what is reserved. False when the entry was busy: come back at the next tick. Else the writer
    // gets the entry's changeCount as this write left it; it has to write again once that has moved.
    bool writeBlock (int entry, const SyncBlock&, std::uint32_t* changeCountAfter = nullptr);

    // A CON's single value. Storing is false, and fetching gives nothing, when the entry was busy.
    // An inactive entry gives 0.
    bool storeValue (int entry, double value);
    std::optional<double> fetchValue (int entry);

    // Raised by a reset, by growing, and by a write that changes what a reader would get. Takes no lock.
    std::uint32_t changeCount (int entry) const;

    // The counts of a range, added up.
    std::uint32_t changeCount (SyncRange) const;

    enum class WhenBusy
    {
        giveUp,
        wait // not for the audio thread
    };

    // The sum of the active entries, each shifted so that its attack falls on the given position. False, with
    // nothing of use in the destination, when it gave up.
    bool sumKernels (SyncRange, int position, OutputPair destination, int length, WhenBusy);

private:
    struct Entry
    {
        void clear();
        void write (const SyncBlock&);

        CoreLock lock;
        MultiChannelBuffer buffer;
        bool active = false;
        std::array<bool, 2> written {}; // single channels: the entry is active once it has both
        int length = 0;                 // 0 for a CON's value
        int position = 0;
        std::atomic<std::uint32_t> changes { 0 };
    };

    Entry* find (int entry);
    static SyncRange withinBank (SyncRange);

    CoreRef<CorePool> pool;
    std::array<Entry, kEntryCount> entries;
};

// Adds a channel to the destination: later by a positive shift, without its first samples by a negative one.
// It stays within both, whatever the shift.
void readBlock (std::span<const double> channel, std::int64_t shift, std::span<double> destination);
} // namespace vorlan
