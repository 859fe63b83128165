// The place of a convolver on the graphics card, which this engine does not have.
#pragma once

#include "engine/documents/keywords/constant_texts.h"

namespace vorlan
{
// It loads nothing: there is no such library, and loading code by a bare name would be unsafe.
class GpuBridge
{
public:
    bool load() { return false; }
    void unload() {}
    std::string_view description() const { return texts::notAvailable; }
};
} // namespace vorlan
