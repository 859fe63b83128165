// The fields of a link's messages. Each travels as its length in bytes, an int32, and then its bytes.
#pragma once

#include "engine/remote/link/link_endpoint.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <vector>

namespace vorlan
{
static_assert (std::endian::native == std::endian::little, "numbers travel as they lie in memory");

// A peer that announces a longer field is not believed.
inline constexpr std::size_t kMostFieldBytes = 64 << 20;

// What a receive does with bytes for which there is no room yet.
enum class Excess
{
    stored,
    dropped // for the audio thread
};

// Reads a value from the first bytes. Missing bytes count as zeros.
template <typename T>
T valueIn (std::string_view bytes)
{
    if constexpr (std::same_as<T, bool>)
        return valueIn<std::uint8_t> (bytes) != 0;
    else
    {
        std::array<char, sizeof (T)> whole {};
        bytes.copy (whole.data(), whole.size());
        return std::bit_cast<T> (whole);
    }
}

// Any number of bytes: a text, a chunk, the elements of an array, samples. Its storage only grows.
class LinkField
{
public:
    std::size_t size() const { return length; }
    char* data() { return storage.data(); } // aligned for any number
    std::string_view bytes() const { return { storage.data(), length }; }

    void reserve (std::size_t count);
    void assign (const void* source, std::size_t count);
    void assignZeros (std::size_t count);

    // The field keeps its length: the bytes are cut to it, or zeros follow them.
    void overwrite (const void* source, std::size_t count);

    // Copies as many whole elements as both have room for.
    template <typename T>
    void copyTo (std::span<T> elements) const
    {
        if (const auto count = std::min (elements.size(), length / sizeof (T)); count > 0)
            std::memcpy (elements.data(), storage.data(), count * sizeof (T));
    }

    template <typename T>
    void assign (const std::vector<T>& elements)
    {
        assign (elements.data(), elements.size() * sizeof (T));
    }

    void send (CoreSckt& endpoint) const;
    bool receive (CoreSckt& endpoint, Excess excess);

private:
    std::vector<char> storage;
    std::size_t length = 0;
};

// A text and its terminator.
class TextField : public LinkField
{
public:
    TextField() { replace (""); }

    CoreString get() const { return upToZero (bytes()); }

    // Zero bytes within the text travel too.
    void replace (std::string_view text);
};

// The bytes of one number. It never allocates: what a peer sends beyond the widest number is dropped.
class NumberField
{
public:
    std::size_t size() const { return length; }

    void send (CoreSckt& endpoint) const;
    bool receive (CoreSckt& endpoint, Excess excess);

protected:
    explicit NumberField (std::size_t width) : length (width) {}

    std::array<char, sizeof (double)> storage {};
    std::size_t length;
};

template <typename T>
class ScalarField : public NumberField
{
public:
    ScalarField (T value = {}) : NumberField (sizeof (T)) { replace (value); }

    T get() const { return valueIn<T> ({ storage.data(), sizeof (T) }); }

    // A field that was received keeps the length that arrived.
    void replace (T value)
    {
        storage = {};
        std::memcpy (storage.data(), &value, sizeof (T));
    }
};

template <typename T>
using FieldFor = std::conditional_t<std::same_as<T, CoreString>, TextField, ScalarField<T>>;
} // namespace vorlan
