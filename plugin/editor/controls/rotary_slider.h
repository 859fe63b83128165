// The class of every knob and fader, drawn by the look-and-feel. A knob also has a box for typing a value,
// which parameter_layout.cpp reads.
#pragma once

#include "plugin/processor/parameters/parameter_ids.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace orvanthelium
{
// A slider's name tells the look-and-feel how to draw it.
namespace sliderName
{
inline constexpr const char* inputGain = "Input Gain";
inline constexpr const char* outputGain = "Output Gain";
inline constexpr const char* gain = "Gain";
inline constexpr const char* spread = "Spread";
inline constexpr const char* width = "Width";
inline constexpr const char* limiter = "Limiter";
inline constexpr const char* dryWetSpread = "DryWetSpread";
inline constexpr const char* depth = "Depth";
} // namespace sliderName

// A left double-click opens a knob's value box, a right one restores the parameter's default. With Ctrl held,
// a drag moves the value a seventh as far.
class RotarySliderWithLabels : public juce::Slider, public juce::Label::Listener
{
public:
    // A knob, dragged up or to the right. It follows its parameter once it is attached.
    RotarySliderWithLabels (ParameterIndex, const juce::String& name);

    void makeFader();

    // As one gesture, so that a host which is writing automation records it.
    void setValueAsGesture (double value);

    // Takes what has been typed.
    void closeValueBox();

    bool isValueBoxShown() const { return getTextBoxHeight() != 0; }
    bool isHovered() const { return hovered; }

    void paint (juce::Graphics&) override;
    void mouseEnter (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    double getValueFromText (const juce::String&) override;

    // Destroys the label.
    void labelTextChanged (juce::Label*) override;

    // Runs however an edit ends.
    void editorHidden (juce::Label*, juce::TextEditor&) override;

    const ParameterIndex parameter;

private:
    // JUCE calls the knob's mouseEnter also when the mouse comes from the value box within the knob, which
    // must not close the box.
    struct ExitWatcher : juce::MouseListener
    {
        explicit ExitWatcher (juce::Component& knobToWatch) : knob (knobToWatch) {}
        void mouseExit (const juce::MouseEvent&) override;

        juce::Component& knob;
        bool mouseStayedOnKnob = false;
    };

    void openValueBox();

    ExitWatcher exitWatcher { *this };
    bool hovered = false;
    float wheelWay = 0; // since the last step

    // In pixels, up or to the right, from where the drag began.
    float dragged = 0;
    juce::Range<float> wayToEnds;
    juce::Point<float> lastDragPosition;
};
} // namespace orvanthelium
