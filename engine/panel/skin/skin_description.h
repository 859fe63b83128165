// Everything that a skin's document says.
#pragma once

#include "engine/panel/skin/skin_elements.h"

namespace vorlan
{
// Positions and sizes on the background images; most are -1 when not given.
struct SkinLayout
{
    std::int32_t displayX = -1, displayY = -1;
    std::int32_t displayTop = -1, displayBottom = -1, displayLeft = -1, displayRight = -1;
    std::int32_t displayMiniCharsX = -1, displayMiniCharsY = -1; // the screen, in characters

    // The control strip.
    std::int32_t displayAddX = -1, displayAddY = -1, displayAddChars = -1;
    std::int32_t displayAddTop = -1, displayAddBottom = -1, displayAddLeft = -1, displayAddRight = -1;

    std::int32_t overflowLedX = -1, overflowLedY = -1, overflowLedOffX = -1, overflowLedOffY = -1;
    std::int32_t overflowLedFrames = -1;
    std::int32_t bypassLedX = -1, bypassLedY = -1, bypassLedOffX = -1, bypassLedOffY = -1;
    std::int32_t bypassLedFrames = -1;

    std::int32_t rackMinX = -1, rackMinY = -1, rackRuWidth = -1, rackRuHeight = -1;

    std::int32_t presetsMenuMinX = -1, presetsMenuMaxX = -1, presetsMenuMinY = -1, presetsMenuMaxY = -1;
    std::int32_t presetsMenuDisableLast = -1;
};

struct SkinBypassLed
{
    bool present = false, hasButton = false;
    CoreString led = texts::nullKeyword, ledOff = texts::nullKeyword, button = texts::nullKeyword;
};

// A slot for an add-on menu. It is in use when it has a root name.
struct SkinAddon
{
    CoreString rootName = texts::nullKeyword, persistentSuffix = texts::nullKeyword;
    SkinLayout layout; // only the presets menu's part is read
    bool resizeValue = false;
};

// Some hundred kilobytes: not for the stack.
struct SkinDescription
{
    static constexpr int kAddonSlots = 4;

    SkinDescription()
    {
        for (std::int16_t i = 0; i < kSkinSliders; ++i)
            sliderInputMap[i] = i;
    }

    // At least 1 once the skin is built.
    int fontSetCount() const { return int (fontSetNames.size()); }

    bool editMode = false;
    std::vector<CoreString> fontSetNames;

    bool hasGlobal = false, hasDisplay = true;
    CoreString background = texts::nullKeyword, backgroundRu = "";
    SkinLayout layout;
    std::int32_t textColour = 0, backgroundColour = 0;

    bool hasOverflowLed = false;
    CoreString overflowLed = texts::nullKeyword, overflowLedOff = texts::nullKeyword;
    SkinBypassLed bypassLed;
    std::int32_t bypassButtonX = 0, bypassButtonY = 0;

    SpareTable<SkinPad, 2> pads;
    SpareTable<SkinAddon, kAddonSlots> addons;
    ControlMapRow<kSkinSliders> sliderInputMap; // a slider's index plus its input displacement

    CoreRef<ControlMapTables> routing = CoreRef<ControlMapTables>::make(); // shared with the engine core
    ControlSlotMap slotMap;
    SkinMapTables interfaces;
    SkinElements elements;
};
} // namespace vorlan
