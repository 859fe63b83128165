// Part of every test program that opens windows: without a display it would crash, and not say why.
#include <cstdio>
#include <cstdlib>

#ifdef __linux__
namespace
{
const bool hasDisplay = []
{
    const auto* display = std::getenv ("DISPLAY");
    if (display != nullptr && *display != '\0')
        return true;

    std::fputs ("There is no display: run this program with scripts/with-display in front.\n", stderr);
    std::_Exit (EXIT_FAILURE);
}();
} // namespace
#endif
