// The console program as a server, in a process of its own, and the configurations of its clients.
#pragma once

#include "platform/network/stream.h"
#include "tests/engine/instance/shipped/shipped_content.h"
#include "tests/support/child_process.h"

#include <gtest/gtest.h>

namespace test
{
inline std::string serverKeys (std::string_view address, std::string_view port)
{
    return "<V4SERVERADDRESS>" + std::string (address) + "</V4SERVERADDRESS><V4SERVERPORT>"
           + std::string (port) + "</V4SERVERPORT>";
}

// It listens when its constructor returns: without keys, on a TCP port of the system's choice.
struct ServerProcess : ChildProcess
{
    ServerProcess (const std::string& program, const ContentCopy& content, std::string_view keys = {})
        : ChildProcess (commandFor (program, content, keys)), firstLine (readLine()),
          port (firstLine.substr (firstLine.rfind (' ') + 1))
    {
    }

    static std::vector<std::string> commandFor (const std::string& program, const ContentCopy& content,
                                                std::string_view keys)
    {
        content.writeConfiguration ("Server.XML", keys);
        return { program, content.path(), "--configuration", "Server.XML", "--serve" };
    }

    const std::string firstLine, port;
};

// A TCP port without a server. That of a server that has ended may be another test's by now.
class DeadPort
{
public:
    DeadPort() { EXPECT_TRUE (holder->bind ({})); }

    std::string number() const { return std::to_string (holder->port()); }

private:
    // It never listens, so callers are refused.
    const std::unique_ptr<platform::StreamListener> holder =
        platform::StreamListener::open (platform::StreamKind::tcp);
};
} // namespace test
