// A node's samples, taken through the buffer routines of its convolution algorithm.
#pragma once

#include "engine/stages/vectors/node_settings.h"

#include <memory>

namespace vorlan
{
// Starts as zeros. It keeps the free routine that belongs to it, since the algorithm's selection can change.
class Kernel
{
public:
    Kernel() = default;
    Kernel (const NodeContext&, int length);

    double* data() const { return samples.get(); }
    int size() const { return samples ? length : 0; }
    std::span<double> all() const { return { data(), std::size_t (size()) }; }

private:
    struct Release
    {
        void operator() (double* block) const { free (context, *pool, block); }

        decltype (BufferRoutines::free) free;
        void* context;
        CoreRef<CorePool> pool;
    };

    std::unique_ptr<double, Release> samples;
    int length = 0;
};

struct KernelPair
{
    KernelPair() = default;
    KernelPair (const NodeContext& context, int length) : left (context, length), right (context, length) {}

    // Takes as much of the other as fits, and clears the rest.
    void copyFrom (const KernelPair&);

    // Keeps the samples: cut, or padded with zeros.
    void fitTo (const NodeContext&, int length);

    int size() const { return left.size(); }
    OutputPair pointers() const { return { left.data(), right.data() }; }

    Kernel left, right;
};

inline void* routineContextOf (const NodeContext& context)
{
    return context.algorithm != nullptr ? context.algorithm->context : nullptr;
}
} // namespace vorlan
