// A console program for developers: the engine by itself, without plug-in or host.
#include "tools/engine/command_line.h"

#include <filesystem>
#include <iostream>

// On Windows only the wide arguments keep every letter.
#ifdef _WIN32
int wmain (int count, wchar_t** arguments)
#else
int main (int count, char** arguments)
#endif
{
    std::vector<std::string> words;
    for (const auto* argument : std::span (arguments, count).subspan (1))
    {
        const auto word = std::filesystem::path (argument).u8string();
        words.emplace_back (word.begin(), word.end());
    }
    return vorlan::console::runCommandLine (words, std::cout, std::cerr);
}
