// The packets in which a link's bytes travel through a pipe.
#include "engine/remote/link/pipe_packets.h"

#include <utility>

namespace vorlan
{
bool PipePackets::openPipe (const std::string& name, const platform::Deadline& deadline)
{
    return pipe->connect ({ .name = name }, deadline);
}

bool PipePackets::send (std::span<const char> bytes, const platform::Deadline& deadline)
{
    const auto sendFragment = [&] (std::span<const char> fragment, bool isLast)
    { return sendPacket (isLast ? Code::lastFragment : Code::fragment, fragment, deadline); };

    return sendInFragments<Header> (bytes, sendFragment);
}

bool PipePackets::sendHello (std::string_view pipeName, const platform::Deadline& deadline)
{
    PipeHello hello {};
    pipeName.copy (hello.data(), hello.size() - 1);
    return sendPacket (Code::hello, hello, deadline);
}

bool PipePackets::sendPacket (Code code, std::span<const char> payload, const platform::Deadline& deadline)
{
    return pipe->send (assemblePacket (outgoing, Header { .code = code }, payload), deadline);
}

// Looks for bytes at least once, even with an expired deadline. After that the deadline also ends a flood of
// empty packets.
std::size_t PipePackets::receive (std::span<char> room, const platform::Deadline& deadline)
{
    for (bool hasLooked = false;; hasLooked = true)
    {
        const auto count = unpack (room);
        if (count > 0 || room.empty() || isOutOfStep || (hasLooked && deadline.millisecondsLeft() == 0))
            return count;

        // What is left is the beginning of a header.
        std::memmove (raw.data(), raw.data() + rawStart, rawEnd - rawStart);
        rawEnd -= std::exchange (rawStart, 0);

        const auto arrived = pipe->receive (std::span (raw).subspan (rawEnd), deadline);
        if (arrived == 0)
            return 0;
        rawEnd += arrived;
    }
}

std::size_t PipePackets::unpack (std::span<char> room)
{
    std::size_t count = 0;
    while (count < room.size() && rawStart < rawEnd && ! isOutOfStep)
        if (payloadLeft > 0)
        {
            const auto piece = std::min ({ payloadLeft, rawEnd - rawStart, room.size() - count });
            std::copy_n (raw.data() + rawStart, piece, room.data() + count);
            rawStart += piece;
            payloadLeft -= piece;
            count += piece;
        }
        else if (Header header; rawEnd - rawStart >= sizeof header)
        {
            std::memcpy (&header, raw.data() + rawStart, sizeof header);
            rawStart += sizeof header;
            isOutOfStep = ! hasSoundLength (header);
            payloadLeft = header.common.length - sizeof header;
        }
        else
            break;
    return count;
}
} // namespace vorlan
