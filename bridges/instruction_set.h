// Which vector instructions this processor runs. SSE2 is always there; the rest is chosen at run time.
#pragma once

namespace bridges
{
enum class InstructionSet
{
    sse2,
    avx2 // with FMA
};

inline InstructionSet bestInstructionSet()
{
    __builtin_cpu_init();
    return __builtin_cpu_supports ("avx2") && __builtin_cpu_supports ("fma") ? InstructionSet::avx2
                                                                             : InstructionSet::sse2;
}
} // namespace bridges
