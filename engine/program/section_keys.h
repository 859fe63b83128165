// What the reader and the writer both know about the keys of a program's sections.
#pragma once

#include "engine/documents/keywords/keywords.h"
#include "engine/runtime/text/engine_string.h"

#include <array>

namespace vorlan
{
// "LFO" and the index 0 give "LFO1".
inline CoreString numberedKey (std::string_view keyword, int index)
{
    return CoreString::concat (keyword, CoreString::constructFromInt (index + 1));
}

// The default of a source that scales a factor: the signal that is always at its top.
inline constexpr std::string_view kFullSource = "ON";

inline constexpr std::array<std::string_view, 4> kEnvLevelKeys { keyword::start, keyword::attack,
                                                                 keyword::breakPoint, keyword::sustain };
inline constexpr std::array<std::string_view, 4> kEnvStageKeys { keyword::attack, keyword::decay,
                                                                 keyword::slope, keyword::release };
} // namespace vorlan
