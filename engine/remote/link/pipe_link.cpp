// The carrier for named pipes.
#include "engine/remote/link/pipe_link.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
namespace
{
using platform::Deadline;
using platform::StreamKind;

constexpr int kConnectTries = 10;
constexpr std::int32_t kMostPrivatePipes = 4096;

constexpr int kHelloMilliseconds = 5000;
constexpr int kHelloPollMilliseconds = 2;
constexpr std::size_t kMostCallers = 256;

std::string pipeNameOf (std::int32_t number)
{
    return std::string (texts::serverPipeName) + std::to_string (number);
}

std::unique_ptr<PipePackets> unconnectedPipe()
{
    auto pipe = platform::Stream::open (StreamKind::namedPipe);
    return pipe != nullptr ? std::make_unique<PipePackets> (std::move (pipe)) : nullptr;
}
} // namespace

std::optional<std::string> pipeNameIn (const PipeHello& hello)
{
    const auto name = upToZero ({ hello.data(), hello.size() });
    const auto prefix = texts::serverPipeName;
    if (name.starts_with (prefix) && name.size() > prefix.size()
        && name.find_first_not_of ("0123456789", prefix.size()) == name.npos)
        return std::string (name);
    return std::nullopt;
}

bool PipeServer::send (std::span<const char> bytes, const Deadline& deadline)
{
    auto* connected = packets.get();
    return connected != nullptr && connected->send (bytes, deadline);
}

std::size_t PipeServer::receive (std::span<char> room, const Deadline& deadline)
{
    auto* connected = packets.get();
    return connected != nullptr ? connected->receive (room, deadline) : 0;
}

void PipeServer::close() noexcept
{
    packets.close();
    listener.close();
}

bool PipeServer::connect (std::int32_t port, std::string_view, const Deadline& deadline)
{
    if (port < 0 || packets.get() != nullptr || listener.get() != nullptr)
        return false;

    for (int tries = 0; tries < kConnectTries; ++tries)
    {
        auto connected = callServer (port, deadline);
        packets.take();
        listener.take();

        if (connected != nullptr)
            return packets.replace (std::make_unique<PipePackets> (std::move (connected))) != nullptr;
        if (deadline.millisecondsLeft() == 0)
            break;
    }
    return false;
}

// Opens the server's pipe first: without a server, the private pipe might get the server's name.
std::unique_ptr<platform::Stream> PipeServer::callServer (std::int32_t port, const Deadline& deadline)
{
    auto* server = packets.replace (unconnectedPipe());
    if (server == nullptr || ! server->openPipe (pipeNameOf (port), deadline))
        return nullptr;

    const auto name = createPrivatePipe();
    auto* privatePipe = listener.get();
    return name && privatePipe != nullptr && server->sendHello (*name, deadline)
               ? privatePipe->accept (deadline)
               : nullptr;
}

std::optional<std::string> PipeServer::createPrivatePipe()
{
    for (std::int32_t number = 0; number < kMostPrivatePipes && ! listener.isClosed(); ++number)
    {
        auto* pipe = listener.replace (platform::StreamListener::open (StreamKind::namedPipe));
        if (pipe == nullptr)
            break;

        auto name = pipeNameOf (number);
        if (pipe->bind ({ .name = name }) && pipe->listen (platform::StreamListener::kOnePeerOnly))
            return name;
    }
    return std::nullopt;
}

// The name is taken only by `listen`.
std::optional<std::int32_t> PipeServer::bind (std::int32_t port)
{
    if (port < 0)
        return std::nullopt;

    ownName = pipeNameOf (port);
    return port;
}

bool PipeServer::listen (int backlog)
{
    auto* pipe = listener.replace (platform::StreamListener::open (StreamKind::namedPipe));
    if (pipe != nullptr && ! ownName.empty() && pipe->bind ({ .name = ownName })
        && pipe->listen (std::max (backlog, 1)))
        return true;

    listener.take();
    return false;
}

std::unique_ptr<LinkCarrier> PipeServer::accept (const Deadline& deadline)
{
    while (auto* pipe = listener.get())
    {
        if (auto connected = hearCallers())
            return connected;

        const bool polls = ! callers.empty();
        const auto wait = polls ? earlierOf (deadline, kHelloPollMilliseconds) : deadline;
        if (auto stream = pipe->accept (wait))
        {
            if (callers.size() == kMostCallers)
                callers.pop_front();
            callers.push_back (
                { std::make_unique<PipePackets> (std::move (stream)), Deadline (kHelloMilliseconds) });
        }
        else if (! polls || deadline.millisecondsLeft() == 0)
            break;
        else
        {
            // A process that has run out of descriptors fails at once.
            platform::sleepMilliseconds (wait.millisecondsLeft());
        }
    }
    return nullptr;
}

std::unique_ptr<LinkCarrier> PipeServer::hearCallers()
{
    std::erase_if (callers, [] (const Caller& caller) { return caller.patience.millisecondsLeft() == 0; });

    for (auto caller = callers.begin(); caller != callers.end();)
    {
        caller->heard +=
            caller->packets->receive (std::span (caller->hello).subspan (caller->heard), Deadline (0));
        if (caller->heard < caller->hello.size())
        {
            ++caller;
            continue;
        }

        auto connected = answer (caller->hello);
        caller = callers.erase (caller);
        if (connected != nullptr)
            return connected;
    }
    return nullptr;
}

// A client makes its private pipe before it sends the name, so opening it needs no wait.
std::unique_ptr<LinkCarrier> PipeServer::answer (const PipeHello& hello) const
{
    const auto name = pipeNameIn (hello);
    auto pipe = name && *name != ownName ? unconnectedPipe() : nullptr;
    return pipe != nullptr && pipe->openPipe (*name, Deadline (0)) ? std::move (pipe) : nullptr;
}
} // namespace vorlan
