// The ways in which a raw node or a RAWFUN turns raw values into the one value that it publishes.
#pragma once

#include <span>
#include <string_view>

namespace vorlan
{
struct EnvelopeInput
{
    double a = 0, b = 0;                 // 0 to 1; together the position that "RMULTI" reads
    std::span<const double> value = {};  // all kinds but "RMULTI" read only the first
    std::span<const double> second = {}; // "RSINGLEADD(ks)" reads the first
    double rate = 0;                     // samples per second
    bool unbounded = false;
};

struct EnvelopeKindEntry
{
    enum class Reads
    {
        oneValue,
        bothInputs,
        wholeArray
    };

    std::string_view key, name;
    Reads reads;
    double (*formula) (const EnvelopeInput&);

    bool single() const { return reads != Reads::wholeArray; }

    // Whether the input holds all that this kind reads.
    bool canEvaluate (const EnvelopeInput& input) const;

    // Only for an input that `canEvaluate` accepts. Within -1 to 1 unless it is unbounded; NaN passes.
    double evaluate (const EnvelopeInput& input) const;
};

// One for all programs. Everything here may run on any thread, the audio thread too.
struct EnvelopeKindTable
{
    static std::span<const EnvelopeKindEntry> entries();

    // "RSINGLE" for a key that no kind has.
    static const EnvelopeKindEntry& find (std::string_view key);
};
} // namespace vorlan
