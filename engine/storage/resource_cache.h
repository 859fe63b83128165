// Kernel pairs that several users share by name. Programs don't use it: each load opens their files anew, in
// program_loader.cpp.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/memory/memory_pool.h"
#include "engine/runtime/text/engine_string.h"

#include <array>
#include <mutex>

namespace vorlan
{
// Only for kernels that nobody writes to. This is one of the engine's services for others: the engine's own
// programs normalise, stretch and trim their kernels in place, so they can't share them. Any thread but the
// audio thread may call it.
class ResourceCache
{
public:
    using ResourceId = std::int32_t;
    static constexpr ResourceId kNoResource = -1;

    using FreeRoutine = void (*) (void* context, CorePool& pool, double* samples);
    using Parameters = std::array<std::int32_t, 4>; // the second is the sample rate

    explicit ResourceCache (CoreRef<CorePool> kernelPool) : pool (std::move (kernelPool)) {}

    // Frees what is still held.
    ~ResourceCache();

    // Takes over the caller's pair. When the cache already has one of that name and those parameters, it
    // frees the caller's and hands out its own instead. A pair called "NULL" stays the caller's, and gets
    // kNoResource.
    ResourceId acquire (FreeRoutine free, void* context, double*& left, double*& right, std::string_view name,
                        const Parameters& parameters);

    // The last user's release frees the pair, and so does a forced one. An id that is no longer held is
    // ignored.
    void release (ResourceId id, bool force = false);

private:
    struct Pair
    {
        FreeRoutine free = nullptr;
        void* context = nullptr;
        double *left = nullptr, *right = nullptr;
    };

    struct Resource
    {
        ResourceId id;
        CoreString name;
        Parameters parameters;
        Pair pair;
        int users;
    };

    void freePair (const Pair& pair, const Pair& toKeep) const;

    const CoreRef<CorePool> pool;

    std::mutex guard;
    EngineVector<Resource> resources;
    ResourceId nextId = 0;
};
} // namespace vorlan
