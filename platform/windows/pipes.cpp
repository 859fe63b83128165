// Named pipes, all with overlapped I/O so that every wait can be ended.
#include "platform/network/closable_handle.h"
#include "platform/network/native_sockets.h"
#include "platform/windows/wide_text.h"

#include <vector>

namespace platform::native
{
namespace
{
constexpr DWORD kBufferBytes = 8204, kDefaultWaitMilliseconds = 10'000, kBusyPauseMilliseconds = 5;

void freeHandle (HANDLE handle) noexcept
{
    if (handle != nullptr && handle != INVALID_HANDLE_VALUE)
        CloseHandle (handle);
}

struct HandleCloser
{
    void operator() (HANDLE handle) const noexcept { freeHandle (handle); }
};

using OwnedHandle = std::unique_ptr<void, HandleCloser>;

// With a null event every wait fails, and so does the call that needed it.
OwnedHandle makeEvent() noexcept
{
    return OwnedHandle (CreateEventW (nullptr, TRUE, FALSE, nullptr));
}

std::wstring pathOf (const StreamAddress& address)
{
    return LR"(\\.\pipe\)" + toWide (address.name);
}

// Whether somebody else already serves a pipe of this name: Wine ignores FILE_FLAG_FIRST_PIPE_INSTANCE.
bool hasSiblings (HANDLE pipe)
{
    DWORD instances = 0;
    return GetNamedPipeHandleStateW (pipe, nullptr, &instances, nullptr, nullptr, nullptr, 0)
           && instances > 1;
}

class PipeStream final : public Stream
{
public:
    explicit PipeStream (OwnedHandle connected = {}) : pipe (connected.release()) {}

    bool connect (const StreamAddress& address, const Deadline& deadline) override
    {
        const Pipe::Use handle (pipe);
        if (! handle || *handle != nullptr)
            return false;

        // Whoever made the pipe learns who has opened it, but cannot act as that user.
        constexpr DWORD kFlags = FILE_FLAG_OVERLAPPED | SECURITY_SQOS_PRESENT | SECURITY_IDENTIFICATION;
        const auto path = pathOf (address);
        do
        {
            const auto opened = CreateFileW (path.c_str(), GENERIC_READ | GENERIC_WRITE, 0, nullptr,
                                             OPEN_EXISTING, kFlags, nullptr);
            if (opened != INVALID_HANDLE_VALUE)
            {
                *handle = opened;
                return true;
            }
        } while (GetLastError() == ERROR_PIPE_BUSY && deadline.millisecondsLeft() != 0
                 && WaitForSingleObject (closed.get(), kBusyPauseMilliseconds) == WAIT_TIMEOUT);
        return false;
    }

    bool send (std::span<const char> bytes, const Deadline& deadline) override
    {
        const Pipe::Use handle (pipe);
        return handle && transfer (WriteFile, *handle, bytes, deadline) == bytes.size();
    }

    std::size_t receive (std::span<char> room, const Deadline& deadline) override
    {
        const Pipe::Use handle (pipe);
        return handle ? transfer (ReadFile, *handle, room, deadline) : 0;
    }

    void close() noexcept override
    {
        pipe.close ([this] { SetEvent (closed.get()); });
    }

private:
    using Pipe = ClosableHandle<HANDLE, freeHandle>;

    // The system writes to the record and the bytes until the operation has ended, also a cancelled one.
    template <typename Operation, typename Byte>
    std::size_t transfer (Operation begin, HANDLE handle, std::span<Byte> bytes, const Deadline& deadline)
    {
        OVERLAPPED record {};
        record.hEvent = done.get();
        if (! begin (handle, bytes.data(), DWORD (bytes.size()), nullptr, &record))
        {
            if (GetLastError() != ERROR_IO_PENDING)
                return 0;

            const HANDLE events[] = { done.get(), closed.get() };
            if (WaitForMultipleObjects (std::size (events), events, FALSE,
                                        DWORD (deadline.millisecondsLeft()))
                != WAIT_OBJECT_0)
                CancelIoEx (handle, &record);
        }

        DWORD count = 0;
        return GetOverlappedResult (handle, &record, &count, TRUE) ? count : 0;
    }

