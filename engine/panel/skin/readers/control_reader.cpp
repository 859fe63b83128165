// Reads a skin's setup items, button groups, interfaces, meters and screws.
#include "engine/documents/keywords/constant_texts.h"
#include "engine/panel/skin/readers/skin_readers.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr SkinKey<SkinControl> kButtonKeys[] {
    { keyword::button, &SkinControl::buttonImage },
    { keyword::buttonX, &SkinControl::buttonX },
    { keyword::buttonY, &SkinControl::buttonY },
    { keyword::buttonOff, &SkinControl::buttonOffImage },
};

constexpr SkinKey<SkinControl> kButtonOffKeys[] {
    { keyword::buttonOffX, &SkinControl::buttonOffX },
    { keyword::buttonOffY, &SkinControl::buttonOffY },
};

constexpr SkinKey<SkinControl> kItemKeys[] {
    { keyword::priority, &SkinControl::priority },
    { keyword::sequenceNot, &SkinControl::sequenceNot, -1 },
    { keyword::preOffset, &SkinControl::preOffset },
    { keyword::postOffset, &SkinControl::postOffset },
    { keyword::shift, &SkinControl::shift, -1 },
    { keyword::logic, &SkinControl::logic, -1 },
    { keyword::userPresetSave, &SkinControl::userPreset },
    { keyword::userPresetAction, &SkinControl::userPresetAction },
};

constexpr SkinKey<SkinImage> kLedKeys[] {
    { keyword::led, &SkinImage::file },
    { keyword::ledX, &SkinImage::x },
    { keyword::ledY, &SkinImage::y },
};

constexpr SkinKey<SkinMeter> kMeterKeys[] {
    { keyword::led, &SkinMeter::led },
    { keyword::ledX, &SkinMeter::ledX },
    { keyword::ledY, &SkinMeter::ledY },
    { keyword::offReversed, &SkinMeter::offReversed },
    { keyword::ledDbExact, &SkinMeter::ledDbExact },
    { keyword::disableLedSpeed, &SkinMeter::disableLedSpeed },
};

constexpr SkinKey<SkinScrew> kScrewKeys[] {
    { keyword::led, &SkinScrew::image },
    { keyword::ledX, &SkinScrew::x },
    { keyword::ledY, &SkinScrew::y },
};

template <typename Named>
void sortByName (std::vector<Named>& list)
{
    std::ranges::stable_sort (list, {}, [] (const Named& entry) { return entry.name.view(); });
}

void readLed (const SkinSection& section, SkinImage& led)
{
    section.read (led, kLedKeys);
    led.present = isNamed (led.file);
}

void readItemLeds (const SkinSection& section, SkinControl& item, SkinImageStore& images, bool altShortcut)
{
    auto& first = item.leds[0];
    readLed (section, first);
    const auto isAlternative = altShortcut && first.file.toUpper().find (texts::alternativeMarker) != 0;
    first.priority = isAlternative ? 1 : section.integer (keyword::ledPriority);
    images.registerImage (first.file, SkinImageKind::buttonLed);

    for (int number = 1; auto& led : item.leds)
        if (const auto numbered = section.section (keyword::led, number++))
            readLed (numbered, led);
}

void readItem (const SkinSection& section, SkinControl& item)
{
    item.hasButton = section.has (keyword::button);
    section.read (item, kButtonKeys);
    section.read (item, kButtonOffKeys);
    section.read (item, kItemKeys);
    item.mixSlaveAlt = section.index (keyword::mixSlaveAlt);
    item.condMixSlaveAlt = section.index (keyword::condMixSlaveAlt);

    // An item that stands in two sections keeps these from the first, unless the second has them too.
    item.condDisplacement = section.shortInteger (keyword::condDisplacement, item.condDisplacement);
    item.condForceGuiRefresh = section.shortInteger (keyword::condForceGuiRefresh, item.condForceGuiRefresh);

    if (section.has (keyword::userPresetLoad))
        item.userPreset = std::int16_t (-section.shortInteger (keyword::userPresetLoad));
    if (item.userPresetAction != 0)
        item.userPreset = std::int16_t (std::abs (item.userPreset));
}

void readItemRouting (const SkinSection& section, SkinDescription& description, int index)
{
    auto& tables = *description.routing;
    const auto displacement = section.shortInteger (keyword::routingDisplacement);
    readRouting (section, tables.itemRouting, index, tables.itemRoutingRows);
    tables.itemDisplacement[index] = displacement;
    tables.itemBroadcast[index] = section.integer (keyword::broadcast) != 0;

    const auto& item = description.elements.setupItems[index];
    auto& slot = description.slotMap.slots[index];
    slot = { .sequence = std::int16_t (item.sequence + displacement),
             .sequenceNot = std::int16_t (item.sequenceNot + displacement),
             .preOffset = item.preOffset,
             .postOffset = item.postOffset,
             .shift = item.shift,
             .logic = item.logic,
             .seqMapOffset = section.shortInteger (keyword::seqMapOffset),
             .seqMapGroup = section.shortInteger (keyword::seqMapGroup, -1) };
    description.slotMap.anyGroup |= slot.seqMapGroup >= 0;
}

struct SetupPass
{
    SkinSection items;
    bool takesProgramKeys; // "PROGRAM7" in place of a missing "ITEM7"
    bool SkinControl::*wasRead;
};

