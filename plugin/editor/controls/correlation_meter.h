// The bar that shows the output's stereo correlation, which processor/meters/meters.cpp has smoothed. Its
// scale belongs to the window's background.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace orvanthelium::Gui
{
class HorizontalCorrelationMeter : public juce::Component
{
public:
    // The bar runs from the centre to the left edge at -1 and to the right edge at +1.
    void setValue (float correlation);

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    float value = -1.0f;
    juce::ColourGradient gradient;
};
} // namespace orvanthelium::Gui
