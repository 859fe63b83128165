// Compiles a loop for every instruction set, and runs the version that is asked for.
#pragma once

#include "bridges/instruction_set.h"

namespace bridges
{
namespace detail
{
// Only what is inlined here is compiled for AVX2, so `flatten` inlines the work and all that it calls.
template <typename Work>
[[gnu::target ("avx2,fma"), gnu::flatten]] auto runOnAvx2 (const Work& work)
{
    return work.template operator()<4>();
}
} // namespace detail

// The work is a lambda whose template argument is the number of doubles in a register:
// runOn (set, [=]<int lanes> { ... }).
template <typename Work>
auto runOn (InstructionSet set, const Work& work)
{
    return set == InstructionSet::avx2 ? detail::runOnAvx2 (work) : work.template operator()<2>();
}
} // namespace bridges
