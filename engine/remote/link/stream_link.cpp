// The carrier for TCP and local sockets.
#include "engine/remote/link/stream_link.h"

#include "engine/documents/keywords/constant_texts.h"

namespace vorlan
{
namespace
{
using platform::StreamAddress;
using platform::StreamKind;

StreamAddress localSocketOf (std::int32_t port)
{
    return { .name = std::string (texts::localSocketPrefix) + std::to_string (port) };
}
} // namespace

std::unique_ptr<StreamLink> StreamLink::open (StreamKind kind)
{
    auto stream = platform::Stream::open (kind);
    return stream != nullptr ? std::make_unique<StreamLink> (kind, std::move (stream)) : nullptr;
}

StreamLink::StreamLink (StreamKind streamKind, std::unique_ptr<platform::Stream> opened) : kind (streamKind)
{
    stream.replace (std::move (opened));
}

bool StreamLink::send (std::span<const char> bytes, const platform::Deadline& deadline)
{
    auto* open = stream.get();
    return open != nullptr && open->send (bytes, deadline);
}

std::size_t StreamLink::receive (std::span<char> room, const platform::Deadline& deadline)
{
    auto* open = stream.get();
    return open != nullptr ? open->receive (room, deadline) : 0;
}

void StreamLink::close() noexcept
{
    stream.close();
    listener.close();
}

bool StreamLink::connect (std::int32_t port, std::string_view host, const platform::Deadline& deadline)
{
    auto* open = stream.get();
    if (open == nullptr)
        return false;
    if (kind == StreamKind::localSocket)
        return open->connect (localSocketOf (port), deadline);

    const auto address = platform::parseIpAddress (host, port);
    return address && open->connect ({ .ip = *address }, deadline);
}

std::optional<std::int32_t> StreamLink::bind (std::int32_t port)
{
    stream.take();
    auto* open = listener.replace (platform::StreamListener::open (kind));
    if (open == nullptr)
        return std::nullopt;
    if (kind == StreamKind::localSocket)
        return open->bind (localSocketOf (port)) ? std::optional (port) : std::nullopt;

    if ((port == 0 || platform::isPort (port)) && open->bind ({ .ip = { .port = std::uint16_t (port) } }))
        return open->port();
    return std::nullopt;
}

bool StreamLink::listen (int backlog)
{
    auto* open = listener.get();
    return open != nullptr && open->listen (backlog);
}

std::unique_ptr<LinkCarrier> StreamLink::accept (const platform::Deadline& deadline)
{
    auto* open = listener.get();
    auto accepted = open != nullptr ? open->accept (deadline) : nullptr;
    return accepted != nullptr ? std::make_unique<StreamLink> (kind, std::move (accepted)) : nullptr;
}
} // namespace vorlan
