// A program that runs beside a test, which reads its lines, writes to it and ends it.
#pragma once

#include <memory>
#include <string>
#include <vector>

namespace test
{
// Destroying it kills the program, if that still runs. Under Wine a path may be one of the build machine.
class ChildProcess
{
public:
    // The program, then its arguments. Throws when it cannot be started.
    explicit ChildProcess (const std::vector<std::string>& command);
    ~ChildProcess();

    // The next line of the program's standard output and error, without its line end. Empty after the last.
    std::string readLine();

    void write (std::string_view text);
    void closeInput();

    void kill();
#ifndef _WIN32
    void sendSignal (int number);
#endif

    // Its exit code; -1 when a signal has ended it.
    int wait();

private:
    bool readByte (char& byte);

    struct System;
    std::unique_ptr<System> system;
};
} // namespace test
