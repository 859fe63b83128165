// What all parts of a container are made with: little-endian numbers, the checksum, and compression.
#pragma once

#include "engine/runtime/memory/engine_allocator.h"
#include "engine/storage/shared_bytes.h"

#include <bit>
#include <cstring>

namespace vorlan
{
static_assert (std::endian::native == std::endian::little);

template <std::unsigned_integral Number>
void appendNumber (EngineBytes& bytes, Number number)
{
    bytes.append (reinterpret_cast<const char*> (&number), sizeof (number));
}

// Without a bounds check.
template <std::unsigned_integral Number>
Number numberAt (std::string_view bytes, std::size_t offset)
{
    Number number;
    std::memcpy (&number, bytes.data() + offset, sizeof (number));
    return number;
}

std::uint32_t checksumOf (std::string_view bytes);

// Appends the compressed form if that is shorter, else the plain bytes, and returns what it has appended.
std::string_view appendShorterForm (EngineBytes& bytes, std::string_view plain);

// By how much `appendShorterForm` makes the buffer grow while it works.
std::size_t roomToCompress (std::size_t plainSize);

// Nothing when the bytes are damaged or don't make exactly that size. A size that so few bytes cannot make is
// refused before memory is taken.
std::optional<SharedBytes> uncompress (const CoreRef<CorePool>& pool, std::string_view stored,
                                       std::uint32_t plainSize);
} // namespace vorlan
