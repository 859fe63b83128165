// Kernel pairs that several users share by name. Programs don't use it: each load opens their files anew, in
// program_loader.cpp.
#include "engine/storage/resource_cache.h"

#include "engine/runtime/text/runtime_texts.h"

#include <algorithm>

namespace vorlan
{
ResourceCache::~ResourceCache()
{
    for (const auto& resource : resources)
        freePair (resource.pair, {});
}

ResourceCache::ResourceId ResourceCache::acquire (FreeRoutine free, void* context, double*& left,
                                                  double*& right, std::string_view name,
                                                  const Parameters& parameters)
{
    if (name == texts::nullKeyword)
        return kNoResource;

    const Pair offered { free, context, left, right };
    const auto isTheSame = [&] (const Resource& other)
    { return other.parameters == parameters && other.name == name; };

    std::unique_lock guarded (guard);
    auto found = std::ranges::find_if (resources, isTheSame);
    if (found == resources.end())
        found = resources.insert (found, { nextId++, name, parameters, offered, 0 });

    ++found->users;
    const auto id = found->id;
    const auto shared = found->pair;
    guarded.unlock();

    left = shared.left;
    right = shared.right;
    freePair (offered, shared);
    return id;
}

void ResourceCache::release (ResourceId id, bool force)
{
    std::unique_lock guarded (guard);
    const auto found = std::ranges::find (resources, id, &Resource::id);
    if (found == resources.end() || (--found->users > 0 && ! force))
        return;

    const auto pair = found->pair;
    resources.erase (found);
    guarded.unlock();
    freePair (pair, {});
}

void ResourceCache::freePair (const Pair& pair, const Pair& toKeep) const
{
    // Both sides may be one block.
    for (auto* block : { pair.left, pair.right != pair.left ? pair.right : nullptr })
        if (block != nullptr && block != toKeep.left && block != toKeep.right)
            pair.free (pair.context, *pool, block);
}
} // namespace vorlan
