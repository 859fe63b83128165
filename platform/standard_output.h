// The standard output of the process, which is the host's.
#pragma once

#include <string_view>

namespace platform
{
// Whole and at once, or not at all: a host may have a pipe there that nobody reads. For short texts, from any
// thread.
void printWithoutWaiting (std::string_view text) noexcept;
} // namespace platform
