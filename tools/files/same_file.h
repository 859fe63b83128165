// Whether two names on a command line mean one file.
#pragma once

#include <string>

namespace tools
{
// By whatever spelling or link. Paths are UTF-8, and the files needn't exist yet.
bool isSameFile (const std::string& first, const std::string& second);
} // namespace tools
