// The things that a skin shows. An image, font or name of "NULL" is none. The engine draws none of them: its
// panel is text, and widgets/page_buttons.cpp holds the buttons there.
#pragma once

#include "engine/panel/skin/control_maps.h"
#include "engine/panel/skin/image_store.h"
#include "engine/runtime/text/runtime_texts.h"

#include <vector>

namespace vorlan
{
struct SkinImage
{
    CoreString name = ""; // what a meter's images are sorted by
    bool present = false;
    CoreString file = texts::nullKeyword;
    std::int32_t x = 0, y = 0, priority = 0;
    double level = 0; // of a meter's images, in dB
};

// A setup item, or a button of one of the two fixed groups.
struct SkinControl
{
    bool hasButton = true;
    bool inSetup = false;    // "SETUP" or "BUTTONS" lists the item, or the group's button has an image
    bool inSetupLed = false; // "SETUPLED" lists the item
    std::int16_t sequence = -1, sequenceNot = -1, preOffset = 0, postOffset = 0, shift = -1, logic = -1;

    CoreString buttonImage = "", buttonOffImage = "";
    std::int32_t buttonX = 0, buttonY = 0, buttonOffX = 0, buttonOffY = 0;
    SpareTable<SkinImage, 4> leds;
    std::int32_t priority = 0;

    std::int16_t condDisplacement = 0, condForceGuiRefresh = -2;
    std::int16_t action = -1, mixSlaveAlt = -1, condMixSlaveAlt = -1;
    std::int16_t userPreset = 0; // positive saves, negative loads
    std::int16_t userPresetAction = 0;
};

struct SkinSlider
{
    static constexpr int kImages = 20;

    bool present = false;

    // First SLIDER's image, then those of SLIDER1 to SLIDER19 that the skin gives, without gaps.
    // `imageSource` has the number in each one's key.
    SpareTable<CoreString, kImages> images { texts::nullKeyword };
    SpareTable<std::uint8_t, kImages> imageSource;
    SpareTable<std::int32_t, kImages> quantize { -1 };

    bool knobMode = false, horizontalMode = false, reversed = false, syncSequence = false;
    bool untag = false, noBackground = false;
    std::int32_t minX = 0, minY = 0, maxX = 0, maxY = 0, height = 0;

    bool hasLedTop = false;
    CoreString ledTop = texts::nullKeyword, ledBottom = "";
    std::int32_t ledTopX = 0, ledTopY = 0, ledBottomX = 0, ledBottomY = 0;

    // The slider's characters in the control strip. `displayCharEnd` is one behind the last.
    std::int32_t displayCharFirst = -1, displayCharEnd = -1;
    std::int32_t displayAddX = -1, displayAddY = -1;

    std::int32_t priority = 0, sequence = -1;
    double defaultValue = 0.5;
};

struct SliderMapPoint
{
    std::int32_t sliderX = 0, sliderY = 0;
    double controlX = 0, controlY = 0;
};

// Its controls are slider indexes, or -1.
struct SkinPad
{
    bool present = false;
    CoreString image = "";
    std::int32_t minX = 0, minY = 0, maxX = 0, maxY = 0;
    std::int32_t controlX = -1, controlY = -1, controlZ = -1, controlR = -1;
    std::int32_t mapControlX = -1, mapControlY = -1;
    std::int32_t quantizeX = 0, quantizeY = 0;
    std::vector<SliderMapPoint> points;
};

struct SkinMeter
{
    bool present = false, hasLevels = false;
    bool offReversed = false, ledDbExact = false, disableLedSpeed = false;
    std::vector<SkinImage> levels; // from the lowest up
    CoreString led = texts::nullKeyword;
    std::int32_t ledX = 0, ledY = 0;
};

struct SkinScrew
{
    bool present = false;
    CoreString image = texts::nullKeyword;
    std::int32_t x = 0, y = 0;
};

struct SkinFontSet
{
    SpareTable<CoreString, 4> fonts { texts::nullKeyword }; // one for each of the screen's fonts
    std::int16_t cellWidth = -1, cellHeight = -1;
};

// Once the skin is built, only its images change.
struct SkinElements
{
    bool hasMeters = false, groupMode = false;
    SpareTable<SkinMeter, kSkinMeters> meters;

    bool hasVorlanButtons = false, hasPexoraButtons = false;
    SpareTable<SkinControl, 2> vorlanButtons;
    SpareTable<SkinControl, 11> pexoraButtons;

    bool hasScrews = false;
    SpareTable<SkinScrew, 4> screws;

    bool hasSetup = false;
    std::int32_t setupItemCount = 0; // the number of the last item read
    SpareTable<SkinControl, kSkinSetupItems> setupItems;

    bool hasSliders = false, sliderMemory = false, disableGainMemory = false;
    SpareTable<SkinSlider, kSkinSliders> sliders;

    std::vector<SkinFontSet> fontSets;
    SkinImageStore imageStore;
};
} // namespace vorlan
