// What a Blender can do to a stereo pair: pans, gains, mid/side codings, swaps and mutes.
#pragma once

#include <span>
#include <string_view>

namespace vorlan
{
struct StereoCoefficients
{
    double c0 = 0, c1 = 0, c2 = 0, c3 = 0;
};

// All that is costly lies in the mapping, which runs only when a parameter has moved.
struct StereoTool
{
    std::string_view key;
    StereoCoefficients (*mapping) (double a, double b); // both from 0 to 1
    void (*form) (StereoCoefficients, double* left, double* right, std::size_t frames);
};

struct StereoToolTable
{
    static std::span<const StereoTool> entries();

    // "dynamiceq" for a key that no tool has.
    static const StereoTool& find (std::string_view key);
};
} // namespace vorlan
