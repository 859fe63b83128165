// One item of a file system: where it comes from, what it holds, and how far it has been read.
#pragma once

#include "engine/storage/container/stored_container.h"

namespace vorlan
{
// An item's entry in a container. Loose and new items have none.
struct ItemSource
{
    CoreRef<StoredContainer> container;
    RecordLayout layout;

    // An enciphered entry reads as missing.
    bool isReadable() const { return container.isSet() && ! layout.enciphered; }
};

// Its file system serialises access.
struct Item
{
    CoreString name; // as it was given
    ItemSource source = {};
    std::optional<SharedBytes> data = {};
    bool heldForStream = false; // then the data goes when the stream is closed
    OpenFile stream = {};       // of a loose file that isn't held
    std::int64_t position = 0;

    bool isReadable() const { return data || stream.isOpen(); }

    // Only a name, as a failed open or a closed loose file leaves it.
    bool isEmpty() const { return ! isReadable() && ! source.container.isSet(); }

    // Closes the stream, too.
    void replaceData (std::optional<SharedBytes> newData);
    void closeStream();

    bool seek (std::int64_t offset, int origin);
    std::int64_t read (void* destination, std::int64_t count);
};
} // namespace vorlan
