// The raw elements RAW1 to RAW5 of a program: trees that mix lists of values in place of kernels.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/text/engine_string.h"

#include <array>

namespace vorlan
{
class RawVectorNode;

struct RawElement
{
    CoreString name;
    CoreRef<RawVectorNode> node; // empty when it is not loaded
};

using RawElements = std::array<RawElement, 5>;
} // namespace vorlan
