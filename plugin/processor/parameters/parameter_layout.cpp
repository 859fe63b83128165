// The parameters that the host sees: their order, ranges, defaults and texts, and how a typed value is read.
#include "plugin/processor/parameters/parameter_layout.h"

#include "plugin/processor/parameters/parameter_ids.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <variant>

namespace orvanthelium
{
namespace
{
struct Switch
{
    bool initial;
};

struct Number
{
    float start, end, step, initial;
    juce::String (*text) (float, int) = nullptr;
};

struct BandCount
{
    int initial;
};

using Kind = std::variant<Switch, Number, BandCount>;

// What a text sets a parameter to. Whatever is no number counts as 0.
float typedValue (const juce::String& text, float lowest, float highest)
{
    return float (std::clamp<double> (typedNumber (text).value_or (0), lowest, highest));
}

std::unique_ptr<juce::RangedAudioParameter> makeParameter (const juce::String& id, Switch kind)
{
    return std::make_unique<juce::AudioParameterBool> (id, id, kind.initial);
}

std::unique_ptr<juce::RangedAudioParameter> makeParameter (const juce::String& id, Number kind)
{
    return std::make_unique<juce::AudioParameterFloat> (
        id, id, juce::NormalisableRange<float> (kind.start, kind.end, kind.step), kind.initial,
        juce::AudioParameterFloatAttributes()
            .withStringFromValueFunction (kind.text)
            .withValueFromStringFunction ([kind] (const juce::String& text)
                                          { return typedValue (text, kind.start, kind.end); }));
}

std::unique_ptr<juce::RangedAudioParameter> makeParameter (const juce::String& id, BandCount kind)
{
    return std::make_unique<juce::AudioParameterChoice> (
        id, id, juce::StringArray { "1.0", "2.0", "3.0", "4.0" }, kind.initial - 1,
        juce::AudioParameterChoiceAttributes().withValueFromStringFunction (
            [] (const juce::String& text) { return int (typedValue (text, 1, 4)) - 1; }));
}

// One parameter, or the same one for each band.
struct Row
{
    Row (ParameterIndex index, Kind kindOfIt) : indices { index }, kind (kindOfIt) {}
    Row (const BandFamily& bands, Kind kindOfEach) : indices (bands.begin(), bands.end()), kind (kindOfEach)
    {
    }

    std::vector<ParameterIndex> indices;
    Kind kind;
};

// Hosts list the parameters in this order. A new one goes last, since Ardour saves automation by a
// parameter's place. `balance` and `lookahead` do nothing, and stay for old projects.
std::vector<Row> layoutRows()
{
    using enum ParameterIndex;
    constexpr Switch on { true }, off { false };

    return {
        { powerOn, on },
        { sideView, off },
        { msView, on },
        { preAmpOn, off },
        { preAmpHQOn, off },
        { truePhase, off },
        { gainIn, Number { -12, 12, 0.1f, 0 } },
        { family::gain, Number { -6, 6, 0.1f, 0 } },
        { family::width, Number { 0, 200, 1, 100 } },
        { family::depth, Number { 0, 100, 0.1f, 0 } },
        { family::bypass, off },
        { family::mute, off },
        { family::solo, off },
        { family::multiply, off },
        { family::offMultiply, on },
        { lowMidCrossoverFreq, Number { 20, 20000, 1, 200 } },
        { midHighCrossoverFreq, Number { 20, 20000, 1, 1000 } },
        { highCrossoverFreq, Number { 20, 20000, 1, 10000 } },
        { family::spread, Number { 0, 40, 0.01f, 0 } },
        { family::dryWetSpread, Number { 0, 100, 0.1f, 100 } },
        { family::correlationTarget, Number { 0, 100, 0.01f, 50, correlationTargetValueText } },
        { gainOut, Number { -12, 12, 0.1f, 0 } },
        { bands, BandCount { 3 } },
        { family::limit, off },
        { family::balance, Number { -6, 6, 0.1f, 0, balanceValueText } },
        { midSolo, off },
        { sideSolo, off },
        { lookahead, off },
        { family::mode1, off },
        { family::mode2, on },
        { family::mode3, off },
        { family::modeS, on },
        { family::modeC, off },
        { linearPhase, off },
        { family::gainOn, off },
    };
}

// Whether a number counts thousands, by the text behind it.
bool isInThousands (juce::String::CharPointerType text)
{
    while (! (text.isEmpty() || text.isLetterOrDigit())) // typeset text has other blanks than a keyboard
        ++text;
    auto end = text;
    while (end.isLetter())
        ++end;
    return juce::StringArray ("k", "kHz", "kilo", "kilohertz").contains (juce::String (text, end), true);
}
} // namespace

juce::AudioProcessorValueTreeState::ParameterLayout createParameterLayout()
{
    juce::AudioProcessorValueTreeState::ParameterLayout layout;
    for (const auto& row : layoutRows())
        for (const auto index : row.indices)
            layout.add (
                std::visit ([&] (auto kind) { return makeParameter (parameterId (index), kind); }, row.kind));
    return layout;
}

std::optional<double> typedNumber (const juce::String& text)
{
    constexpr juce::juce_wchar minusSign = 0x2212; // that of typeset text; a keyboard's is a hyphen

    const auto typed = text.replaceCharacter (',', '.').replaceCharacter (minusSign, '-').trimStart();
    const bool isNegative = typed.startsWithChar ('-'), hasSign = isNegative || typed.startsWithChar ('+');
    const auto digits = typed.substring (hasSign ? 1 : 0).trimStart();
    if (! juce::CharacterFunctions::isDigit (digits[digits.startsWithChar ('.') ? 1 : 0]))
        return std::nullopt;

    auto end = digits.getCharPointer();
    double number = juce::CharacterFunctions::readDoubleValue (end);
    if (isInThousands (end))
        number *= 1000;

    // JUCE reads "0e999" as infinity on Linux and as 0 on Windows, so the exponent is looked at by itself.
    const auto exponent =
        juce::String (digits.getCharPointer(), end).fromFirstOccurrenceOf ("e", false, true);
    if (exponent.getDoubleValue() > std::numeric_limits<double>::max_exponent10 || ! std::isfinite (number))
        return std::nullopt;

    return isNegative ? -number : number;
}

juce::String balanceValueText (float decibels, int)
{
    return juce::String (decibels, 1) + " dB ";
}

juce::String correlationTargetValueText (float target, int)
{
    if (target < 10.0f)
        return "0" + juce::String (target, 1);
    return target > 99.99f ? juce::String (target) : juce::String (target, 1);
}
} // namespace orvanthelium
