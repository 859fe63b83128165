// The standard output on Windows.
#include "platform/standard_output.h"

#include <windows.h>

namespace platform
{
// Whether a pipe has room can't be told, so it gets nothing.
void printWithoutWaiting (std::string_view text) noexcept
{
    const auto output = GetStdHandle (STD_OUTPUT_HANDLE);
    DWORD written = 0;
    if (GetFileType (output) != FILE_TYPE_PIPE)
        WriteFile (output, text.data(), DWORD (text.size()), &written, nullptr);
}
} // namespace platform
