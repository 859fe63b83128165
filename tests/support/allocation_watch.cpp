// Counts each allocation on its way to the allocator: the linker's --wrap sends malloc and its kin here.
#include "tests/support/allocation_watch.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <new>

#ifdef _WIN32
#include <windows.h>

// A slot of the system's own, because MinGW's thread_local and its pthread keys both call malloc themselves.
static const DWORD counterSlot = TlsAlloc();
static const bool slotExists = counterSlot != TLS_OUT_OF_INDEXES; // false until the line above has run

long test::allocationsOfThisThread()
{
    return long (reinterpret_cast<std::intptr_t> (TlsGetValue (counterSlot)));
}

static void countAllocation()
{
    if (! slotExists)
        return;

    const auto lastError = GetLastError(); // TlsGetValue clears it
    TlsSetValue (counterSlot, reinterpret_cast<void*> (std::intptr_t (test::allocationsOfThisThread() + 1)));
    SetLastError (lastError);
}
#else
static thread_local long allocations = 0;

long test::allocationsOfThisThread()
{
    return allocations;
}

static void countAllocation()
{
    ++allocations;
}
#endif

extern "C"
{
    void* __real_malloc (std::size_t);
    void* __real_calloc (std::size_t, std::size_t);
    void* __real_realloc (void*, std::size_t);

    void* __wrap_malloc (std::size_t size)
    {
        countAllocation();
        return __real_malloc (size);
    }

    void* __wrap_calloc (std::size_t count, std::size_t size)
    {
        countAllocation();
        return __real_calloc (count, size);
    }

    void* __wrap_realloc (void* block, std::size_t size)
    {
        countAllocation();
        return __real_realloc (block, size);
    }
}

// The shared C++ library calls malloc past the wrapper, so its operator new is replaced as well.
void* operator new (std::size_t size, const std::nothrow_t&) noexcept
{
    return __wrap_malloc (std::max<std::size_t> (size, 1));
}

void* operator new (std::size_t size)
{
    if (auto* block = operator new (size, std::nothrow))
        return block;
    throw std::bad_alloc();
}

void operator delete (void* block) noexcept
{
    std::free (block);
}

void operator delete (void* block, std::size_t) noexcept
{
    std::free (block);
}
