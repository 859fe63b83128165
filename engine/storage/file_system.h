// The engine's file system: named items from loose files, from library containers and from memory alike.
#pragma once

#include "engine/documents/keyword_document.h"
#include "engine/runtime/containers/named_list.h"
#include "engine/runtime/files/byte_writer.h"
#include "engine/storage/item_table.h"

#include <mutex>

namespace vorlan
{
// An item is an entry of a loaded container, a block that was set, or else the loose file base folder + name.
// "0" as a path or name is none. Entries are read when they are asked for, and no container file stays open.
// An unknown id fails like an unreadable item; lack of memory throws CoreAnsx.
//
// Any thread but the audio thread may call it, with or without `lock`. An item has one read position.
class CoreFsys
{
public:
    explicit CoreFsys (CoreRef<CorePool> pool, std::string_view baseFolder = {});
    virtual ~CoreFsys() = default;

    static CoreRef<CoreFsys> constructBare (CoreRef<CorePool> pool);

    // Adds the entries of a container, which is the parent's item of that path or else the file. They replace
    // items of their names, except, with keepLoaded, those that hold data. False, and nothing changes, when
    // there is no sound container, or when it lacks the item that is named.
    virtual bool load (std::string_view path, std::string_view itemName = texts::none,
                       bool keepLoaded = false, const CoreRef<CoreFsys>& parent = {});
    bool loadFile (std::string_view path) { return load (path); }

    // Makes the first item of a container in memory an item that holds its data, gives that as itemBytes
    // does, and returns its size: -1 when it cannot be read. The image is not needed afterwards.
    std::int32_t unpackContainerImage (std::string_view image, std::string_view& data, CoreString& name);

    // Every item that holds data or is an entry, compressed where that makes it smaller. False, and nothing
    // is written, when a name holds "<" or ">", or when an entry is enciphered or gone and would be lost.
    virtual bool save (std::string_view path, ContainerType type = ContainerType::type1) const;
    bool save (ByteWriter& writer, ContainerType type = ContainerType::type1) const;

    // Writes the items that hold data as loose files, ".XML" items as formatted documents. False when one was
    // left out: it could not be written, its name leads out of the base folder, or there is no base folder.
    bool extractAll (bool asJson) const;

    // Finds the item or makes an empty one, without reading anything. The id holds until clear().
    ItemId openItem (std::string_view name);

    // These three keep nothing: a loose file that no item holds is seen as it is now.
    bool hasItem (std::string_view name) const;
    std::optional<CoreString> readItemText (std::string_view name) const;
    CoreNode* loadItemDocument (CoreXmlb& document, std::string_view name) const;

    // Makes the item hold its data, also beyond the life of a stream that is open on it.
    bool loadItemFile (ItemId id);

    // The data held, for which an entry is loaded but not a loose file. The text ends at a zero byte. The
    // view has no alignment, and is valid until the item is replaced, unloaded or cleared, or the stream that
    // loaded it is closed.
    std::string_view itemBytes (ItemId id);
    CoreString itemText (ItemId id);

    // These copy, into the item of just that name: "k1.wav" is not "Lead/k1.wav" here, as it is for a read.
    // With keepLoaded an item that holds data stays; kNoItem when the file cannot be read.
    bool setItemData (std::string_view name, std::string_view bytes);
    bool setItemBytes (std::string_view name, const void* bytes, std::size_t length);
    ItemId addItemFile (std::string_view name, std::string_view path, bool keepLoaded);

    // For reading, from position 0. An entry is loaded for it, and released again when the stream is closed.
    bool openItemStream (ItemId id);
    void closeItemStream (ItemId id);

    // On the data held, else on the stream, like fseek, ftell (-1 when there is neither) and fread.
    bool seekItem (ItemId id, std::int64_t offset, int origin = SEEK_SET);
    std::int64_t tellItem (ItemId id) const;
    std::int64_t readItem (ItemId id, void* destination, std::int64_t count);

    // The extension has its dot, in any case.
    void closeStreamsOfType (std::string_view extension);
    void unloadItemsOfType (std::string_view extension);
    void clear();

    // In stored order. Out of range the name is "0"; the paths are base folder + name, and are appended.
    int itemCount() const;
    CoreString itemName (int index) const;
    void listItemPaths (CoreNodeList<CoreString>& paths) const;

    void setBaseFolder (std::string_view newFolder);
    CoreString baseFolder() const;

    // For callers that want several operations to belong together. No operation takes it.
    CoreLock lock;

private:
    // A copy of where an item's bytes are, taken under `guard`, so that they can be read without holding it.
    struct Whereabouts;

    enum class Purpose
    {
        load, // only this one reads a loose file
        view,
        stream
    };

    Whereabouts locate (std::string_view name) const;
    Whereabouts locate (ItemId id) const;
    EngineVector<Whereabouts> locateAll() const;
    Whereabouts whereaboutsOf (const Item& item) const; // the caller holds `guard`

    std::optional<SharedBytes> read (const Whereabouts& item) const;
    std::optional<SharedBytes> hold (ItemId id, Purpose purpose);
    ItemId storeData (std::string_view name, SharedBytes data);

    std::optional<StoredContainer::Place> placeOfContainer (std::string_view name) const;
    std::optional<EngineBytes> assembleImage (ContainerType type) const;

    const CoreRef<CorePool> pool;

    mutable std::mutex guard;
    CoreString folder;
    ItemTable items;
};

// The file system of an engine instance.
class CoreFsyt final : public CoreFsys
{
public:
    using CoreFsys::CoreFsys;

    // Makes the folder the base folder, and loads the container of that name in it.
    bool open (std::string_view containerFolder, std::string_view name);
};
} // namespace vorlan
