// The kernels that ship in content/.
#include "tools/content/preamp_kernels.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <iterator>

namespace
{
std::string shippedKernel (const std::string& name)
{
    std::ifstream file (REPOSITORY_FOLDER "content/Studio QRV/ORVANTHELIUM/Engine/Kernels/" + name,
                        std::ios::binary);
    return { std::istreambuf_iterator<char> (file), {} };
}

double sampleAt (const std::string& bytes, std::size_t offset)
{
    double sample = 0;
    std::memcpy (&sample, &bytes[offset], sizeof sample);
    return sample;
}

TEST (PreampKernels, areWhatTheirWriterMakes)
{
    constexpr std::size_t headerSize = 44;
    for (const auto& [name, bytes] : vorlan::makePreampKernels())
    {
        SCOPED_TRACE (name + ": build the target preamp-kernels");
        const auto shipped = shippedKernel (name);
        ASSERT_EQ (shipped.size(), bytes.size());
        EXPECT_EQ (shipped.substr (0, headerSize), bytes.substr (0, headerSize));

        // The platforms' sines differ in the last bit.
        for (auto offset = headerSize; offset < bytes.size(); offset += sizeof (double))
            ASSERT_NEAR (sampleAt (shipped, offset), sampleAt (bytes, offset), 1e-14) << offset;
    }
}
} // namespace
