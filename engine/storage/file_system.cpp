// The engine's file system. Whole files and records are read and written without holding `guard`.
#include "engine/storage/file_system.h"

#include "engine/runtime/files/folders.h"
#include "engine/storage/container/image_builder.h"
#include "engine/storage/extraction.h"
#include "platform/files.h"

namespace vorlan
{
namespace
{
std::string_view emptyIfNone (std::string_view text)
{
    return text == texts::none ? std::string_view() : text;
}
} // namespace

// What is known of an item at one moment, copied under the guard by locate or locateAll. The slow
// work on files and records then uses this copy with the guard released, so the item itself may
// have changed by the time that work is done.
struct CoreFsys::Whereabouts
{
    CoreString folder, name = texts::none;
    ItemSource source = {};
    std::optional<SharedBytes> data = {};

    // Loose means neither in memory nor readable from a container, which leaves only a file below
    // the base folder.
    bool isLoose() const { return ! data && ! source.isReadable(); }
    // Without a name the path stays none, rather than becoming the folder itself.
    CoreString loosePath() const { return name == texts::none ? name : CoreString::concat (folder, name); }
    bool hasLooseFile() const { return name != texts::none && fileExists (folder, name); }
    // Needs a container in the source, so callers rule out the other cases first.
    std::optional<Record> fetchRecord() const { return source.container->fetch ({ name, source.layout }); }
};

CoreFsys::CoreFsys (CoreRef<CorePool> poolToUse, std::string_view firstFolder)
    : pool (std::move (poolToUse)), folder (emptyIfNone (firstFolder))
{
}

CoreRef<CoreFsys> CoreFsys::constructBare (CoreRef<CorePool> pool)
{
    return orOutOfMemory ([&] { return CoreRef<CoreFsys>::make (std::move (pool)); });
}

bool CoreFsys::load (std::string_view path, std::string_view itemName, bool keepLoaded,
                     const CoreRef<CoreFsys>& parent)
{
    // The container may itself be an item of the parent, or a file below the parent's folder. If
    // the parent yields nothing, the path is used as given.
    auto place = parent.isSet() ? parent->placeOfContainer (path) : std::nullopt;
    const auto opened = openContainer (pool, place ? std::move (*place) : CoreString (path));
    // Checked before any item is put, so a container without the wanted item leaves the table as
    // it was.
    if (! opened || (itemName != texts::none && ! answersTo (opened->table, itemName)))
        return false;

    // Held over all entries, so other threads see either none of the container's items or all of
    // them.
    const std::lock_guard guarded (guard);
    for (const auto& entry : opened->table)
        items.put ({ .name = entry.name, .source = { opened->container, entry.layout } }, keepLoaded);
    return true;
}

std::int32_t CoreFsys::unpackContainerImage (std::string_view image, std::string_view& data, CoreString& name)
{
    data = {};
    const auto first = unpackFirstItem (pool, image);
    // -1 means failure, because 0 is the valid length of an empty item.
    if (! first)
        return -1;

    const std::lock_guard guarded (guard);
    // The view handed out refers to data that the item now holds too; it must not be used once the
    // item has let go of it.
    items.put ({ .name = first->name, .data = first->data }, false);
    data = first->data.view();
    name = first->name;
    return std::int32_t (data.size());
}

bool CoreFsys::save (std::string_view path, ContainerType type) const
{
    if (path == texts::none)
        return false;

    // The image is complete in memory before the file is replaced. A failure leaves the old file
    // alone, and the records may be coming from that very file.
    const auto image = assembleImage (type);
    return image && platform::replaceFile (path, *image);
}

bool CoreFsys::save (ByteWriter& writer, ContainerType type) const
{
    auto image = assembleImage (type);
    return image && writer.adopt (std::move (*image)) == 1;
}

bool CoreFsys::extractAll (bool asJson) const
{
    // Without a base folder the items would land in the current folder, which is the host's.
    const auto target = baseFolder();
    if (target.isEmpty())
        return false;

    bool wroteAll = true;
    // Only items whose data is in memory are written. One that fails doesn't stop the others, as
    // &= still calls extractItem when the result is already false.
    for (const auto& item : locateAll())
        if (item.data)
            wroteAll &= extractItem (target, item.name, item.data->view(), asJson);
    return wroteAll;
}

ItemId CoreFsys::openItem (std::string_view name)
{
    const std::lock_guard guarded (guard);
    return items.findOrAdd (name);
}

bool CoreFsys::hasItem (std::string_view name) const
{
    const auto item = locate (name);
    // The disk is asked only for a loose item, and after locate has released the guard.
    return ! item.isLoose() || item.hasLooseFile();
}

std::optional<CoreString> CoreFsys::readItemText (std::string_view name) const
{
    const auto bytes = read (locate (name));
    return bytes ? std::optional<CoreString> (bytes->view()) : std::nullopt;
}

CoreNode* CoreFsys::loadItemDocument (CoreXmlb& document, std::string_view name) const
{
    return document.parse (readItemText (name).value_or (texts::none));
}

bool CoreFsys::loadItemFile (ItemId id)
{
    return hold (id, Purpose::load).has_value();
}

std::string_view CoreFsys::itemBytes (ItemId id)
{
    // A loose item gives an empty view until loadItemFile has brought it into memory, since hold
    // reads loose files for that purpose alone.
    return hold (id, Purpose::view).value_or (SharedBytes()).view();
}

CoreString CoreFsys::itemText (ItemId id)
{
    return hold (id, Purpose::view).value_or (SharedBytes()).view();
}

bool CoreFsys::setItemData (std::string_view name, std::string_view bytes)
{
    return storeData (name, SharedBytes::copyOf (pool, bytes)) != kNoItem;
}

bool CoreFsys::setItemBytes (std::string_view name, const void* bytes, std::size_t length)
{
    return setItemData (name, { static_cast<const char*> (bytes), length });
}

ItemId CoreFsys::addItemFile (std::string_view name, std::string_view path, bool keepLoaded)
{
    if (keepLoaded)
    {
        // Released at the end of this block, before the file is read. If another thread adds the
        // item meanwhile, storeData replaces its data.
        const std::lock_guard guarded (guard);
        if (const auto id = items.findExactly (name); id != kNoItem && items.at (id)->data)
            return id;
    }

    auto data = ByteSource (pool, path).readAll();
    return data ? storeData (name, std::move (*data)) : kNoItem;
}

bool CoreFsys::openItemStream (ItemId id)
{
    OpenFile stream;
    // An item in memory or in a container is brought in by hold, and a loose one is opened as a
    // file. An unknown id has no name, so neither happens. All this comes before the guard is
    // taken, because hold takes it itself.
    if (const auto place = locate (id); ! place.isLoose())
        hold (id, Purpose::stream);
    else if (place.name != texts::none)
        stream = OpenFile (place.loosePath(), texts::readMode);

    const std::lock_guard guarded (guard);
    // Looked up again, since the item may have gone while the guard was free.
    auto* item = items.at (id);
    if (item == nullptr)
        return false;

    item->stream = std::move (stream);
    item->position = 0;
    // Also tells whether hold or the opening of the file worked, as neither result was looked at
    // above.
    return item->isReadable();
}

void CoreFsys::closeItemStream (ItemId id)
{
    const std::lock_guard guarded (guard);
    if (auto* item = items.at (id))
        item->closeStream();
}

bool CoreFsys::seekItem (ItemId id, std::int64_t offset, int origin)
{
    const std::lock_guard guarded (guard);
    auto* item = items.at (id);
    return item != nullptr && item->seek (offset, origin);
}

std::int64_t CoreFsys::tellItem (ItemId id) const
{
    const std::lock_guard guarded (guard);
    const auto* item = items.at (id);
    return item != nullptr && item->isReadable() ? item->position : -1;
}

std::int64_t CoreFsys::readItem (ItemId id, void* destination, std::int64_t count)
{
    const std::lock_guard guarded (guard);
    auto* item = items.at (id);
    return item != nullptr ? item->read (destination, count) : 0;
}

void CoreFsys::closeStreamsOfType (std::string_view extension)
{
    const std::lock_guard guarded (guard);
    for (auto& item : items.all())
        if (isOfType (item.name, extension))
            item.closeStream();
}

void CoreFsys::unloadItemsOfType (std::string_view extension)
{
    const std::lock_guard guarded (guard);
    for (auto& item : items.all())
        if (item.data && isOfType (item.name, extension))
            item.replaceData ({});
}

void CoreFsys::clear()
{
    const std::lock_guard guarded (guard);
    items.clear();
}

int CoreFsys::itemCount() const
{
    const std::lock_guard guarded (guard);
    return int (items.all().size());
}

CoreString CoreFsys::itemName (int index) const
{
    const std::lock_guard guarded (guard);
    const auto all = items.all();
    // With three items the indexes 0 to 2 are valid; any other gives none.
    return index >= 0 && index < std::ssize (all) ? all[std::size_t (index)].name.view() : texts::none;
}

void CoreFsys::listItemPaths (CoreNodeList<CoreString>& paths) const
{
    // Each path is the base folder and the name, whether or not such a file exists.
    for (const auto& item : locateAll())
        paths.append (item.loosePath());
}

void CoreFsys::setBaseFolder (std::string_view newFolder)
{
    const std::lock_guard guarded (guard);
    folder = emptyIfNone (newFolder);
}

CoreString CoreFsys::baseFolder() const
{
    const std::lock_guard guarded (guard);
    return folder;
}

CoreFsys::Whereabouts CoreFsys::locate (std::string_view name) const
{
    const std::lock_guard guarded (guard);
    const auto* item = items.at (items.find (name));
    // An unknown name still gets the base folder, so that it can be looked for as a loose file
    // there.
    auto known = item != nullptr ? whereaboutsOf (*item) : Whereabouts { folder };
    if (known.isLoose())
        known.name = name; // a file is opened as it is spelled here
    return known;
}

CoreFsys::Whereabouts CoreFsys::locate (ItemId id) const
{
    const std::lock_guard guarded (guard);
    const auto* item = items.at (id);
    // An unknown id gives a place with neither folder nor name, which counts as loose.
    return item != nullptr ? whereaboutsOf (*item) : Whereabouts {};
}

EngineVector<CoreFsys::Whereabouts> CoreFsys::locateAll() const
{
    // One hold for the whole list, so it shows the table at a single moment.
    const std::lock_guard guarded (guard);
    EngineVector<Whereabouts> places;
    places.reserve (items.all().size());
    for (const auto& item : items.all())
        places.push_back (whereaboutsOf (item));
    return places;
}

// The caller holds the guard, because both the folder and the item are read here.
CoreFsys::Whereabouts CoreFsys::whereaboutsOf (const Item& item) const
{
    return { folder, item.name, item.source, item.data };
}

std::optional<SharedBytes> CoreFsys::read (const Whereabouts& item) const
{
    // Data in memory comes first, so what setItemData has stored wins over the container's record.
    if (item.data)
        return item.data;
    if (item.isLoose())
        return ByteSource (pool, item.loosePath()).readAll();

    // The container is set here, since loose items have been dealt with.
    const auto record = item.fetchRecord();
    return record ? unpackRecord (pool, *record) : std::nullopt;
}

std::optional<SharedBytes> CoreFsys::hold (ItemId id, Purpose purpose)
{
    // Each round copies the item's state, reads without the guard, then takes it and stores the
    // data only if the item is still as it was copied. Otherwise the next round starts from the
    // new state. For example, if another thread loads the item while this one reads it for a
    // stream, the next round finds the data in memory and returns it.
    for (;;)
    {
        const auto place = locate (id);
        // Only an explicit load may read a loose file.
        if (place.isLoose() && purpose != Purpose::load)
            return {};

        auto data = read (place);
        // Data already in memory needs no storing. A load goes on even so, because it has to clear
        // the stream mark below.
        if (! data || (place.data && purpose != Purpose::load))
            return data;

        const std::lock_guard guarded (guard);
        auto* item = items.at (id);
        if (item != nullptr && item->data && purpose == Purpose::load)
        {
            // A load makes the data stay for its own sake, even if a stream brought it in.
            item->heldForStream = false;
            return item->data;
        }
        // The data belongs to the item only while it still has none and comes from the same
        // container. For a loose item both containers are unset and compare equal.
        if (item != nullptr && ! item->data && item->source.container == place.source.container)
        {
            item->data = data;
            item->heldForStream = purpose == Purpose::stream;
            return data;
        }
        // Another thread has changed the item while it was read.
    }
}

ItemId CoreFsys::storeData (std::string_view name, SharedBytes data)
{
    const std::lock_guard guarded (guard);
    // Goes by the exact name, unlike openItem, which uses the table's other search.
    const auto id = items.findExactlyOrAdd (name);
    if (auto* item = items.at (id))
        item->replaceData (std::move (data));
    return id;
}

std::optional<StoredContainer::Place> CoreFsys::placeOfContainer (std::string_view name) const
{
    // The item's own bytes come before a loose file of that name. With neither, nothing is
    // returned, and load falls back to the path it was given.
    const auto item = locate (name);
    if (! item.isLoose())
        return read (item);
    if (item.hasLooseFile())
        return item.loosePath();
    return {};
}

std::optional<EngineBytes> CoreFsys::assembleImage (ContainerType type) const
{
    const auto all = locateAll();
    std::uint64_t itemBytes = 0;
    // Adds up sizes without reading a record: the length of data in memory, or else the stored
    // size from the layout.
    for (const auto& item : all)
        itemBytes += item.data ? item.data->view().size() : item.source.layout.storedSize;

    ImageBuilder builder (type, all.size(), itemBytes);
    for (const auto& item : all)
    {
        // Data in memory is added anew, while a record from a container is handed over as stored,
        // without being unpacked. An item with neither is left out.
        if (item.data)
            builder.add (item.name, item.data->view());
        else if (item.source.container.isSet())
        {
            const auto record = item.fetchRecord();
            // One record that cannot be read, an enciphered one included, fails the whole image,
            // so that no container is saved with that item silently missing.
            if (! record)
                return {};
            builder.add (item.name, *record);
        }
    }
    return std::move (builder).finish();
}

bool CoreFsyt::open (std::string_view containerFolder, std::string_view name)
{
    // The base folder changes even when the name is none or the loading fails.
    setBaseFolder (containerFolder);
    return name != texts::none && loadFile (CoreString::concat (emptyIfNone (containerFolder), name));
}
} // namespace vorlan