    const OwnedHandle done = makeEvent(), closed = makeEvent();
    Pipe pipe;
};

// One instance of a listener's pipe. Its event is set when a client has come.
class PipeInstance
{
public:
    explicit PipeInstance (OwnedHandle created) : pipe (std::move (created))
    {
        record.hEvent = event.get();
        isPending = ! ConnectNamedPipe (pipe.get(), &record) && GetLastError() == ERROR_IO_PENDING;

        // The client connected before this call, so the system won't set the event. If the client has left
        // again, the first read will say so.
        if (! isPending)
            SetEvent (event.get());
    }

    ~PipeInstance()
    {
        if (pipe != nullptr && isPending)
        {
            DWORD ignored = 0;
            CancelIoEx (pipe.get(), &record);
            GetOverlappedResult (pipe.get(), &record, &ignored, TRUE);
        }
    }

    HANDLE arrival() const { return event.get(); }
    OwnedHandle takeConnected() { return std::move (pipe); }

private:
    const OwnedHandle event = makeEvent();
    OwnedHandle pipe;
    OVERLAPPED record {};
    bool isPending = false;
};

class PipeListener final : public StreamListener
{
public:
    bool bind (const StreamAddress& address) override
    {
        path = pathOf (address);
        return isOpen();
    }

    bool listen (int backlog) override
    {
        if (! isOpen())
            return false;

        servesOnce = backlog == kOnePeerOnly;
        wanted = std::size_t (std::clamp (backlog, 1, MAXIMUM_WAIT_OBJECTS - 1));
        return addInstance (FILE_FLAG_FIRST_PIPE_INSTANCE) && refill();
    }

    std::uint16_t port() override { return 0; }

    std::unique_ptr<Stream> accept (const Deadline& deadline) override
    {
        if (instances.empty() && (servesOnce || ! refill()))
            return nullptr;

        std::vector<HANDLE> events { closed.get() };
        for (const auto& instance : instances)
            events.push_back (instance->arrival());

        const auto signalled = WaitForMultipleObjects (DWORD (events.size()), events.data(), FALSE,
                                                       DWORD (deadline.millisecondsLeft()))
                               - WAIT_OBJECT_0;
        if (signalled == 0 || signalled >= events.size())
            return nullptr;

        auto stream = std::make_unique<PipeStream> (instances[signalled - 1]->takeConnected());
        instances.erase (instances.begin() + (signalled - 1));
        if (! servesOnce)
            refill();
        return stream;
    }

    void close() noexcept override { SetEvent (closed.get()); }

private:
    bool isOpen() const { return WaitForSingleObject (closed.get(), 0) == WAIT_TIMEOUT; }

    bool refill()
    {
        while (instances.size() < wanted)
            if (! addInstance (0))
                return false;
        return ! instances.empty();
    }

    bool addInstance (DWORD flags)
    {
        const auto created =
            CreateNamedPipeW (path.c_str(), PIPE_ACCESS_DUPLEX | FILE_FLAG_OVERLAPPED | flags,
                              PIPE_TYPE_BYTE | PIPE_WAIT | PIPE_REJECT_REMOTE_CLIENTS,
                              servesOnce ? 1 : PIPE_UNLIMITED_INSTANCES, kBufferBytes, kBufferBytes,
                              kDefaultWaitMilliseconds, nullptr);
        if (created == INVALID_HANDLE_VALUE)
            return false;

        OwnedHandle pipe (created);
        if ((flags & FILE_FLAG_FIRST_PIPE_INSTANCE) != 0 && hasSiblings (created))
            return false;

        instances.push_back (std::make_unique<PipeInstance> (std::move (pipe)));
        return true;
    }

    const OwnedHandle closed = makeEvent();
    std::wstring path;
    bool servesOnce = false;
    std::size_t wanted = 0;
    std::vector<std::unique_ptr<PipeInstance>> instances; // by pointer: the system writes to their records
};
} // namespace

std::unique_ptr<Stream> openPipe()
{
    return std::make_unique<PipeStream>();
}

std::unique_ptr<StreamListener> openPipeListener()
{
    return std::make_unique<PipeListener>();
}
} // namespace platform::native
