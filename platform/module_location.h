// Where the running module lies. Its configuration, engine files and factory presets lie beside it.
#pragma once

#include <string>
#include <string_view>

namespace platform
{
// The folder that holds "ORVANTHELIUM.vst3", be that a single file or a bundle: UTF-8, with its trailing
// separator. In a program that links our code directly it is the program's own folder.
std::string moduleFolder();

// The same for a given binary: "/a/X.vst3/Contents/x86_64-linux/X.so" and "/a/X.vst3" both give "/a/".
std::string folderHoldingModule (std::string_view binaryPath);

// The file or bundle itself, and its name without folder and extension.
std::string modulePath();
std::string moduleName();

// The binary that holds this code.
std::string runningBinaryPath();
} // namespace platform
