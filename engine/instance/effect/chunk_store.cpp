// The way of the host's state chunk into and out of an engine.
#include "engine/instance/effect/chunk_store.h"

#include "engine/documents/keywords/keywords.h"
#include "engine/storage/file_system.h"

#include <algorithm>

namespace vorlan
{
namespace
{
constexpr std::int32_t kFirstLazyMode = 2;

std::optional<std::string_view> containerIn (std::string_view chunk, std::string_view pathInFront)
{
    if (containerTypeOf (chunk))
        return chunk;
    if (chunk.starts_with (pathInFront) && containerTypeOf (chunk.substr (pathInFront.size())))
        return chunk.substr (pathInFront.size());
    return {};
}

std::string_view withTerminator (const CoreString& text)
{
    return { text.text(), text.view().size() + 1 };
}
} // namespace

ChunkStore::ChunkStore (EngineVariables& variables, CoreRef<CorePool> memoryPool, std::int32_t chunkMode)
    : core (variables), pool (std::move (memoryPool)), mode (std::max (1, chunkMode)),
      userPresetPath (core.getbs (TextId::userPresetPath))
{
    core.setbi (IntId::chunkMode, mode);
}

std::string_view ChunkStore::getChunk()
{
    auto chunk = core.getck (mode >= kFirstLazyMode);

    const CoreLock::Hold held (lock);
    lastChunk = std::move (chunk);
    return lastChunk.isEmpty() ? std::string_view() : withTerminator (lastChunk);
}

bool ChunkStore::setChunk (std::string_view chunk) const
{
    const auto image = containerIn (chunk, userPresetPath);
    if (! image)
    {
        core.setck (chunk);
        return true;
    }

    CoreFsys files (pool);
    std::string_view item;
    if (CoreString name; files.unpackContainerImage (*image, item, name) <= 0)
        return false;

    core.setck (item);
    return true;
}

void ChunkStore::applySetupDocument() const
{
    CoreXml_ document;
    document.resetToElement (keyword::setup);
    if (const auto instances = core.getbh (ShortId::setupCount); instances > 1)
        document.setAtPath ({ keyword::setup, keyword::multi }, CoreNode::fromInt (instances), true);

    setChunk (withTerminator (document.toText (false, false)));
}
} // namespace vorlan
