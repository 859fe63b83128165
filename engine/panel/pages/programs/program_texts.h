// The texts in which the program pages tell of the loaded program.
#pragma once

#include "engine/panel/variable_handle.h"

#include <string>

namespace vorlan
{
inline constexpr int kProgramNameLength = 16;

std::string programNameText (CoreHandle& handle); // trimmed
std::string kernelCountText (CoreHandle& handle);
std::string gainText (CoreHandle& handle, DoubleId gain); // "-6.020 dB"

// "k" for a packed program, "c" for one whose files are at another rate.
std::string programFlagsText (CoreHandle& handle);

// The rate of its files, and the one that they play at: "48000 Hz -> 44100 Hz".
std::string fileRatesText (CoreHandle& handle);
bool playsAtAnotherRate (CoreHandle& handle);
} // namespace vorlan
