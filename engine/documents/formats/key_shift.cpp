// The scrambling of names and values in the dialect documents.
#include "engine/documents/formats/key_shift.h"

namespace vorlan
{
namespace
{
char movedBackWithin (char first, char last, char character, int steps)
{
    if (character < first || character > last)
        return character;

    const auto size = last - first + 1;
    return char (first + (character - first + size - steps % size) % size);
}
} // namespace

void unshiftByKey (std::span<char> text, std::string_view key)
{
    std::size_t position = 0;
    for (auto& character : text)
    {
        const auto steps = position < key.size() ? static_cast<unsigned char> (key[position]) : 0;
        character = movedBackWithin ('A', 'Z', character, steps);
        character = movedBackWithin ('0', '9', character, steps);
        position = position < key.size() ? position + 1 : 0;
    }
}
} // namespace vorlan
