// The way of the host's state chunk into and out of an engine.
#include "engine/storage/chunk_store.h"

#include "engine/documents/keywords/keywords.h"
#include "engine/storage/file_system.h"

#include <algorithm>

namespace vorlan
{
namespace
{
constexpr std::int32_t kFirstLazyMode = 2;

std::optional<std::string_view> containerIn (std::string_view chunk, std::string_view marker)
{
    if (containerTypeOf (chunk))
        return chunk;
    if (chunk.starts_with (marker) && containerTypeOf (chunk.substr (marker.size())))
        return chunk.substr (marker.size());
    return {};
}
} // namespace

ChunkStore::ChunkStore (CoreRef<ChunkCore> coreToUse, std::int32_t chunkMode)
    : core (std::move (coreToUse)), mode (std::max (1, chunkMode)),
      marker (core->textVariable (TextId::userPresetPath))
{
    core->setIntVariable (IntId::chunkMode, mode);
}

std::string_view ChunkStore::getChunk() const
{
    return core->stateChunk (mode >= kFirstLazyMode);
}

bool ChunkStore::setChunk (std::string_view chunk) const
{
    const auto image = containerIn (chunk, marker);
    if (! image)
    {
        core->applyStateChunk (chunk);
        return true;
    }

    CoreFsys files (core->memoryPool());
    std::string_view item;
    if (CoreString name; files.unpackContainerImage (*image, item, name) <= 0)
        return false;

    core->applyStateChunk (item);
    return true;
}

void ChunkStore::applySetupDocument() const
{
    CoreXml_ document;
    document.resetToElement (keyword::setup);
    if (const auto instances = core->shortVariable (ShortId::setupCount); instances > 1)
        document.setAtPath ({ keyword::setup, keyword::multi }, CoreNode::fromInt (instances), true);

    // With its terminator, like the core's own chunks.
    const auto chunk = document.toText (false, false);
    setChunk ({ chunk.text(), chunk.view().size() + 1 });
}

CoreString stringFromFixedField (std::string_view field)
{
    return field.empty() || field.back() == '\0' ? CoreString (field) : CoreString::constructCounted (field);
}
} // namespace vorlan
