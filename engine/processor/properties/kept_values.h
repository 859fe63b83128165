// Values that a processor doesn't use itself: one typed call leaves them for a later one.
#pragma once

#include "engine/processor/state/guarded.h"
#include "engine/runtime/containers/plain_array.h"
#include "engine/runtime/text/engine_string.h"
#include "engine/stages/modulators/midi_controller_map.h"

namespace vorlan
{
// Any thread may use the atomics and the guarded values; programLock guards the rest.
struct KeptValues
{
    explicit KeptValues (bool skinIsByChance) : skinChoiceHidden (skinIsByChance) {}

    std::atomic<bool> skinChoiceHidden, marked { false }, libraryReload { false };

    // The size of the window, as an add-on menu has chosen it.
    std::atomic<bool> resizeValues { false };
    std::atomic<double> resizeValue { 1 };
    Guarded<CoreString> resizeName;

    // The arguments of calls that come later.
    std::atomic<std::int32_t> wheelParameter { 0 };
    Guarded<CoreString> storeKey, listFileName, nameToLocate, importName;
    Guarded<MidiMappingSlot> midiSlot;

    CoreString listingFolder = "", listingPattern = "";
    CoreArray<CoreString> listingNames;
};
} // namespace vorlan
