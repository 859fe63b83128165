// Round trips to a server whose engine does nothing, beside a bare echo of as many bytes.
#include "bench/support/goal.h"
#include "engine/remote/client/remote_engine.h"
#include "engine/remote/server/listener_pair.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <thread>
#include <unistd.h>

namespace
{
using namespace vorlan;

// Times calls and audio blocks sent over loopback TCP to an engine that does no work, so that what
// remains is the cost of the link. All clients share one server in this process, whose make
// returns a new engine at each call. The yardstick is a plain pair of connected sockets, with a
// thread that sends a reply for each request. Client and echo offer the same roundTrip and
// hasFailed, so one template measures both. The goals divide their times, under names that must
// match the registrations.
struct IdleEngine final : EngineVariables, ServedInstance
{
    bool getbb (BoolId, VariableAddress) override { return false; }
    void setbb (BoolId, bool, VariableAddress) override {}
    double getbd (DoubleId, VariableAddress) override { return 0; }
    void setbd (DoubleId, double, VariableAddress) override {}
    std::int32_t getbl (LongId, VariableAddress) override { return 0; }
    void setbl (LongId, std::int32_t, VariableAddress) override {}
    std::int32_t getbi (IntId, VariableAddress) override { return 0; }
    void setbi (IntId, std::int32_t, VariableAddress) override {}
    std::int16_t getbh (ShortId, VariableAddress) override { return 0; }
    void setbh (ShortId, std::int16_t, VariableAddress) override {}
    CoreString getbs (TextId, VariableAddress) override { return ""; }
    void setbs (TextId, const CoreString&, VariableAddress) override {}
    void setbv (CommandId, VariableAddress) override {}
    void getab (BoolId, PropertyArrays&, std::int16_t) override {}
    CoreString getck (bool, bool) override { return ""; }
    void setck (std::string_view, bool) override {}
    void process (const AudioCall&) override {}

    EngineVariables* variables() override { return this; }
    const void* address() const override { return this; }
};

struct IdleServer final : InstanceMaker
{
    CoreRef<ServedInstance> make (std::string_view, InstanceOptions) override
    {
        return CoreRef<IdleEngine>::make();
    }

    ServerListenerPair listeners { {}, *this };
};

// With 0 frames a round trip is one getbl.
class Client
{
public:
    explicit Client (int blockFrames) : frames (blockFrames), samples (blockFrames)
    {
        // Built once, by the first client, even when 32 threads arrive together; it then lives
        // until the process exits.
        static IdleServer server;
        engine.connectToServer ("127.0.0.1", server.listeners.listeners().front().port, {});
    }

    void roundTrip() { frames == 0 ? ask() : play(); }
    void ask() { engine.getbl (LongId::latency); }
    bool hasFailed() const { return ! engine.isConnected() || engine.isBroken(); }

private:
    void play()
    {
        // One buffer serves as both channels, in and out, so the output of a block becomes the
        // input of the next.
        void* const channels[] { samples.data(), samples.data() };
        engine.process ({ .inputs = channels, .outputs = channels, .frames = frames });
    }

