// Reads a skin's fonts, its geometry and its add-on slots.
#include "engine/panel/skin/readers/skin_readers.h"

namespace vorlan
{
namespace
{
constexpr SkinKey<SkinLayout> kLayoutKeys[] {
    { keyword::displayX, &SkinLayout::displayX, -1 },
    { keyword::displayY, &SkinLayout::displayY, -1 },
    { keyword::displayTop, &SkinLayout::displayTop, -1 },
    { keyword::displayBottom, &SkinLayout::displayBottom, -1 },
    { keyword::displayLeft, &SkinLayout::displayLeft, -1 },
    { keyword::displayRight, &SkinLayout::displayRight, -1 },
    { keyword::displayMiniCharsX, &SkinLayout::displayMiniCharsX, -1 },
    { keyword::displayMiniCharsY, &SkinLayout::displayMiniCharsY, -1 },
    { keyword::displayAddX, &SkinLayout::displayAddX, -1 },
    { keyword::displayAddY, &SkinLayout::displayAddY, -1 },
    { keyword::displayAddChars, &SkinLayout::displayAddChars, -1 },
    { keyword::displayAddTop, &SkinLayout::displayAddTop, -1 },
    { keyword::displayAddBottom, &SkinLayout::displayAddBottom, -1 },
    { keyword::displayAddLeft, &SkinLayout::displayAddLeft, -1 },
    { keyword::displayAddRight, &SkinLayout::displayAddRight, -1 },
    { keyword::rackMinX, &SkinLayout::rackMinX, -1 },
    { keyword::rackMinY, &SkinLayout::rackMinY, -1 },
    { keyword::rackRuWidth, &SkinLayout::rackRuWidth, -1 },
    { keyword::rackRuHeight, &SkinLayout::rackRuHeight, -1 },
};

constexpr SkinKey<SkinLayout> kPresetsMenuKeys[] {
    { keyword::presetsMenuMinX, &SkinLayout::presetsMenuMinX, -1 },
    { keyword::presetsMenuMaxX, &SkinLayout::presetsMenuMaxX, -1 },
    { keyword::presetsMenuMinY, &SkinLayout::presetsMenuMinY, -1 },
    { keyword::presetsMenuMaxY, &SkinLayout::presetsMenuMaxY, -1 },
    { keyword::presetsMenuDisableLast, &SkinLayout::presetsMenuDisableLast, -1 },
};

constexpr SkinKey<SkinLayout> kOverflowLedKeys[] {
    { keyword::ledX, &SkinLayout::overflowLedX },
    { keyword::ledY, &SkinLayout::overflowLedY },
    { keyword::ledOffX, &SkinLayout::overflowLedOffX },
    { keyword::ledOffY, &SkinLayout::overflowLedOffY },
    { keyword::frames, &SkinLayout::overflowLedFrames, -1 },
};

constexpr SkinKey<SkinLayout> kBypassLedKeys[] {
    { keyword::ledX, &SkinLayout::bypassLedX },
    { keyword::ledY, &SkinLayout::bypassLedY },
    { keyword::ledOffX, &SkinLayout::bypassLedOffX },
    { keyword::ledOffY, &SkinLayout::bypassLedOffY },
    { keyword::frames, &SkinLayout::bypassLedFrames, -1 },
};

constexpr SkinKey<SkinDescription> kGlobalKeys[] {
    { keyword::background, &SkinDescription::background },
    { keyword::backgroundRu, &SkinDescription::backgroundRu },
    { keyword::colorText, &SkinDescription::textColour },
    { keyword::colorBackground, &SkinDescription::backgroundColour },
};

constexpr SkinKey<SkinAddon> kAddonKeys[] {
    { keyword::addonRootName, &SkinAddon::rootName },
    { keyword::persistentSuffix, &SkinAddon::persistentSuffix },
    { keyword::resizeValue, &SkinAddon::resizeValue },
};

void readFontSets (const SkinSection& fonts, SkinDescription& description)
{
    for (const auto& child : fonts.children())
    {
        if (! child->isCalled (keyword::element) || child->isValue())
            continue;

        const SkinSection section (child.get());
        description.fontSetNames.push_back (section.text (keyword::fontName));

        auto& set = description.elements.fontSets.emplace_back();
        for (int font = 0; const auto key : { keyword::font1, keyword::fontNeg, keyword::font2 })
            set.fonts[font++] = section.text (key);
        set.cellWidth = section.shortInteger (keyword::fontWidth, -1);
        set.cellHeight = section.shortInteger (keyword::fontHeight, -1);
    }
}

void readOverflowLed (const SkinSection& section, SkinDescription& description)
{
    description.overflowLed = section.text (keyword::led);
    description.hasOverflowLed = isNamed (description.overflowLed);
    if (! description.hasOverflowLed)
        return;

    section.read (description.layout, kOverflowLedKeys);
    description.overflowLedOff = section.text (keyword::ledOff);
}

void readBypassLed (const SkinSection& section, SkinDescription& description)
{
    auto& bypass = description.bypassLed;
    bypass.led = section.text (keyword::led);
    bypass.present = isNamed (bypass.led);
    if (! bypass.present)
        return;

    section.read (description.layout, kBypassLedKeys);
    bypass.ledOff = section.text (keyword::ledOff);
    bypass.button = section.text (keyword::button);
    bypass.hasButton = isNamed (bypass.button);
    description.bypassButtonX = section.integer (keyword::buttonX);
    description.bypassButtonY = section.integer (keyword::buttonY);
}

void readGlobal (const SkinSection& global, SkinDescription& description)
{
    description.hasGlobal = true;
    global.read (description, kGlobalKeys);
    global.read (description.layout, kLayoutKeys);
    global.read (description.layout, kPresetsMenuKeys);
    description.hasDisplay = description.layout.displayX != -1;

    description.elements.imageStore.registerImage (description.background, SkinImageKind::background);
    description.elements.imageStore.registerImage (description.backgroundRu, SkinImageKind::background);

    readOverflowLed (global.section (keyword::ledOverflow), description);
    readBypassLed (global.section (keyword::ledBypass), description);
}

void readAddons (const SkinSection& addons, SkinDescription& description)
{
    for (int number = 1; auto& addon : description.addons)
    {
        const auto section = addons.section (keyword::addon, number++);
        section.read (addon, kAddonKeys);
        section.read (addon.layout, kPresetsMenuKeys);
    }
}
} // namespace

void readDisplaySections (const SkinSection& skin, SkinDescription& description)
{
    readFontSets (skin.section (keyword::fonts), description);
    description.editMode = skin.integer (keyword::edit) != 0;

    if (const auto global = skin.section (keyword::global))
        readGlobal (global, description);

    readAddons (skin.section (keyword::addons), description);
}
} // namespace vorlan
