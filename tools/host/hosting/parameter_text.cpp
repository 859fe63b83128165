// Checks typed values, since a module silently clamps them or reads nonsense as 0.
#include "tools/host/hosting/parameter_text.h"

#include "tools/host/failure.h"

#include <charconv>
#include <optional>

namespace host
{
namespace
{
constexpr int longestText = 128;

juce::String textAt (const juce::AudioProcessorParameter& parameter, float normalised)
{
    return parameter.getText (normalised, longestText).trim();
}

float stepValue (const juce::AudioProcessorParameter& parameter, int step)
{
    return float (step) / float (parameter.getNumSteps() - 1);
}

std::optional<double> toNumber (const juce::String& text)
{
    const auto digits = text.substring (text.startsWithChar ('+') ? 1 : 0).toStdString();
    const auto* end = digits.data() + digits.size();
    double number = 0;
    const auto result = std::from_chars (digits.data(), end, number);
    return result.ec == std::errc() && result.ptr == end ? std::optional (number) : std::nullopt;
}

// Finds the step that a text names. Besides the step's own text, the text may be a number: that of the step's
// text ("3" for "3.0"), or the step's position if its text is no number ("1" for "On").
std::optional<float> parseStep (const juce::AudioProcessorParameter& parameter, const juce::String& text)
{
    for (int step = 0; step < parameter.getNumSteps(); ++step)
    {
        const auto stepText = textAt (parameter, stepValue (parameter, step));
        if (text.equalsIgnoreCase (stepText) || toNumber (text) == toNumber (stepText).value_or (step))
            return stepValue (parameter, step);
    }
    return std::nullopt;
}

std::optional<float> parseNumber (const juce::AudioProcessorParameter& parameter, const juce::String& text)
{
    const auto number = toNumber (text);
    if (number >= textAt (parameter, 0).getDoubleValue() && number <= textAt (parameter, 1).getDoubleValue())
        return parameter.getValueForText (text);
    return std::nullopt;
}
} // namespace

juce::String describeRange (const juce::AudioProcessorParameter& parameter)
{
    if (! parameter.isDiscrete())
        return textAt (parameter, 0) + " to " + textAt (parameter, 1);

    juce::StringArray steps;
    for (int step = 0; step < parameter.getNumSteps(); ++step)
        steps.add (textAt (parameter, stepValue (parameter, step)));
    return steps.joinIntoString (", ");
}

float parseValue (const juce::AudioProcessorParameter& parameter, const juce::String& text)
{
    if (const auto value =
            parameter.isDiscrete() ? parseStep (parameter, text) : parseNumber (parameter, text))
        return *value;
    throw Failure (parameter.getName (longestText) + " takes " + describeRange (parameter) + ", not "
                   + text.quoted());
}
} // namespace host
