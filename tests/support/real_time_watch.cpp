// Defines the C allocator for the whole process, and has the kernel hand a thread's system calls back to it.
#include "tests/support/real_time_watch.h"

#if defined(_WIN32) || defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)

bool test::canWatchRealTime()
{
    return false;
}

std::string test::realTimeOffenceDuring (const std::function<void()>& action)
{
    action();
    return {};
}

#else

#include <csignal>
#include <linux/futex.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <ucontext.h>
#include <unistd.h>

namespace
{
constexpr int kSyscallInstructionBytes = 2, kSignalReturnBytes = 16;

thread_local volatile char dispatch = SYSCALL_DISPATCH_FILTER_ALLOW; // the kernel reads it at every call
thread_local const char* volatile heapCall = nullptr;
thread_local volatile long systemCall = -1;

void noteHeapCall (const char* name)
{
    if (dispatch == SYSCALL_DISPATCH_FILTER_BLOCK && heapCall == nullptr)
        heapCall = name;
}

void onSystemCall (int, siginfo_t* info, void* context)
{
    dispatch = SYSCALL_DISPATCH_FILTER_ALLOW;
    auto& registers = static_cast<ucontext_t*> (context)->uc_mcontext.gregs;
    const long number = info->si_syscall;

    const bool isWake = number == SYS_futex && (registers[REG_RSI] & FUTEX_CMD_MASK) == FUTEX_WAKE;
    if (isWake || number == SYS_clock_gettime)
    {
        registers[REG_RAX] = syscall (number, registers[REG_RDI], registers[REG_RSI], registers[REG_RDX]);
        dispatch = SYSCALL_DISPATCH_FILTER_BLOCK;
        return;
    }

    // Ends the watch, and makes the thread repeat the system call that it was kept from.
    systemCall = registers[REG_RAX] = number;
    registers[REG_RIP] -= kSyscallInstructionBytes;
}

bool startDispatch()
{
    struct sigaction action = {};
    action.sa_sigaction = onSystemCall;
    action.sa_flags = SA_SIGINFO;
    sigaction (SIGSYS, &action, nullptr);

    // The return from the handler is a system call too: the C library's code for it is exempt.
    sigaction (SIGSYS, nullptr, &action);
    return prctl (PR_SET_SYSCALL_USER_DISPATCH, PR_SYS_DISPATCH_ON, action.sa_restorer, kSignalReturnBytes,
                  &dispatch)
           == 0;
}

void stopDispatch()
{
    dispatch = SYSCALL_DISPATCH_FILTER_ALLOW;
    prctl (PR_SET_SYSCALL_USER_DISPATCH, PR_SYS_DISPATCH_OFF, 0, 0, 0);
}
} // namespace

bool test::canWatchRealTime()
{
    const bool started = startDispatch();
    stopDispatch();
    return started;
}

std::string test::realTimeOffenceDuring (const std::function<void()>& action)
{
    heapCall = nullptr;
    systemCall = -1;

    startDispatch();
    dispatch = SYSCALL_DISPATCH_FILTER_BLOCK;
    action();
    stopDispatch();

    if (heapCall != nullptr)
        return heapCall;
    return systemCall < 0 ? "" : "system call " + std::to_string (systemCall);
}

#pragma GCC visibility push(default)
extern "C"
{
    void* __libc_malloc (std::size_t);
    void* __libc_calloc (std::size_t, std::size_t);
    void* __libc_realloc (void*, std::size_t);
    void* __libc_memalign (std::size_t, std::size_t);
    void __libc_free (void*);

    void* malloc (std::size_t size) noexcept
    {
        noteHeapCall ("malloc");
        return __libc_malloc (size);
    }

    void* calloc (std::size_t count, std::size_t size) noexcept
    {
        noteHeapCall ("calloc");
        return __libc_calloc (count, size);
    }

    void* realloc (void* block, std::size_t size) noexcept
    {
        noteHeapCall ("realloc");
        return __libc_realloc (block, size);
    }

    void* aligned_alloc (std::size_t alignment, std::size_t size) noexcept
    {
        noteHeapCall ("aligned_alloc");
        return __libc_memalign (alignment, size);
    }

    void free (void* block) noexcept
    {
        if (block != nullptr)
            noteHeapCall ("free");
        __libc_free (block);
    }
}
#pragma GCC visibility pop

#endif
