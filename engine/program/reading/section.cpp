// A view of one section of a program document.
#include "engine/program/reading/section.h"

#include "engine/program/times.h"
#include "engine/runtime/numbers/foreign_numbers.h"
#include "engine/runtime/numbers/levels.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
std::optional<double> ifFinite (double value)
{
    return std::isfinite (value) ? std::optional (value) : std::nullopt;
}
} // namespace

EngineVector<Section> Section::children (std::string_view key) const
{
    EngineVector<Section> found;
    if (node != nullptr)
        for (const auto& candidate : node->children())
            if (! candidate->isValue() && candidate->isCalled (key))
                found.emplace_back (candidate.get());
    return found;
}

std::optional<CoreString> Section::findText (std::string_view key) const
{
    return has (key) ? std::optional (node->getText (key)) : std::nullopt;
}

CoreString Section::text (std::string_view key, std::string_view fallback) const
{
    return node != nullptr ? node->getTextOr (key, fallback) : CoreString (fallback);
}

std::optional<double> Section::findNumber (std::string_view key) const
{
    return node != nullptr ? ifFinite (node->getDoubleOr (key, std::numeric_limits<double>::infinity()))
                           : std::nullopt;
}

std::optional<double> Section::findGain (std::string_view key) const
{
    const auto decibels = findNumber (key);
    return decibels ? ifFinite (dbToGain (*decibels)) : std::nullopt;
}

int Section::integer (std::string_view key, int fallback) const
{
    return saturatedInteger (number (key, fallback));
}

std::int16_t Section::shortInteger (std::string_view key, int fallback) const
{
    return saturatedInteger<std::int16_t> (number (key, fallback));
}

int Section::time (std::string_view key, int rate) const
{
    return timeToSamples (number (key), rate);
}

SampledTime Section::savedTime (std::string_view key, int rate, int fallback) const
{
    const auto microseconds = findNumber (key);
    SampledTime time (microseconds ? savedTimeToSamples (*microseconds, rate) : fallback, rate);
    time.storedMicroseconds = microseconds.value_or (0);
    return time;
}

CoreString Section::filePath (std::string_view folder, std::string_view nameKey) const
{
    return replaceChar (CoreString (folder).append (text (keyword::filePath)).append (text (nameKey)), '\\',
                        '/');
}
} // namespace vorlan
