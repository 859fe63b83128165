// Base64 decoding.
#include "engine/runtime/files/base64.h"

#include "engine/runtime/text/runtime_texts.h"

#include <array>

namespace vorlan
{
namespace
{
// -1 outside the alphabet.
constexpr auto kCharacterValues = []
{
    std::array<std::int8_t, 256> values {};
    for (std::size_t character = 0; character < values.size(); ++character)
        values[character] = std::int8_t (texts::base64Alphabet.find (char (character)));
    return values;
}();
} // namespace

std::string decodeBase64 (std::string_view characters)
{
    std::string bytes;
    orOutOfMemory ([&] { bytes.reserve (characters.size() * 3 / 4); });

    std::uint32_t bits = 0;
    int waitingBits = 0;
    for (const unsigned char character : characters)
    {
        const auto value = kCharacterValues[character];
        if (value < 0)
            break;

        bits = bits << 6 | std::uint32_t (value);
        waitingBits += 6;
        if (waitingBits >= 8)
        {
            waitingBits -= 8;
            bytes += char (bits >> waitingBits);
        }
    }
    return bytes;
}

CoreRef<ByteWriter> decodeBase64Bytes (const CoreRef<ByteWriter>& input)
{
    auto output = CoreRef<ByteWriter>::make();
    if (input.isSet())
        output->write (decodeBase64 (input->bytes()));
    return output;
}
} // namespace vorlan
