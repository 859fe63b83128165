// Reads a skin's sliders and pads.
#include "engine/panel/skin/readers/skin_readers.h"

#include <limits>

namespace vorlan
{
namespace
{
constexpr int kGainInSlider = 8, kGainOutSlider = 9;

constexpr SkinKey<SkinSlider> kSliderKeys[] {
    { keyword::untag, &SkinSlider::untag },
    { keyword::noBackground, &SkinSlider::noBackground },
    { keyword::syncSequence, &SkinSlider::syncSequence },
    { keyword::sliderMinX, &SkinSlider::minX },
    { keyword::sliderMinY, &SkinSlider::minY },
    { keyword::sliderMaxX, &SkinSlider::maxX },
    { keyword::sliderMaxY, &SkinSlider::maxY },
    { keyword::sliderHeight, &SkinSlider::height },
    { keyword::priority, &SkinSlider::priority },
    { keyword::knobMode, &SkinSlider::knobMode },
    { keyword::horizontalMode, &SkinSlider::horizontalMode },
    { keyword::reversed, &SkinSlider::reversed },
    { keyword::defaultValue, &SkinSlider::defaultValue, 0.5 },
    { keyword::sequence, &SkinSlider::sequence, -1 },
    { keyword::ledTop, &SkinSlider::ledTop },
};

constexpr SkinKey<SkinSlider> kSliderLedKeys[] {
    { keyword::ledTopX, &SkinSlider::ledTopX },       { keyword::ledTopY, &SkinSlider::ledTopY },
    { keyword::ledBottom, &SkinSlider::ledBottom },   { keyword::ledBottomX, &SkinSlider::ledBottomX },
    { keyword::ledBottomY, &SkinSlider::ledBottomY },
};

constexpr SkinKey<SkinPad> kPadKeys[] {
    { keyword::slider, &SkinPad::image },        { keyword::sliderMinX, &SkinPad::minX },
    { keyword::sliderMinY, &SkinPad::minY },     { keyword::sliderMaxX, &SkinPad::maxX },
    { keyword::sliderMaxY, &SkinPad::maxY },     { keyword::quantizeX, &SkinPad::quantizeX },
    { keyword::quantizeY, &SkinPad::quantizeY },
};

constexpr SkinKey<SliderMapPoint> kMapPointKeys[] {
    { keyword::sliderMinX, &SliderMapPoint::sliderX },
    { keyword::sliderMinY, &SliderMapPoint::sliderY },
    { keyword::controlX, &SliderMapPoint::controlX },
    { keyword::controlY, &SliderMapPoint::controlY },
};

// Saturating addition, for a step above 0.
std::int32_t advance (std::int32_t start, std::int32_t step)
{
    return std::min (start, std::numeric_limits<std::int32_t>::max() - step) + step;
}

std::string sliderKey (int index)
{
    if (index == kGainInSlider)
        return std::string (keyword::gainIn);
    if (index == kGainOutSlider)
        return std::string (keyword::gainOut);
    return numberedKey (keyword::mix, index + 1);
}

// A pad knows every slider as "MIX" and its number, the two gains too.
std::int32_t sliderNamed (const CoreString& name)
{
    for (int index = 0; index < kSkinSliders; ++index)
        if (name == numberedKey (keyword::mix, index + 1))
            return index;
    return -1;
}

void readImages (const SkinSection& section, SkinSlider& slider)
{
    slider.images[0] = section.text (keyword::slider);
    slider.quantize[0] = section.integer (keyword::quantized, -1);

    for (int number = 1, image = 1; number < SkinSlider::kImages; ++number)
    {
        const auto key = numberedKey (keyword::slider, number);
        if (! section.has (key))
            continue;

        slider.images[image] = section.text (key);
        slider.imageSource[image] = std::uint8_t (number);
        slider.quantize[image] =
            section.integer (numberedKey (keyword::quantized, number), slider.quantize[0]);
        ++image;
    }
}

void readSlider (const SkinSection& section, SkinSlider& slider)
{
    slider.present = true;
    section.read (slider, kSliderKeys);
    readImages (section, slider);

    if (const auto width = section.integer (keyword::sliderFrmW); width > 0)
        slider.maxX = advance (slider.minX, width);
    if (const auto height = section.integer (keyword::sliderFrmH); height > 0)
        slider.maxY = advance (slider.minY, height);

    slider.hasLedTop = isNamed (slider.ledTop);
    if (slider.hasLedTop)
        section.read (slider, kSliderLedKeys);
}

void readSliderRouting (const SkinSection& section, ControlMapTables& tables, int index)
{
    readRouting (section, tables.sliderRouting, index, tables.sliderRoutingRows);

    for (int row = 0; row < tables.sliderRouting.size(); ++row)
        if (const auto key = numberedKey (keyword::routing, row + 1); section.has (key))
        {
            tables.sliderRouting[row][index] = section.index (key);
            tables.sliderRoutingRows = std::max (tables.sliderRoutingRows, row + 1);
        }

    tables.sliderAltRouting[index] = section.index (keyword::routingAlt);
    tables.sliderGroup[index] = section.index (keyword::routingGroup);
    tables.sliderDisplacement[index] = section.shortInteger (keyword::routingDisplacement);
    tables.sliderDisplacementAlt[index] = section.shortInteger (keyword::routingDisplacementAlt);
    tables.sliderInputDisplacement[index] = section.shortInteger (keyword::routingInputDisplacement);
    tables.sliderBroadcast[index] = section.integer (keyword::broadcast) != 0;

    auto& slaves = tables.sliderSlaveAlt[index];
    slaves[0] = section.index (keyword::mixSlaveAlt);
    for (int slave = 1; slave < slaves.size(); ++slave)
        slaves[slave] = section.index (numberedKey (keyword::mixSlaveAlt, slave + 1));
}

// Returns where the next slider's characters begin.
std::int32_t readStripShare (const SkinSection& section, SkinSlider& slider, std::int32_t firstCharacter)
{
    const auto characters = section.integer (keyword::displayAddChars);
    if (characters <= 0)
        return firstCharacter;

    slider.displayCharFirst = firstCharacter;
    slider.displayCharEnd = advance (firstCharacter, characters);
    slider.displayAddX = section.integer (keyword::displayAddX, -1);
    slider.displayAddY = section.integer (keyword::displayAddY, -1);
    return slider.displayCharEnd;
}

void replaceGlobalStrip (SkinLayout& layout, std::int32_t characters)
{
    layout.displayAddChars = characters;
    layout.displayAddX = layout.displayAddY = -1;
    layout.displayAddTop = layout.displayAddBottom = layout.displayAddLeft = layout.displayAddRight = 0;
}

void readPad (const SkinSection& section, SkinPad& pad)
{
    pad.present = true;
    section.read (pad, kPadKeys);
    pad.controlX = sliderNamed (section.text (keyword::controlX));
    pad.controlY = sliderNamed (section.text (keyword::controlY));
    pad.controlZ = sliderNamed (section.text (keyword::controlZ));
    pad.controlR = sliderNamed (section.text (keyword::controlR));

    const auto map = section.section (keyword::map);
    pad.mapControlX = sliderNamed (map.text (keyword::controlX));
    pad.mapControlY = sliderNamed (map.text (keyword::controlY));
    for (const auto& point : map.sectionsNamed (keyword::map))
        point.read (pad.points.emplace_back(), kMapPointKeys);
}
} // namespace

void readSliders (const SkinSection& skin, SkinDescription& description)
{
    const auto sliders = skin.section (keyword::sliders);
    if (! sliders)
        return;

    auto& elements = description.elements;
    elements.hasSliders = true;
    elements.sliderMemory = sliders.integer (keyword::memory, 1) != 0;
    elements.disableGainMemory = sliders.integer (keyword::disableGainMemory) != 0;

    auto& routing = *description.routing;
    std::int32_t stripCharacters = 0;
    for (int index = 0; index < kSkinSliders; ++index)
        if (const auto section = sliders.section (sliderKey (index)))
        {
            readSlider (section, elements.sliders[index]);
            readSliderRouting (section, routing, index);
            description.sliderInputMap[index] = std::int16_t (index + routing.sliderInputDisplacement[index]);
            stripCharacters = readStripShare (section, elements.sliders[index], stripCharacters);
        }

    for (int number = 1; auto& pad : description.pads)
        if (const auto section = sliders.section (keyword::padXY, number++))
            readPad (section, pad);

    if (stripCharacters > 0)
        replaceGlobalStrip (description.layout, stripCharacters);
}
} // namespace vorlan
