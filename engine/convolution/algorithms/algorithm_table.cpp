// The algorithms that a unit can be set up with.
#include "engine/convolution/algorithms/algorithm_table.h"

#include <array>

namespace vorlan
{
namespace
{
// Name, marked, available. The CUDA rows would need a convolver on the graphics card.
constexpr std::array<AlgorithmEntry, AlgorithmTable::kSize> kEntries { {
    { "", false, false },
    { "1 FPU 1Stereo", false, true },
    { "2 SSE2 2Mono", false, true },
    { "3 FPU 2Mono", false, true },
    { "4 FPUf 1Stereo", false, true },
    { "5 SSE2f 2Mono", false, true },
    { "6 FFTW 2Mono", true, true },
    { "7 FFTW pa 2Mono", true, true },
    { "8 FFTW ch 2Mono", true, true },
    { "9 IPPS 2Mono", true, true },
    { "10IPPS pa 2Mono", true, true },
    { "11IPPS ch 2Mono", true, true },
    { "12CUDA pa 2Mono", true, false },
    { "13CUDA en 2Mono", true, false },
    { "14CUDA ch 2Mono", true, false },
    { "15CUDA ac 2Mono", true, false },
    { "16RESE", true, false },
    { "17RESE", false, true },
    { "18IPPS 7b 2Mono", true, true },
    { "19IPPS 7t 2Mono", true, true },
    { "20IPPS 7z 2Mono", true, true },
    { "21IPPS 7t 2Mono", true, true },
    { "22IPPS 7? 2Mono", true, true },
    { "23IPPS 7x 2Mono", true, true },
    { "24IPPS 7p 2Mono", true, true },
    { "25IPPS 7f 2Mono", true, true },
    { "26IPPS 7l 2Mono", true, true },
} };
} // namespace

const AlgorithmEntry& AlgorithmTable::entry (int index)
{
    return kEntries[index >= 0 && index < kSize ? std::size_t (index) : 0];
}
} // namespace vorlan
