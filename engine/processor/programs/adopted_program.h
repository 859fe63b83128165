// What any thread may ask about the playing program, mostly without a lock.
#pragma once

#include "engine/runtime/text/engine_string.h"

#include <atomic>

namespace vorlan
{
struct AdoptedProgram
{
    std::atomic<std::int32_t> firstVectorRate { 0 };   // of its first file
    std::atomic<std::int32_t> programSampleRate { 0 }; // the second vector rate: what it was loaded for
    std::atomic<bool> rateDiffers { false }, rateConversionDisabled { false };
    std::atomic<bool> forceGuiRefresh { false }, groupFlag { false };

    // Its place in a mixer, which a save writes back. programLock guards the texts.
    std::atomic<std::int32_t> pexoraElement { -2 };
    CoreString pexoraElementName = "", pexoraGroup = "";
};
} // namespace vorlan
