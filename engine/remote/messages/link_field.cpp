// The fields of a link's messages.
#include "engine/remote/messages/link_field.h"

#include <optional>

namespace vorlan
{
namespace
{
using Scrap = std::array<char, 1024>;

void sendLength (CoreSckt& endpoint, std::size_t length)
{
    const auto onTheWire = std::int32_t (length);
    endpoint.write (&onTheWire, sizeof onTheWire);
}

std::optional<std::size_t> receiveLength (CoreSckt& endpoint)
{
    std::int32_t length = 0;
    if (! endpoint.readExact (&length, sizeof length) || length < 0 || std::size_t (length) > kMostFieldBytes)
        return {};
    return std::size_t (length);
}

bool skip (CoreSckt& endpoint, std::size_t count)
{
    for (Scrap scrap; count > 0; count -= std::min (count, scrap.size()))
        if (! endpoint.readExact (scrap.data(), std::min (count, scrap.size())))
            return false;
    return true;
}
} // namespace

void LinkField::reserve (std::size_t count)
{
    if (count > storage.size())
        storage.resize (count);
}

void LinkField::assign (const void* source, std::size_t count)
{
    reserve (count);
    std::copy_n (static_cast<const char*> (source), count, storage.data());
    length = count;
}

void LinkField::assignZeros (std::size_t count)
{
    reserve (count);
    std::fill_n (storage.data(), count, 0);
    length = count;
}

void LinkField::overwrite (const void* source, std::size_t count)
{
    assignZeros (length);
    std::copy_n (static_cast<const char*> (source), std::min (count, length), storage.data());
}

void LinkField::send (CoreSckt& endpoint) const
{
    sendLength (endpoint, length);
    if (length > 0)
        endpoint.write (storage.data(), length);
}

bool LinkField::receive (CoreSckt& endpoint, Excess excess)
{
    length = 0;
    const auto announced = receiveLength (endpoint);
    if (! announced)
        return false;

    // The storage doubles only as bytes arrive, so a peer can't make it grow by announcing a long field.
    constexpr std::size_t firstStep = 16 << 10;
    const auto kept = excess == Excess::stored ? *announced : std::min (*announced, storage.size());
    while (length < kept)
    {
        reserve (std::min (kept, std::max (firstStep, 2 * length)));
        const auto end = std::min (kept, storage.size());
        if (! endpoint.readExact (storage.data() + length, end - length))
            return false;
        length = end;
    }
    return skip (endpoint, *announced - kept);
}

void TextField::replace (std::string_view text)
{
    assignZeros (text.size() + 1);
    text.copy (data(), text.size());
}

void NumberField::send (CoreSckt& endpoint) const
{
    static constexpr Scrap zeros {};

    sendLength (endpoint, length);
    auto sent = std::min (length, storage.size());
    endpoint.write (storage.data(), sent);
    for (; sent < length; sent += zeros.size())
        endpoint.write (zeros.data(), std::min (length - sent, zeros.size()));
}

bool NumberField::receive (CoreSckt& endpoint, Excess)
{
    storage = {};
    const auto announced = receiveLength (endpoint);
    if (! announced)
        return false;

    length = *announced;
    const auto kept = std::min (length, storage.size());
    return (kept == 0 || endpoint.readExact (storage.data(), kept)) && skip (endpoint, length - kept);
}
} // namespace vorlan
