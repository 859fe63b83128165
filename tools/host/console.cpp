// Keeps a private copy of the standard output for the host, and redirects the shared one to the null device.
#include "tools/host/console.h"

#include <cstdio>
#include <unistd.h>

namespace host
{
namespace
{
std::FILE* console = stdout;
}

void reserveStandardOutput()
{
#if JUCE_WINDOWS
    const auto* nullDevice = "NUL";
#else
    const auto* nullDevice = "/dev/null";
#endif
    if (auto* copy = fdopen (dup (fileno (stdout)), "w");
        copy != nullptr && std::freopen (nullDevice, "w", stdout))
        console = copy;
}

void print (const juce::String& text)
{
    std::fputs (text.toRawUTF8(), console);
    std::fflush (console);
}
} // namespace host
