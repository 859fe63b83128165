// The scrambling of names and values in the dialect documents.
#pragma once

#include "engine/runtime/text/runtime_texts.h"

#include <span>
#include <string_view>

namespace vorlan
{
// Decodes a Vigenere cipher: each capital letter is shifted back within A to Z, and each digit within 0 to 9,
// by the key's next byte. Every byte of the text uses up one of the key, and before the key starts over, one
// byte of the text stays as it is.
void unshiftByKey (std::span<char> text, std::string_view key);

// Does the same, but the key "0" means that the text isn't scrambled.
inline void unscramble (std::span<char> text, std::string_view key)
{
    if (key != texts::none)
        unshiftByKey (text, key);
}
} // namespace vorlan
