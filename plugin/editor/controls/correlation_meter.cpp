// The bar that shows the output's stereo correlation. Its scale belongs to the window's background.
#include "plugin/editor/controls/correlation_meter.h"

namespace orvanthelium::Gui
{
void HorizontalCorrelationMeter::setValue (float correlation)
{
    value = correlation;
    repaint();
}

void HorizontalCorrelationMeter::paint (juce::Graphics& g)
{
    auto slot = getLocalBounds().toFloat();
    slot.removeFromTop (slot.getHeight() * 0.215f);
    slot.removeFromBottom (slot.getHeight() * 0.72f);

    const float half = slot.getWidth() * 0.5f;
    g.setGradientFill (gradient);
    g.fillRect (value > 0 ? slot.removeFromRight (half).removeFromLeft (half * value)
                          : slot.removeFromLeft (half).removeFromRight (half * -value));
}

void HorizontalCorrelationMeter::resized()
{
    const juce::Colour ends (0xffff0191), centre (0xfffffcfe);
    gradient = juce::ColourGradient::horizontal (ends, 0.0f, ends, float (getWidth()));
    gradient.addColour (0.5, centre);
}
} // namespace orvanthelium::Gui
