// The scrambling of names and values in the dialect documents.
#pragma once

#include "engine/runtime/text/runtime_texts.h"

#include <span>
#include <string_view>

namespace vorlan
{
// Moves capital letters and digits back, each within its own alphabet, by the key's bytes in turn. After its
// last byte the key has one more position, which doesn't shift. Every byte of the text uses up a position.
void unshiftByKey (std::span<char> text, std::string_view key);

// The same, except that the key "0" stands for none.
inline void unscramble (std::span<char> text, std::string_view key)
{
    if (key != texts::none)
        unshiftByKey (text, key);
}
} // namespace vorlan
