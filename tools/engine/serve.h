// The console program as an engine server.
#pragma once

#include <iosfwd>
#include <string>

namespace vorlan::console
{
// Prints a line for each listener, and serves until SIGINT, SIGTERM or the line "quit" on standard input.
// Throws when it cannot listen. For one call in a process: the reader of its input stays behind.
void serve (const std::string& folder, const std::string& configurationName, std::ostream& out);
} // namespace vorlan::console