void readSetupPass (const SetupPass& pass, SkinDescription& description, bool altShortcut)
{
    auto& elements = description.elements;
    elements.hasSetup = true;

    for (int index = 0; index < kSkinSetupItems; ++index)
    {
        auto section = pass.items.section (keyword::item, index + 1);
        if (! section && pass.takesProgramKeys)
            section = pass.items.section (keyword::program, index + 1);
        if (! section)
            continue;

        auto& item = elements.setupItems[index];
        elements.setupItemCount = description.slotMap.itemCount = index + 1;
        item.sequence = description.slotMap.slots[index].sequence =
            section.shortInteger (keyword::sequence, -1);
        if (item.sequence <= 0)
            continue;

        item.*pass.wasRead = true;
        readItem (section, item);
        readItemLeds (section, item, elements.imageStore, altShortcut);
        readItemRouting (section, description, index);
    }
}

void readGroupButton (const SkinSection& section, SkinControl& button)
{
    section.read (button, kButtonKeys);
    button.inSetup = isNamed (button.buttonImage);
}

void readPexoraButtons (const SkinSection& group, SkinElements& elements)
{
    elements.hasPexoraButtons = bool (group);
    for (int number = 1; auto& button : elements.pexoraButtons)
        if (const auto section = group.section (keyword::button, number++))
        {
            readGroupButton (section, button);
            button.sequence = section.index (keyword::sequence);
            button.action = section.index (keyword::action);
        }
}

void readVorlanButtons (const SkinSection& group, SkinElements& elements)
{
    elements.hasVorlanButtons = bool (group);
    for (int number = 1; auto& button : elements.vorlanButtons)
        if (const auto section = group.section (keyword::button, number++))
        {
            readGroupButton (section, button);
            section.read (button, kButtonOffKeys);
        }
}

// Interfaces with an order come first. Numbers are zero-padded, so that their texts sort by value.
CoreString interfaceSortKey (const CoreString& order, int number)
{
    constexpr int digits = 20;
    return isNamed (order) ? CoreString::concat ("A", padLeft (order, digits, '0'))
                           : CoreString::concat ("Z", padLeft (intToText (number), digits, '0'));
}

void readInterfaces (const SkinSection& interfaces, SkinMapTables& tables)
{
    tables.present = true;
    for (int index = 0; index < kSkinInterfaces; ++index)
    {
        const auto section = interfaces.section (keyword::iface, index + 1);
        auto& entry = tables.order.emplace_back();
        entry.name = interfaceSortKey (section.text (keyword::order), index + 1);
        entry.interfaceName = section.text (keyword::ifaceName);
        entry.hasName = isNamed (entry.interfaceName);
        entry.index = index;
        entry.defaultValue = section.number (keyword::defaultValue, entry.defaultValue);
    }

    sortByName (tables.order);
    for (int position = 0; const auto& entry : tables.order)
    {
        tables.bySortedPosition[position] = entry;
        tables.byIndex[entry.index].index = position++;
    }
}

void readMeterLevels (const SkinSection& section, SkinMeter& meter)
{
    constexpr double sortOffsetDb = 10000; // makes all levels positive, so that their names sort by value

    for (int number = 1; const auto level = section.section (keyword::led, number); ++number)
    {
        auto& image = meter.levels.emplace_back();
        readLed (level, image);
        image.level = level.number (keyword::ledDb, -1);
        image.name = numberKey (image.level, sortOffsetDb);
        meter.hasLevels = level.has (keyword::ledDb);
    }
    sortByName (meter.levels);
}

void readMeters (const SkinSection& meters, SkinElements& elements, ControlMapTables& tables)
{
    elements.hasMeters = bool (meters);
    elements.groupMode = meters.integer (keyword::groupMode) != 0;

    for (int index = 0; index < kSkinMeters; ++index)
        if (const auto section = meters.section (keyword::meter, index + 1))
        {
            auto& meter = elements.meters[index];
            meter.present = true;
            section.read (meter, kMeterKeys);
            readMeterLevels (section, meter);

            readRouting (section, tables.meterRouting, index, tables.meterRoutingRows);
            tables.meterEvf[index] = section.index (keyword::evf);
        }
}

void readScrews (const SkinSection& screws, SkinElements& elements)
{
    elements.hasScrews = bool (screws);
    for (int number = 1; auto& screw : elements.screws)
    {
        const auto section = screws.section (keyword::screw, number++);
        screw.present = bool (section);
        section.read (screw, kScrewKeys);
    }
}
} // namespace

void readSetupItems (const SkinSection& skin, SkinDescription& description, bool altShortcut)
{
    const auto buttons = skin.section (keyword::buttons);
    const SetupPass passes[] { { buttons ? buttons : skin.section (keyword::setup), ! buttons,
                                 &SkinControl::inSetup },
                               { skin.section (keyword::setupLed), true, &SkinControl::inSetupLed } };

    for (const auto& pass : passes)
        if (pass.items)
            readSetupPass (pass, description, altShortcut);
}

void readOtherControls (const SkinSection& skin, SkinDescription& description)
{
    readPexoraButtons (skin.section (keyword::pexora4), description.elements);
    readVorlanButtons (skin.section (keyword::vorlan4), description.elements);

    if (const auto interfaces = skin.section (keyword::ifaces))
        readInterfaces (interfaces, description.interfaces);

    readMeters (skin.section (keyword::meters), description.elements, *description.routing);
    readScrews (skin.section (keyword::screws), description.elements);
}
} // namespace vorlan
