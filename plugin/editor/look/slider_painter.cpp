// Draws knobs and faders from their film strips.
#include "plugin/editor/look/slider_painter.h"

#include "plugin/editor/controls/rotary_slider.h"

namespace orvanthelium
{
namespace
{
constexpr int bigKnobFrames = 76, smallKnobFrames = 101, faderFrames = 102;

// The slider's value on a scale from 0 to `top`.
float scaledValue (const juce::Slider& slider, float top)
{
    const auto low = float (slider.getMinimum()), high = float (slider.getMaximum());
    return (float (slider.getValue()) - low) * top / (high - low);
}

// The first frame serves two steps, so that the last one shows the maximum alone.
int frameOf (const juce::Slider& slider, float lowestPosition, int numFrames)
{
    const auto high = float (slider.getMaximum());
    const float position = scaledValue (slider, high - lowestPosition) + lowestPosition;
    return std::clamp (int (position / (high / float (numFrames))) - 1, 0, numFrames - 1);
}

juce::Image frameFrom (const juce::Image& strip, int numFrames, const juce::Slider& slider)
{
    const int height = strip.getHeight() / numFrames;
    return strip.getClippedImage ({ 0, height * stripFrameOf (slider), strip.getWidth(), height });
}

bool isHovered (const juce::Slider& slider)
{
    const auto* ours = dynamic_cast<const RotarySliderWithLabels*> (&slider);
    return ours != nullptr && ours->isHovered();
}

void draw (juce::Graphics& g, const juce::Image& image, juce::Rectangle<int> area, float opacity = 1.0f)
{
    g.setOpacity (opacity);
    g.drawImage (image, area.toFloat());
}

// Draws what only an enabled small knob or fader shows: twice under the mouse, which makes it stand out.
void drawLitParts (juce::Graphics& g, const juce::Image& ground, const juce::Image& frame,
                   juce::Rectangle<int> area, const juce::Slider& slider)
{
    if (! slider.isEnabled())
        return;

    if (isHovered (slider))
        draw (g, ground, area);
    draw (g, frame, area, 0.95f);
    if (isHovered (slider))
        draw (g, frame, area);
}
} // namespace

SliderKind kindOf (const juce::Slider& slider)
{
    const auto& name = slider.getName();
    if (name == sliderName::inputGain || name == sliderName::outputGain)
        return SliderKind::bigKnob;
    if (name == sliderName::dryWetSpread || name == sliderName::depth)
        return SliderKind::fader;
    return SliderKind::smallKnob;
}

int stripFrameOf (const juce::Slider& slider)
{
    switch (kindOf (slider))
    {
        case SliderKind::bigKnob:
            return frameOf (slider, 0.3f, bigKnobFrames);
        case SliderKind::smallKnob:
            return frameOf (slider, 0.1f, smallKnobFrames);
        case SliderKind::fader:
            break;
    }
    return frameOf (slider, 0.0f, faderFrames);
}

juce::String valueTextOf (const juce::Slider& slider)
{
    const auto& name = slider.getName();
    const double value = slider.getValue();

    // For the framework, no decimal places means as many as the number needs.
    const bool isPlain = name == sliderName::width || (name == sliderName::limiter && value > double (99.9f));
    return { value, isPlain ? 0 : name == sliderName::spread ? 2 : 1 };
}

SliderPainter::SliderPainter (const juce::Font& bigValueFont, const juce::Font& smallValueFont)
    : bigValue { bigValueFont, juce::Colour (0xedb7e4f7) }, smallValue { smallValueFont,
                                                                         juce::Colour (0xd6c7d6dd) }
{
}

const SliderPainter::ValueStyle& SliderPainter::valueStyleOf (const juce::Slider& slider) const
{
    return kindOf (slider) == SliderKind::bigKnob ? bigValue : smallValue;
}

void SliderPainter::paint (juce::Graphics& g, juce::Rectangle<int> square, const juce::Slider& slider) const
{
    switch (kindOf (slider))
    {
        case SliderKind::bigKnob:
            return paintBigKnob (g, square, slider);
        case SliderKind::smallKnob:
            return paintSmallKnob (g, square, slider);
        case SliderKind::fader:
            return paintFader (g, square, slider);
    }
}

void SliderPainter::paintBigKnob (juce::Graphics& g, juce::Rectangle<int> square,
                                  const juce::Slider& slider) const
{
    const int side = 2 * (std::min (square.getWidth(), square.getHeight()) / 2);
    const auto area = square.withSize (side, side);
    const auto frame = frameFrom (gainStrip, bigKnobFrames, slider);

    draw (g, gainGlow, area, scaledValue (slider, 0.9f) + 0.1f);
    draw (g, frame, area);
    paintValue (g, { 2 * square.getX(), int (square.getY() * 2.3), 50, 55 }, slider, false);
    if (isHovered (slider))
        draw (g, frame, area, 0.2f);
}

void SliderPainter::paintSmallKnob (juce::Graphics& g, juce::Rectangle<int> square,
                                    const juce::Slider& slider) const
{
    // The offered square is only 15 pixels wide: the knob spreads from it over the whole component.
    const int side = int (std::min (square.getWidth(), square.getHeight()) / 2 * 7.45);
    const juce::Rectangle area (int (square.getX() * 0.13), int (square.getY() * 0.056), side, side);

    if (slider.isEnabled())
        draw (g, smallGlow, area.withY (0), scaledValue (slider, 0.7f) + 0.1f);
    draw (g, smallBody, area);
    paintValue (g, area, slider, ! slider.isEnabled());
    drawLitParts (g, smallBody, frameFrom (smallStrip, smallKnobFrames, slider), area, slider);
}

void SliderPainter::paintFader (juce::Graphics& g, juce::Rectangle<int> square,
                                const juce::Slider& slider) const
{
    const auto area = square.withY (0).withHeight (slider.getHeight() - square.getHeight());

    draw (g, faderTrack, area);
    drawLitParts (g, faderTrack, frameFrom (faderStrip, faderFrames, slider), area, slider);
}

void SliderPainter::paintValue (juce::Graphics& g, juce::Rectangle<int> area, const juce::Slider& slider,
                                bool dimmed) const
{
    const bool valueBoxShowsIt = slider.getTextBoxHeight() != 0;
    if (valueBoxShowsIt)
        return;

    const auto& style = valueStyleOf (slider);
    g.setColour (dimmed ? style.colour.withAlpha (0.5f) : style.colour);
    g.setFont (style.font);
    g.drawFittedText (valueTextOf (slider), area, juce::Justification::centred, 1);
}
} // namespace orvanthelium
