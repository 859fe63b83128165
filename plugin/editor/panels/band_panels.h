// The two panels of one band, on either side of the band display. Bands are numbered 1 (Low) to 4 (High).
#pragma once

#include "plugin/editor/controls/attachments.h"
#include "plugin/editor/controls/picture_buttons.h"

namespace orvanthelium
{
// Gain and spread.
class LeftTouchControls : public juce::Component, private juce::Button::Listener
{
public:
    LeftTouchControls (ParameterState&, int band);

    void resized() override;

    RotarySliderWithLabels gainKnob, spreadKnob, dryWetSlider;
    SwitchButton gainOnButton { artwork::Picture::gainOnOff, artwork::Picture::gainOnOn };
    SwitchButton mode1Button { artwork::Picture::mode1Off, artwork::Picture::mode1On };
    SwitchButton mode2Button { artwork::Picture::mode2Off, artwork::Picture::mode2On };
    SwitchButton mode3Button { artwork::Picture::mode3Off, artwork::Picture::mode3On };

private:
    void buttonClicked (juce::Button*) override { followGainOn(); }
    void followGainOn();

    Attachments attachments;
};

// Width, depth and the phase limiter.
class RightTouchControls : public juce::Component, private juce::Button::Listener
{
public:
    RightTouchControls (ParameterState&, int band);

    void resized() override;

    RotarySliderWithLabels widthKnob, limiterKnob, depthSlider;
    SwitchButton times1Button { artwork::Picture::times1Off, artwork::Picture::times1On };
    SwitchButton times2Button { artwork::Picture::times2Off, artwork::Picture::times2On };
    SwitchButton safeButton { artwork::Picture::safeOff, artwork::Picture::safeOn };
    SwitchButton limitButton { artwork::Picture::limitOff, artwork::Picture::limitOn };
    SwitchButton continuousButton { artwork::Picture::continuousOff, artwork::Picture::continuousOn };

private:
    void buttonClicked (juce::Button*) override { followLimit(); }
    void followLimit();

    Attachments attachments;
};
} // namespace orvanthelium
