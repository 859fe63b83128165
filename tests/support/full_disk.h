// A disk that fills up, as it looks to the code that writes to it. For Linux only.
#pragma once

#include <csignal>
#include <sys/resource.h>

namespace test
{
// While it lives, no file of this process grows beyond the given size: a write that reaches it is cut short,
// and the next one fails.
class FullDisk
{
public:
    explicit FullDisk (rlim_t largestFile) : usualHandler (std::signal (SIGXFSZ, SIG_IGN))
    {
        getrlimit (RLIMIT_FSIZE, &usualLimit);
        const rlimit tight { largestFile, usualLimit.rlim_max };
        setrlimit (RLIMIT_FSIZE, &tight);
    }

    ~FullDisk()
    {
        setrlimit (RLIMIT_FSIZE, &usualLimit);
        std::signal (SIGXFSZ, usualHandler);
    }

    FullDisk (const FullDisk&) = delete;
    FullDisk& operator= (const FullDisk&) = delete;

private:
    rlimit usualLimit;
    void (*const usualHandler) (int);
};
} // namespace test