    const int frames;
    std::vector<float> samples;
    RemoteEngine engine;
};

// Blocking sockets, and a thread at a session's priority.
class Echo
{
public:
    // 64 frames make 78 + 2 * 4 * 64 = 590 bytes out and 584 back. With 0 frames the reply, 51
    // bytes, is the longer one, so the buffer takes the larger of the two sizes.
    explicit Echo (int frames)
        : requestBytes (frames == 0 ? 49 : 78 + 2 * sizeof (float) * frames),
          replyBytes (frames == 0 ? 51 : requestBytes - 6), bytes (std::max (requestBytes, replyBytes))
    {
        // Port 0 lets the system pick a free one; getsockname then writes it into address, where
        // connect finds it.
        sockaddr_in address { AF_INET, 0, { htonl (INADDR_LOOPBACK) }, {} };
        auto* const anyAddress = reinterpret_cast<sockaddr*> (&address);
        socklen_t size = sizeof address;

        const int listener = socket (AF_INET, SOCK_STREAM, 0), on = 1;
        // The connection can be made before accept is called, as the kernel completes the
        // handshake for a listening socket. That lets one thread do both.
        failed = bind (listener, anyAddress, size) != 0 || listen (listener, 1) != 0
                 || getsockname (listener, anyAddress, &size) != 0 || connect (near, anyAddress, size) != 0;
        // After a failure the thread gets -1, its first recv fails and it ends.
        const int far = failed ? -1 : accept (listener, nullptr, nullptr);
        close (listener);

        // Otherwise small messages could be held back until earlier ones are acknowledged, and
        // that wait would be timed as well.
        for (const int end : { near, far })
            setsockopt (end, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        // The thread works in its own copy of the buffer, so the two ends never write to the same
        // memory.
        answering = std::jthread ([this, far, room = bytes]() mutable { answer (far, room.data()); });
    }

    // Closing this end makes the thread's recv return 0 and its loop end. It must precede the
    // join, which happens when answering is destroyed after this body.
    ~Echo() { close (near); }

    void roundTrip()
    {
        send (near, bytes.data(), requestBytes, MSG_NOSIGNAL);
        failed |= recv (near, bytes.data(), replyBytes, MSG_WAITALL) <= 0;
    }

    bool hasFailed() const { return failed; }

private:
    void answer (int far, char* room) const
    {
        platform::setThreadPriority (platform::currentThreadId(), ThreadPriority::timeCritical);
        while (recv (far, room, requestBytes, MSG_WAITALL) > 0)
            send (far, room, replyBytes, MSG_NOSIGNAL);
        close (far);
    }

    const std::size_t requestBytes, replyBytes;
    std::vector<char> bytes;
    const int near = socket (AF_INET, SOCK_STREAM, 0);
    bool failed = false;
    // Declared last, so that it is joined before the members its thread reads are destroyed.
    std::jthread answering;
};

template <typename Link>
void measure (benchmark::State& state, Link& link)
{
    for (auto _ : state)
        link.roundTrip();
    if (link.hasFailed())
        state.SkipWithError ("the link has failed");
}

template <typename Link>
void roundTrips (benchmark::State& state)
{
    Link link (int (state.range (0)));
    measure (state, link);
}

void blocksBesideCalls (benchmark::State& state)
{
    Client client (512);
    // Declared after client, so it is stopped and joined before client goes. Until then both
    // threads use the one engine.
    const std::jthread asking (
        [&] (std::stop_token stop)
        {
            while (! stop.stop_requested())
                client.ask();
        });
    measure (state, client);
}

void usualRuns (benchmark::internal::Benchmark* runs)
{
    runs->UseRealTime()->Repetitions (7)->MinTime (0.1)->Unit (benchmark::kMicrosecond);
}

// A round trip takes half as long again or more, depending on which cores its two ends are given. With many
// short runs, echo and client both meet the best placing.
void shortRuns (benchmark::internal::Benchmark* runs)
{
    runs->UseRealTime()->Repetitions (70)->MinTime (0.01)->Unit (benchmark::kMicrosecond);
}

BENCHMARK (roundTrips<Echo>)->Name ("echo")->Arg (0)->Arg (64)->Arg (512)->Apply (shortRuns);
BENCHMARK (roundTrips<Client>)->Name ("client")->Arg (0)->Arg (64)->Arg (512)->Apply (shortRuns);
BENCHMARK (blocksBesideCalls)->Apply (shortRuns);
BENCHMARK (roundTrips<Echo>)->Name ("manyEchoes")->Arg (512)->Threads (32)->Apply (usualRuns);
BENCHMARK (roundTrips<Client>)->Name ("manyClients")->Arg (512)->Threads (32)->Apply (usualRuns);

bench::Goal::Figure ratio (std::string first, std::string second)
{
    return [=] (const auto& run) { return run.seconds (first) / run.seconds (second); };
}

using bench::Bound;

const bench::Goal oneCall ("one getbl, against a bare echo", Bound::atMost, 1.5, "times",
                           ratio ("client/0", "echo/0"));
const bench::Goal shortBlock ("a block of 64 frames, against a bare echo", Bound::atMost, 1.5, "times",
                              ratio ("client/64", "echo/64"));
const bench::Goal longBlock ("a block of 512 frames, against a bare echo", Bound::atMost, 1.5, "times",
                             ratio ("client/512", "echo/512"));
const bench::Goal busyCalls ("512 frames beside a stream of calls, against a bare echo", Bound::atMost, 2,
                             "times", ratio ("blocksBesideCalls", "echo/512"));
// The quotient is turned round here: echoes of 60 us against clients of 100 us give 0.6, the
// lowest share allowed.
const bench::Goal manyClients ("32 clients on one server, against 32 echoes", Bound::atLeast, 0.6,
                               "of their blocks", ratio ("manyEchoes/512", "manyClients/512"));
} // namespace
