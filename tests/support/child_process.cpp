// A program that runs beside a test.
#include "tests/support/child_process.h"

#include <optional>
#include <stdexcept>
#include <utility>

#ifdef _WIN32
#include <filesystem>
#include <windows.h>
#else
#include <csignal>
#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#endif

namespace test
{
std::string ChildProcess::readLine()
{
    std::string line;
    for (char byte; readByte (byte) && byte != '\n';)
        if (byte != '\r')
            line += byte;
    return line;
}

#ifdef _WIN32
struct ChildProcess::System
{
    HANDLE process = nullptr, input = nullptr, output = nullptr;
};

ChildProcess::ChildProcess (const std::vector<std::string>& command) : system (std::make_unique<System>())
{
    std::u8string words;
    for (const auto& word : command)
    {
        // A backslash at the word's end is doubled, or it would escape the closing quote.
        words += u8'"' + std::u8string (word.begin(), word.end());
        words += word.ends_with ('\\') ? u8"\\\" " : u8"\" ";
    }
    auto line = std::filesystem::path (words).wstring();

    STARTUPINFOW start {};
    start.cb = sizeof start;
    start.dwFlags = STARTF_USESTDHANDLES;
    CreatePipe (&start.hStdInput, &system->input, nullptr, 0);
    CreatePipe (&system->output, &start.hStdOutput, nullptr, 0);
    start.hStdError = start.hStdOutput;
    for (const auto theirs : { start.hStdInput, start.hStdOutput })
        SetHandleInformation (theirs, HANDLE_FLAG_INHERIT, HANDLE_FLAG_INHERIT);

    PROCESS_INFORMATION started {};
    const bool runs =
        CreateProcessW (nullptr, line.data(), nullptr, nullptr, TRUE, 0, nullptr, nullptr, &start, &started);
    CloseHandle (start.hStdInput);
    CloseHandle (start.hStdOutput);
    if (! runs)
        throw std::runtime_error ("cannot start " + command.front());

    CloseHandle (started.hThread);
    system->process = started.hProcess;
}

ChildProcess::~ChildProcess()
{
    kill();
    closeInput();
    CloseHandle (system->output);
    CloseHandle (system->process);
}

bool ChildProcess::readByte (char& byte)
{
    DWORD count = 0;
    return ReadFile (system->output, &byte, 1, &count, nullptr) && count == 1;
}

void ChildProcess::write (std::string_view text)
{
    DWORD count = 0;
    WriteFile (system->input, text.data(), DWORD (text.size()), &count, nullptr);
}

void ChildProcess::closeInput()
{
    if (system->input != nullptr)
        CloseHandle (std::exchange (system->input, nullptr));
}

void ChildProcess::kill()
{
    TerminateProcess (system->process, UINT (-1));
    wait();
}

int ChildProcess::wait()
{
    DWORD code = 0;
    WaitForSingleObject (system->process, INFINITE);
    GetExitCodeProcess (system->process, &code);
    return int (code);
}
#else
struct ChildProcess::System
{
    pid_t process = 0;
    int input = -1, output = -1;
    std::optional<int> exitCode; // once it is known, the id may be another process's
};

ChildProcess::ChildProcess (const std::vector<std::string>& command) : system (std::make_unique<System>())
{
    std::vector<char*> words;
    for (const auto& word : command)
        words.push_back (const_cast<char*> (word.c_str()));
    words.push_back (nullptr);

    int input[2], output[2];
    if (pipe2 (input, O_CLOEXEC) != 0 || pipe2 (output, O_CLOEXEC) != 0 || (system->process = fork()) < 0)
        throw std::runtime_error ("cannot start " + command.front());

    if (system->process == 0)
    {
        prctl (PR_SET_PDEATHSIG, SIGKILL); // A test that crashes leaves no server behind.
        dup2 (input[0], STDIN_FILENO);
        dup2 (output[1], STDOUT_FILENO);
        dup2 (output[1], STDERR_FILENO);
        execvp (words[0], words.data());
        _exit (127);
    }

    close (input[0]);
    close (output[1]);
    system->input = input[1];
    system->output = output[0];
}

ChildProcess::~ChildProcess()
{
    kill();
    closeInput();
    close (system->output);
}

bool ChildProcess::readByte (char& byte)
{
    return read (system->output, &byte, 1) == 1;
}

void ChildProcess::write (std::string_view text)
{
    if (::write (system->input, text.data(), text.size()) != std::ssize (text))
        throw std::runtime_error ("the program takes no input");
}

void ChildProcess::closeInput()
{
    if (system->input >= 0)
        close (std::exchange (system->input, -1));
}

void ChildProcess::sendSignal (int number)
{
    if (! system->exitCode)
        ::kill (system->process, number);
}

void ChildProcess::kill()
{
    sendSignal (SIGKILL);
    wait();
}

int ChildProcess::wait()
{
    if (int status = 0; ! system->exitCode && waitpid (system->process, &status, 0) > 0)
        system->exitCode = WIFEXITED (status) ? WEXITSTATUS (status) : -1;
    return system->exitCode.value_or (-1);
}
#endif
} // namespace test
