// A vector register of doubles, and how one is read from memory that needs no alignment.
#pragma once

namespace bridges
{
template <int lanes>
struct Register
{
    using Value [[gnu::vector_size (lanes * sizeof (double))]] = double;
    using InMemory
        [[gnu::vector_size (lanes * sizeof (double)), gnu::aligned (sizeof (double)), gnu::may_alias]] =
            double;

    static const InMemory& at (const double* address) { return *reinterpret_cast<const InMemory*> (address); }
    static InMemory& at (double* address) { return *reinterpret_cast<InMemory*> (address); }
};
} // namespace bridges
