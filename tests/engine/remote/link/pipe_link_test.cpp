// The packets on a pipe, and how a client and a server come to their own.
#include "engine/remote/link/pipe_link.h"

#include "tests/engine/remote/link/linked_pair.h"
#include "tests/engine/remote/support/wire_bytes.h"
#include "tests/support/mutation_fuzzer.h"

#include <gtest/gtest.h>

namespace vorlan
{
namespace
{
using namespace test;
using platform::Deadline;
using platform::StreamKind;

const Deadline kNever (platform::kWaitForever);

// The length counts the twelve bytes of the header as well: one byte of payload gives 13, none
// gives 12.
std::string packet (int code, const std::string& payload)
{
    return "VOSV" + wire::bytesOf (int (payload.size()) + 12) + wire::bytesOf (code) + payload;
}

// The name fills a fixed field of 64 bytes, padded with zeros or cut, which makes 76 bytes with
// the header.
std::string hello (std::string name)
{
    name.resize (64);
    return packet (10, name);
}

// Stands in for a pipe: the test puts the incoming bytes in unread and finds what went out in
// sent. Reading past the end gives 0, which stands for the end of the stream.
struct MemoryStream final : platform::Stream
{
    bool connect (const platform::StreamAddress&, const Deadline&) override { return false; }
    void close() noexcept override {}

    bool send (std::span<const char> bytes, const Deadline&) override
    {
        // Each call keeps an entry of its own, so a test sees where one packet ends and the next
        // begins.
        sent.emplace_back (bytes.begin(), bytes.end());
        return true;
    }

    std::size_t receive (std::span<char> room, const Deadline&) override
    {
        const auto count = unread.copy (room.data(), std::min (room.size(), bytesPerRead));
        unread.erase (0, count);
        return count;
    }

