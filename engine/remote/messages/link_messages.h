// The messages of a link. A message is its fields, one after the other; the request code in front of it says
// which message it is.
//
// A call is a RequestHeader and an argument message. A get is answered by the same message with its value
// filled in and then an AckMessage, a set by the AckMessage alone. A block or a registration comes back
// without one. Neither an attach nor a close is answered, and a close is a header alone.
#pragma once

#include "engine/remote/messages/link_field.h"
#include "engine/remote/messages/request_codes.h"
#include "engine/variables/variable_address.h"

#include <tuple>

namespace vorlan
{
struct RequestHeader
{
    ScalarField<RequestCode> code;

    auto fields() { return std::tie (code); }
};

struct AckMessage
{
    static constexpr std::int32_t kSuccess = 1313;

    ScalarField<std::int32_t> status;

    auto fields() { return std::tie (status); }
};

template <typename T>
struct ValueMessage
{
    ValueMessage() = default;

    ValueMessage (std::int32_t variable, VariableAddress where)
        : id (variable), hasRange (where.pair.has_value()), rangeFirst (where.pair ? where.pair->first : 0),
          rangeSecond (where.pair ? where.pair->second : 0), instance (where.instance)
    {
    }

    VariableAddress address() const
    {
        const auto pair = IndexPair { rangeFirst.get(), rangeSecond.get() };
        return { hasRange.get() ? std::optional (pair) : std::nullopt, instance.get() };
    }

    ScalarField<std::int32_t> id;
    FieldFor<T> value;
    ScalarField<bool> hasRange;
    ScalarField<std::int32_t> rangeFirst, rangeSecond;
    ScalarField<std::int16_t> instance;

    auto fields() { return std::tie (id, value, hasRange, rangeFirst, rangeSecond, instance); }
};

template <typename T>
struct ArrayMessage
{
    ScalarField<std::int32_t> id, entryCount;
    ScalarField<std::int16_t> instance;
    LinkField selection, values, firstKeys, secondKeys; // of bytes, T, int32 and int32

    auto fields() { return std::tie (id, entryCount, instance, selection, values, firstKeys, secondKeys); }
};

struct ChunkMessage
{
    ScalarField<std::int32_t> length;
    LinkField chunk;
    ScalarField<bool> flag; // "lazy" for getck, "delayed" for setck

    auto fields() { return std::tie (length, chunk, flag); }
};

struct AudioBlockMessage
{
    static constexpr int kChannels = 4, kStereo = 2;

    // In a stereo block each of the other two channels carries a single sample without a meaning.
    int travellingChannels() const { return channels.get() > kStereo ? kChannels : kStereo; }
    std::size_t sampleBytes() const { return doublePrecision.get() ? sizeof (double) : sizeof (float); }

    ScalarField<std::int32_t> frames;
    ScalarField<bool> replace;
    ScalarField<std::int16_t> hostWord;
    ScalarField<double> tempo;
    ScalarField<bool> doublePrecision;
    ScalarField<std::int16_t> channels, inputChannels;
    std::array<LinkField, kChannels> samples;

    auto fields()
    {
        return std::tie (frames, replace, hostWord, tempo, doublePrecision, channels, inputChannels,
                         samples[0], samples[1], samples[2], samples[3]);
    }
};

struct RegisterMessage
{
    ScalarField<std::int32_t> instanceIndex;
    TextField folder, fileName; // of a configuration

    auto fields() { return std::tie (instanceIndex, folder, fileName); }
};

struct FileMessage
{
    TextField path;
    ScalarField<std::int32_t> size;
    LinkField content;

    auto fields() { return std::tie (path, size, content); }
};

using TextValueMessage = ValueMessage<CoreString>;
using IntValueMessage = ValueMessage<std::int32_t>;
using BoolValueMessage = ValueMessage<bool>;
using ShortValueMessage = ValueMessage<std::int16_t>;
using LongValueMessage = ValueMessage<std::int32_t>;
using DoubleValueMessage = ValueMessage<double>;
using VoidCallMessage = ValueMessage<bool>;
using IntArrayMessage = ArrayMessage<std::int32_t>;
using BoolArrayMessage = ArrayMessage<std::uint8_t>;
using DoubleArrayMessage = ArrayMessage<double>;
using ShortArrayMessage = ArrayMessage<std::int16_t>;

template <typename Message>
concept LinkMessage = requires (Message message)
{
    message.fields();
};

template <LinkMessage Message>
std::size_t wireSizeOf (Message& message)
{
    return std::apply ([] (auto&... field) { return ((sizeof (std::int32_t) + field.size()) + ...); },
                       message.fields());
}
} // namespace vorlan
