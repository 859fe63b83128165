// Real servers that find each other. They take the machine's own address, so they run only in a network
// namespace, where that is the loopback: the test starts itself again in one.
#include "engine/remote/client/remote_engine.h"
#include "engine/remote/ring/ring_node.h"
#include "tests/engine/remote/support/loopback_server.h"
#include "tests/tools/engine/server_process.h"

#include <arpa/inet.h>
#include <ifaddrs.h>

namespace test
{
namespace
{
using namespace vorlan;

constexpr const char* kInsideMark = "RING_TEST_IN_NAMESPACE";

struct Outcome
{
    int exitCode;
    std::string output;
};

Outcome runInNamespace (const std::vector<std::string>& program)
{
    const std::string script = R"(PATH=$PATH:/usr/sbin:/sbin exec unshare --map-root-user --net --uts )"
                               R"(sh -c 'ip link set lo up && hostname localhost && exec "$@"' sh "$@")";
    std::vector<std::string> command { "/bin/sh", "-c", "(" + script + ") > \"$0\" 2>&1" };

    const TemporaryFolder folder;
    command.push_back (folder.path ("output"));
    command.insert (command.end(), program.begin(), program.end());
    const int exitCode = ChildProcess (command).wait();
    return { exitCode, folder.read ("output") };
}

bool hasOnlyTheLoopback()
{
    ifaddrs* first = nullptr;
    bool only = getifaddrs (&first) == 0;
    for (const auto* each = first; each != nullptr; each = each->ifa_next)
        if (each->ifa_addr != nullptr && each->ifa_addr->sa_family == AF_INET)
            only &= ntohl (reinterpret_cast<sockaddr_in*> (each->ifa_addr)->sin_addr.s_addr) >> 24 == 127;
    freeifaddrs (first);
    return only;
}

struct RingProcess : ServerProcess
{
    RingProcess (const ContentCopy& content, const std::string& name)
        : ServerProcess (ENGINE_PROGRAM, content,
                         "<V4DISCOVERYSERVERADDRESS>$1.255.255.255</V4DISCOVERYSERVERADDRESS>"
                         "<V4DISCOVERYSERVERPORT>17600</V4DISCOVERYSERVERPORT>"
                         "<V4DISCOVERYPERIOD>50</V4DISCOVERYPERIOD>"
                         "<V4DISCOVERYREPLICATION>2</V4DISCOVERYREPLICATION>"
                         "<V4DISCOVERYNEXTSERVERPORT>-1</V4DISCOVERYNEXTSERVERPORT>"
                         "<V4DISCOVERYSERVERNAME>"
                             + name + "</V4DISCOVERYSERVERNAME>")
    {
        EXPECT_TRUE (client.connect ("127.0.0.1", std::stoi (port))) << firstLine;
    }

    // Such as "A 127.0.0.1:40000", for each node.
    std::vector<std::string> ring()
    {
        std::vector<std::string> nodes;
        for (const auto& node : readRingDocument (client.getbs (TextId::serverRing)))
            nodes.push_back (node.key() + ' ' + node.payload.text());
        return nodes;
    }

    std::string as (const std::string& key) const { return key + " 127.0.0.1:" + port; }
    std::string nextPort() { return std::to_string (client.getbi (IntId::nextServerPort)); }

    RemoteEngine client;
};

void meetAndOutliveOne()
{
    ASSERT_TRUE (hasOnlyTheLoopback());
    ASSERT_EQ (resolveHostAddress ("0"), "127.0.0.1");

    const ContentCopy content;
    RingProcess c (content, "C"), a (content, "A"), b (content, "B");
    std::vector all { a.as ("A"), b.as ("B"), c.as ("C") };
    ASSERT_TRUE (becomesTrue ([&] { return a.ring() == all && b.ring() == all && c.ring() == all; }));
    EXPECT_EQ (a.nextPort(), b.port);
    EXPECT_EQ (b.nextPort(), c.port);
    EXPECT_EQ (c.nextPort(), a.port);

    // The newcomer starts after B's end, so it learns of B only from the others' pushes.
    b.kill();
    RingProcess d (content, "D");
    all.push_back (d.as ("D"));
    EXPECT_TRUE (becomesTrue ([&] { return a.ring() == all && c.ring() == all && d.ring() == all; }));

    for (auto* server : { &a, &c, &d })
    {
        server->write ("quit\n");
        EXPECT_EQ (server->wait(), 0);
    }
}

TEST (RingProcesses, findEachOtherAndGoOnWhenOneIsKilled)
{
    if (std::getenv (kInsideMark) != nullptr)
        return meetAndOutliveOne();

    if (const auto trial = runInNamespace ({ "true" }); trial.exitCode != 0)
        GTEST_SKIP() << "No network namespace can be made here: " << trial.output;

    const auto inside = runInNamespace ({ "env", std::string (kInsideMark) + "=1",
                                          std::filesystem::read_symlink ("/proc/self/exe").string(),
                                          "--gtest_filter=RingProcesses.*" });
    EXPECT_EQ (inside.exitCode, 0) << inside.output;
    EXPECT_NE (inside.output.find ("[  PASSED  ] 1 test"), std::string::npos) << inside.output;
}
} // namespace
} // namespace test
