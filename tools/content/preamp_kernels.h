// The audio files that the preamp's programs read: a unit kernel, and a filter for each oversampling factor.
#pragma once

#include <string>
#include <vector>

namespace vorlan
{
struct KernelFile
{
    std::string name, bytes;
};

std::vector<KernelFile> makePreampKernels();
} // namespace vorlan
