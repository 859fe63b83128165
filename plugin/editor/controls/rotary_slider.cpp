// The class of every knob and fader, drawn by the look-and-feel. A knob also has a box for typing a value,
// which parameter_layout.cpp reads.
#include "plugin/editor/controls/rotary_slider.h"

#include "plugin/processor/parameters/parameter_layout.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

namespace orvanthelium
{
namespace
{
constexpr float wheelStep = 0.05f; // which JUCE turns into 0.75 % of the range

// One notch of a mouse's wheel, as JUCE reports it. Touchpads on Windows report far smaller parts.
#if JUCE_WINDOWS
constexpr float wheelNotch = 60.0f / 256;
#else
constexpr float wheelNotch = 50.0f / 256;
#endif

// As shares of the knob's width and height: wide enough to type six characters.
std::optional<juce::Point<float>> valueBoxSize (ParameterIndex parameter)
{
    struct Row
    {
        std::span<const ParameterIndex> parameters;
        juce::Point<float> size;
    };

    static constexpr std::array mainGains { ParameterIndex::gainIn, ParameterIndex::gainOut };
    static constexpr Row rows[] { { mainGains, { 0.42f, 0.25f } },
                                  { family::gain, { 0.94f, 0.28f } },
                                  { family::spread, { 0.85f, 0.28f } },
                                  { family::width, { 0.94f, 0.28f } },
                                  { family::correlationTarget, { 0.85f, 0.28f } } };

    for (const auto& row : rows)
        if (std::ranges::find (row.parameters, parameter) != row.parameters.end())
            return row.size;

    return std::nullopt;
}
} // namespace

RotarySliderWithLabels::RotarySliderWithLabels (ParameterIndex parameterToShow, const juce::String& name)
    : Slider (RotaryHorizontalVerticalDrag, NoTextBox), parameter (parameterToShow)
{
    setName (name);
    setVelocityModeParameters (1, 1, 0, false); // without JUCE's fine tuning, which ignores a slow hand
    closeValueBox();
    addMouseListener (&exitWatcher, true);
}

void RotarySliderWithLabels::makeFader()
{
    setSliderStyle (LinearVertical);
    setSliderSnapsToMousePosition (false);
}

void RotarySliderWithLabels::setValueAsGesture (double value)
{
    const ScopedDragNotification gesture (*this);
    setValue (value, juce::sendNotificationSync);
}

void RotarySliderWithLabels::openValueBox()
{
    const auto size = valueBoxSize (parameter);
    if (! size)
        return;

    setTextBoxStyle (TextBoxBelow, false, int (float (getWidth()) * size->x),
                     int (float (getHeight()) * size->y));
    showTextBox();
}

void RotarySliderWithLabels::closeValueBox()
{
    hideTextBox (false);
    setTextBoxStyle (NoTextBox, false, 0, 0);
}

// A text that doesn't begin with a number changes nothing: the box may hold some of the host's keys and close
// with the window, where nobody would see a 0.
double RotarySliderWithLabels::getValueFromText (const juce::String& text)
{
    return typedNumber (text) ? Slider::getValueFromText (text) : getValue();
}

void RotarySliderWithLabels::labelTextChanged (juce::Label* label)
{
    setValueAsGesture (getValueFromText (label->getText()));
    closeValueBox();
}

void RotarySliderWithLabels::editorHidden (juce::Label* label, juce::TextEditor&)
{
    // The label itself is calling, and closing the box destroys it: so that waits for the next message.
    juce::MessageManager::callAsync (
        [this, box = SafePointer (label)]
        {
            if (box != nullptr)
                closeValueBox();
        });
}

void RotarySliderWithLabels::paint (juce::Graphics& g)
{
    constexpr int top = 19, margin = 28;
    constexpr auto pi = juce::MathConstants<float>::pi;

    const int size = std::min (getHeight() - top, getWidth()) - margin;
    getLookAndFeel().drawRotarySlider (g, getWidth() / 2 - size / 2, top, size, size,
                                       float (valueToProportionOfLength (getValue())), 1.25f * pi, 2.75f * pi,
                                       *this);
}

void RotarySliderWithLabels::mouseEnter (const juce::MouseEvent&)
{
    hovered = true;
    if (! exitWatcher.mouseStayedOnKnob)
        closeValueBox();
}

void RotarySliderWithLabels::mouseExit (const juce::MouseEvent&)
{
    hovered = false;
}

void RotarySliderWithLabels::ExitWatcher::mouseExit (const juce::MouseEvent& event)
{
    mouseStayedOnKnob = knob.getLocalBounds().contains (event.getEventRelativeTo (&knob).getPosition());
}

void RotarySliderWithLabels::mouseDown (const juce::MouseEvent& event)
{
    closeValueBox(); // JUCE's slider would drop what has been typed

    const float range = float (getMouseDragSensitivity());
    const float below = range * float (valueToProportionOfLength (getValue()));
    wayToEnds = { -below, range - below };
    dragged = 0;
    lastDragPosition = event.position;
    Slider::mouseDown (event.withNewPosition (juce::Point<float>()));
}

// JUCE's slider is told how far to turn, not where the mouse is, so Ctrl may come and go without a jump.
void RotarySliderWithLabels::mouseDrag (const juce::MouseEvent& event)
{
    constexpr float fineShare = 1.0f / 7;

    const auto moved = event.position - lastDragPosition;
    const float way = (isRotary() ? moved.x : 0) - moved.y;
    lastDragPosition = event.position;

    // The way back from past an end would be seven times as long.
    dragged = event.mods.isCtrlDown() ? wayToEnds.clipValue (dragged) + way * fineShare : dragged + way;
    Slider::mouseDrag (event.withNewPosition (juce::Point (0.0f, -dragged)));
}

void RotarySliderWithLabels::mouseDoubleClick (const juce::MouseEvent& event)
{
    if (! isEnabled())
        return;

    if (event.mods.isLeftButtonDown())
        openValueBox();
    if (event.mods.isRightButtonDown())
        setValueAsGesture (getDoubleClickReturnValue());
}

void RotarySliderWithLabels::mouseWheelMove (const juce::MouseEvent& event,
                                             const juce::MouseWheelDetails& wheel)
{
    // A turn back begins anew. So does a movement sideways, in which a finger also strays up and down.
    if (wheelWay * wheel.deltaY < 0 || std::abs (wheel.deltaX) > std::abs (wheelWay))
        wheelWay = 0;

    wheelWay += wheel.deltaY;
    if (std::abs (wheelWay) < wheelNotch)
        return;

    auto oneStep = wheel;
    oneStep.deltaY = wheelWay > 0 ? wheelStep : -wheelStep;
    wheelWay = std::fmod (wheelWay, wheelNotch);
    Slider::mouseWheelMove (event, oneStep);
}
} // namespace orvanthelium
