// The two panels of one band, on either side of the band display.
#include "plugin/editor/panels/band_panels.h"

#include "plugin/editor/panels/slicing.h"

namespace orvanthelium
{
namespace
{
ParameterIndex ofBand (const BandFamily& parameters, int band)
{
    return parameters.at (size_t (band - 1));
}

void setUpSliders (Attachments& attachments, RotarySliderWithLabels& leftKnob, RotarySliderWithLabels& fader,
                   RotarySliderWithLabels& rightKnob)
{
    constexpr int knobTravelPixels = 150, faderTravelPixels = 300;

    for (auto* slider : { &leftKnob, &fader, &rightKnob })
    {
        attachments.attachSlider (*slider);
        slider->setMouseDragSensitivity (slider == &fader ? faderTravelPixels : knobTravelPixels);
    }
    fader.makeFader();
}

// Both panels are a knob, a fader and a knob side by side, with buttons under the knobs.
struct BandLayout
{
    explicit BandLayout (Area panel)
    {
        const auto splitUnderKnob = [] (Area column)
        {
            cutTop (column, 0.1281f);
            const auto knob = cutTop (column, 0.476f);
            return std::pair (knob, column);
        };

        auto rest = panel;
        cutLeft (rest, 0.0741f);
        std::tie (leftKnob, leftButtons) = splitUnderKnob (cutLeft (rest, 0.33f));
        leftButtons = cutLeft (leftButtons, 0.953f);

        cutLeft (rest, 0.036f);
        fader = cutLeft (rest, 0.345f);
        cutTop (fader, 0.124f);
        cutBottom (fader, 0.045f);

        rest.removeFromRight (share (panel.getWidth(), 0.025f));
        std::tie (rightKnob, rightButtons) =
            splitUnderKnob (rest.removeFromRight (share (panel.getWidth(), 0.339f)));
        cutTop (rightButtons, 0.1f);
    }

    void placeSliders (juce::Slider& left, juce::Slider& middle, juce::Slider& right) const
    {
        left.setBounds (leftKnob);
        middle.setBounds (fader);
        right.setBounds (rightKnob);
    }

    Area leftKnob, leftButtons, fader, rightKnob, rightButtons;
};

void stack (Area column, juce::Button& top, juce::Button& middle, juce::Button& bottom, float bottomShare)
{
    top.setBounds (cutTop (column, 0.31f));
    middle.setBounds (cutTop (column, 0.46f));
    bottom.setBounds (cutTop (column, bottomShare));
}
} // namespace

LeftTouchControls::LeftTouchControls (ParameterState& state, int band)
    : gainKnob (ofBand (family::gain, band), sliderName::gain),
      spreadKnob (ofBand (family::spread, band), sliderName::spread),
      dryWetSlider (ofBand (family::dryWetSpread, band), sliderName::dryWetSpread), attachments (state)
{
    setUpSliders (attachments, gainKnob, dryWetSlider, spreadKnob);
    attachments.attachButton (gainOnButton, ofBand (family::gainOn, band));
    attachments.attachRadioGroup ({ { mode1Button, ofBand (family::mode1, band) },
                                    { mode2Button, ofBand (family::mode2, band) },
                                    { mode3Button, ofBand (family::mode3, band) } });

    addAndShow (*this, { &dryWetSlider, &spreadKnob, &gainKnob, &gainOnButton, &mode1Button, &mode2Button,
                         &mode3Button });

    gainOnButton.addListener (this);
    followGainOn();
}

void LeftTouchControls::followGainOn()
{
    gainKnob.setEnabled (gainOnButton.getToggleState());
}

void LeftTouchControls::resized()
{
    BandLayout layout (getLocalBounds());
    layout.placeSliders (gainKnob, dryWetSlider, spreadKnob);
    gainOnButton.setBounds (cutBottom (layout.leftButtons, 0.967f));
    stack (cutLeft (layout.rightButtons, 0.87f), mode1Button, mode2Button, mode3Button, 0.9f);
}

RightTouchControls::RightTouchControls (ParameterState& state, int band)
    : widthKnob (ofBand (family::width, band), sliderName::width),
      limiterKnob (ofBand (family::correlationTarget, band), sliderName::limiter),
      depthSlider (ofBand (family::depth, band), sliderName::depth), attachments (state)
{
    setUpSliders (attachments, widthKnob, depthSlider, limiterKnob);
    attachments.attachRadioGroup ({ { times1Button, ofBand (family::offMultiply, band) },
                                    { times2Button, ofBand (family::multiply, band) } });
    attachments.attachButton (limitButton, ofBand (family::limit, band));
    attachments.attachRadioGroup (
        { { safeButton, ofBand (family::modeS, band) }, { continuousButton, ofBand (family::modeC, band) } });

    addAndShow (*this, { &depthSlider, &widthKnob, &limiterKnob, &times1Button, &times2Button, &safeButton,
                         &limitButton, &continuousButton });

    limitButton.addListener (this);
    followLimit();
}

void RightTouchControls::followLimit()
{
    const bool on = limitButton.getToggleState();
    continuousButton.setEnabled (on);
    safeButton.setEnabled (on);
    limiterKnob.setEnabled (on);
}

void RightTouchControls::resized()
{
    BandLayout layout (getLocalBounds());
    layout.placeSliders (widthKnob, depthSlider, limiterKnob);

    auto multipliers = cutBottom (layout.leftButtons, 0.94f);
    times1Button.setBounds (cutTop (multipliers, 0.5f));
    times2Button.setBounds (cutTop (multipliers, 0.81f));
    stack (cutLeft (layout.rightButtons, 0.85f), safeButton, limitButton, continuousButton, 0.85f);
}
} // namespace orvanthelium
