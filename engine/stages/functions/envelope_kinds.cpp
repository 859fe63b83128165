// The ways in which raw values become the one value that is published.
#include "engine/stages/functions/envelope_kinds.h"

#include "engine/runtime/numbers/levels.h"
#include "engine/stages/controls/named_table.h"

#include <cstdint>

namespace vorlan
{
namespace
{
using Input = const EnvelopeInput&;
using Reads = EnvelopeKindEntry::Reads;

// The coefficient of a one-pole filter with that time constant.
double decayFactor (double seconds, double rate)
{
    return std::exp (-1 / (seconds * rate));
}

double decayOfSeconds (Input input)
{
    return decayFactor (input.value[0], input.rate) - 0.5;
}

double decayOfKiloseconds (Input input)
{
    return decayFactor (input.value[0] * 1000, input.rate) - 0.5;
}

double sumOfDecays (Input input)
{
    return decayFactor (input.second[0] * 1000, input.rate) + decayFactor (input.value[0] * 1000, input.rate)
           - 0.5;
}

// The array's first value is no point of the curve. A position that no 32-bit index holds reads the start.
double interpolated (Input input)
{
    const auto points = input.value.subspan (1);
    const auto position = (input.a * 1e8) / (1 / input.b);
    const auto whole = std::floor (position);
    if (! (whole >= 0 && whole <= std::numeric_limits<std::int32_t>::max()))
        return points.front();

    const auto index = std::size_t (whole);
    if (index + 1 >= points.size())
        return points.back();
    return points[index] + (points[index + 1] - points[index]) * (position - whole);
}

double signedValue (Input input)
{
    return input.value[0];
}

double magnitude (Input input)
{
    return std::abs (input.value[0]);
}

double magnitudeUpToOne (Input input)
{
    return std::min (magnitude (input), 1.0);
}

constexpr EnvelopeKindEntry kinds[] = {
    { "RSINGLE", "Raw 1 value envelope", Reads::oneValue, decayOfSeconds },
    { "RMULTI", "Raw multi value envelope", Reads::wholeArray, interpolated },
    { "first(c)", "First value c", Reads::oneValue, magnitudeUpToOne },
    { "RSINGLE(ks)", "Raw 1 value envelope ks", Reads::oneValue, decayOfKiloseconds },
    { "RSINGLEADD(ks)", "Raw 1+2 value envelope ks", Reads::bothInputs, sumOfDecays },
    { "first(c)unbound", "First value c unbound", Reads::oneValue, magnitude },
    { "first(c)bipolar", "First value c bipolar", Reads::oneValue, signedValue },
};
} // namespace

bool EnvelopeKindEntry::canEvaluate (const EnvelopeInput& input) const
{
    if (reads == Reads::wholeArray)
        return input.value.size() >= 2;
    return ! input.value.empty() && (reads == Reads::oneValue || ! input.second.empty());
}

double EnvelopeKindEntry::evaluate (const EnvelopeInput& input) const
{
    const auto result = formula (input);
    return flushSubnormal (input.unbounded ? result : std::clamp (result, -1.0, 1.0));
}

std::span<const EnvelopeKindEntry> EnvelopeKindTable::entries()
{
    return kinds;
}

const EnvelopeKindEntry& EnvelopeKindTable::find (std::string_view key)
{
    return findByKey (kinds, key);
}
} // namespace vorlan
