// A node's samples, taken through the buffer routines of its convolution algorithm.
#include "engine/stages/vectors/kernel_memory.h"

#include "engine/runtime/numbers/curves.h"

namespace vorlan
{
Kernel::Kernel (const NodeContext& context, int count) : length (count)
{
    if (count <= 0)
        return;

    const auto routines = bufferRoutinesOf (context.algorithm);
    Release release { routines.free, routineContextOf (context), context.pool };
    auto* block = routines.allocate (release.context, *context.pool, count);
    samples = { block, std::move (release) };
}

void KernelPair::copyFrom (const KernelPair& other)
{
    copyScaledPadded (left.all(), other.left.all(), 1);
    copyScaledPadded (right.all(), other.right.all(), 1);
}

void KernelPair::fitTo (const NodeContext& context, int length)
{
    if (length == size())
        return;

    KernelPair fitted (context, length);
    fitted.copyFrom (*this);
    *this = std::move (fitted);
}
} // namespace vorlan