    std::string unread;
    // Caps what one receive hands out, so that headers and payloads arrive in pieces.
    std::size_t bytesPerRead = 1;
    std::vector<std::string> sent;
};

std::string unpacked (const std::string& bytes, std::size_t bytesPerRead)
{
    auto stream = std::make_unique<MemoryStream>();
    stream->unread = bytes;
    stream->bytesPerRead = bytesPerRead;
    PipePackets packets (std::move (stream));

    // The room is smaller than the longest payload of 8192 bytes, so one packet has to be handed
    // out over several calls.
    std::string all, room (3000, ' ');
    while (const auto count = packets.receive (room, kNever))
        all.append (room, 0, count);
    // Once it has given 0, it must keep giving 0, even with unread bytes behind the bad packet.
    return packets.receive (room, kNever) == 0 ? all : "it went on";
}

std::string nameOf (std::int32_t number)
{
    return "VORLANSERVER_" + std::to_string (number);
}

// A bare listener without the link's own code, which lets a test play the other side. It is null
// when the name is already in use.
std::unique_ptr<platform::StreamListener> plainPipe (const std::string& name)
{
    auto pipe = platform::StreamListener::open (StreamKind::namedPipe);
    return pipe->bind ({ .name = name }) && pipe->listen (4) ? std::move (pipe) : nullptr;
}

// The call lasts as long as the stream that is returned, so a caller who should stay connected
// must be kept.
std::unique_ptr<platform::Stream> plainCall (const std::string& name, const std::string& firstBytes)
{
    auto stream = platform::Stream::open (StreamKind::namedPipe);
    const Deadline deadline (kPatienceMilliseconds);
    EXPECT_TRUE (stream->connect ({ .name = name }, deadline)
                 && (firstBytes.empty() || stream->send (firstBytes, deadline)));
    return stream;
}

std::string nextBytes (platform::Stream& stream)
{
    std::string room (200, ' ');
    return room.substr (0, stream.receive (room, Deadline (kPatienceMilliseconds)));
}

TEST (PipePackets, cutsBlocksIntoPacketsOf8192Bytes)
{
    auto stream = std::make_unique<MemoryStream>();
    // Taken before the move, which leaves the pointer null. The stream itself stays where it is,
    // so the reference holds while packets lives.
    const auto& sent = stream->sent;
    PipePackets packets (std::move (stream));

    // One byte more than fits: 8192 less the header leaves 8180. The first packet has code 11
    // because more of the block follows, and the last has 12. An empty block still makes a packet,
    // a bare header.
    const auto text = countingText (8181);
    EXPECT_TRUE (packets.send (text, kNever) && packets.send ({}, kNever));
    EXPECT_TRUE (sent
                 == (std::vector { packet (11, text.substr (0, 8180)), packet (12, text.substr (8180)),
                                   wire::fromHex ("564f5356 0c000000 0c000000") }));
}

TEST (PipePackets, joinsPayloadsUntilALengthIsImpossible)
{
    // A reader takes more than a sender makes: 8192 bytes of payload, a length of 8204. The empty
    // packet before it must not look like the end of the stream.
    const auto longest = countingText (8192);
    const auto good = packet (11, "ab") + packet (12, "") + packet (12, longest);

    // One byte at a time, pieces that split the header, and everything at once.
    for (const std::size_t bytesPerRead : { 1, 5, 100'000 })
    {
        EXPECT_TRUE (unpacked (good + good, bytesPerRead) == "ab" + longest + "ab" + longest);
        // One less than a header, one more than the longest packet, and a negative length. What
        // came before is still delivered, and the good packets behind it are never reached.
        for (const int length : { 11, 8205, -12 })
            EXPECT_EQ (
                unpacked (packet (12, "a") + "VOSV" + wire::bytesOf (length) + wire::bytesOf (12) + good,
                          bytesPerRead),
                "a");
    }
}

TEST (PipePackets, survivesDamagedPacketsAndHellos)
{
    fuzz ({ { hello (nameOf (12)), hello (nameOf (3)) + packet (11, countingText (8180)) + packet (12, "x") },
            { "VOSV", wire::bytesOf (8204), wire::bytesOf (12), "..\\", "/", std::string (60, '7') },
            2000 },
          [] (const std::string& input)
          {
              // How the stream happens to be cut must not change what is read, not even for
              // damaged input.
              const auto payload = unpacked (input, 100'000);
              EXPECT_TRUE (payload == unpacked (input, 7));

              // Zeroed first, as a short payload fills only the beginning.
              PipeHello first {};
              payload.copy (first.data(), first.size());
              // A name that is accepted is the prefix of 13 characters with nothing but digits
              // behind it, so no path can be smuggled in by way of a hello.
              if (const auto name = pipeNameIn (first))
              {
                  EXPECT_EQ (name->substr (0, 13), "VORLANSERVER_");
                  EXPECT_TRUE (
                      std::ranges::all_of (name->substr (13), [] (char c) { return c >= '0' && c <= '9'; }));
              }
          });
}

TEST (PipeLink, aClientNamesAFreePipeOfItsOwnAndTalksThere)
{
    const auto number = 2'000'000 + platform::processId();
    const auto server = plainPipe (nameOf (number));

    // The lowest number is in use: by this test, or else by somebody else.
    const auto taken = plainPipe (nameOf (0));

    const auto client = openEndpoint (LinkTransport::namedPipe);
    // Connecting runs beside the test because it needs the server's call back, which the test
    // itself makes further down.
    auto done = std::async (std::launch::async,
                            [&] { return client->connect (number, ".") && sendText (*client, "abc"); });

    const auto call = server->accept (Deadline (kPatienceMilliseconds));
    ASSERT_NE (call, nullptr);
    const auto heard = nextBytes (*call);
    // Twelve bytes of header and the 64 of the name field.
    ASSERT_EQ (heard.size(), 76u);
    // Reading as a C string stops at the first padding zero. Building the hello again from that
    // name then checks the header and the padding together.
    const std::string name = heard.c_str() + 12;
    EXPECT_EQ (heard, hello (name));
    EXPECT_TRUE (name.starts_with ("VORLANSERVER_") && (taken == nullptr || name != nameOf (0))) << name;

    // The server's part: it calls the pipe that the client named, and from then on the client
    // talks there and no longer on the first pipe.
    const auto own = plainCall (name, "");
    EXPECT_EQ (nextBytes (*own), packet (12, "abc"));
    EXPECT_TRUE (done.get());
    // An endpoint that is already connected refuses a second connect.
    EXPECT_FALSE (client->connect (number, "."));
}

TEST (PipeLink, aClientWithoutAServerDoesNotWait)
{
    const Deadline soon (kPatienceMilliseconds / 2);
    // The endpoint itself would have twenty seconds. A pipe that does not exist must be reported
    // well before that.
    EXPECT_FALSE (openEndpoint (LinkTransport::namedPipe)->connect (2'000'000 + platform::processId(), "."));
    EXPECT_GT (soon.millisecondsLeft(), 0);
}

TEST (PipeLink, aServerOpensOnlyPrivatePipesAndWaitsForNoCaller)
{
    const auto listener = listenOn (LinkTransport::namedPipe);
    const auto serverName = nameOf (listener->localPort());
    // Digits after the server's name still make a private name. With "foreign" in front, it no
    // longer begins with the prefix.
    const auto goodName = serverName + "0000", foreignName = "foreign" + serverName;
    const auto good = plainPipe (goodName), foreign = plainPipe (foreignName);

    std::vector<std::unique_ptr<platform::Stream>> callers;
    // One caller says nothing, one sends 40 of its 76 bytes, one names a foreign pipe, one hides a
    // path behind a good name, and one names the server's own pipe.
    for (const auto& bytes : { std::string(), hello (goodName).substr (0, 40), hello (foreignName),
                               hello (goodName + "\\..\\" + foreignName), hello (serverName) })
        callers.push_back (plainCall (serverName, bytes));
    plainCall (serverName, ""); // It leaves at once.

    listener->setDeadline (Deadline (100));
    // None of the six may become a session, nor keep accept past its deadline. The zero deadline
    // below then looks, without waiting, whether the foreign pipe was called.
    EXPECT_EQ (listener->accept(), nullptr);
    EXPECT_EQ (foreign->accept (Deadline (0)), nullptr);

    // The missing 36 bytes complete the second caller's hello. The listener must have kept the
    // first 40 across the accept that ran out of time.
    callers[1]->send (hello (goodName).substr (40), kNever);
    listener->setDeadline (Deadline (kPatienceMilliseconds));
    const auto session = listener->accept();
    ASSERT_NE (session, nullptr);
    EXPECT_TRUE (sendText (*session, "abc"));
    EXPECT_EQ (nextBytes (*good->accept (Deadline (kPatienceMilliseconds))), packet (12, "abc"));
}

TEST (PipeLink, moreClientsAtOnceThanTheBacklogEachGetTheirOwn)
{
    // Six times the backlog, so most clients find the queue full at first and must still get
    // through.
    constexpr int kClients = 12;
    const auto listener = listenOn (LinkTransport::namedPipe, 2);

    std::vector<std::future<std::string>> answers;
    for (int i = 0; i < kClients; ++i)
        answers.push_back (std::async (std::launch::async,
                                       [port = listener->localPort(), i]
                                       {
                                           // Results are ignored on the way, because a failure
                                           // anywhere shows in the answer that is returned.
                                           const auto client = openEndpoint (LinkTransport::namedPipe);
                                           client->connect (port, ".");
                                           sendText (*client, std::string (1, char ('a' + i)));
                                           return readText (*client, 1);
                                       }));

    for (int i = 0; i < kClients; ++i)
    {
        // Sessions come in any order. Each sends back the letter it hears, so a client that got
        // another's session would read a wrong letter. The session ends right after its answer,
        // which must still arrive.
        const auto session = listener->accept();
        ASSERT_NE (session, nullptr);
        sendText (*session, readText (*session, 1));
    }
    for (int i = 0; i < kClients; ++i)
        EXPECT_EQ (answers[i].get(), std::string (1, char ('a' + i)));
}
} // namespace
} // namespace vorlan
