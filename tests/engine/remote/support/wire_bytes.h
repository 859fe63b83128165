// The bytes of the engine link, put together without the code that is tested.
#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

namespace test::wire
{
// Anything but a digit is passed over.
inline std::string fromHex (std::string_view digits)
{
    std::string bytes, pair;
    for (const char digit : digits)
        if (std::isxdigit (digit) && (pair += digit).size() == 2)
        {
            bytes += char (std::stoi (pair, nullptr, 16));
            pair.clear();
        }
    return bytes;
}

template <typename T>
std::string bytesOf (T value)
{
    return { reinterpret_cast<const char*> (&value), sizeof value };
}

inline std::string field (std::string_view bytes)
{
    return bytesOf (std::int32_t (bytes.size())).append (bytes);
}

template <typename T>
std::string number (T value)
{
    return field (bytesOf (value));
}

template <typename T>
std::string elements (const std::vector<T>& values)
{
    return field ({ reinterpret_cast<const char*> (values.data()), values.size() * sizeof (T) });
}

inline std::string text (std::string_view letters)
{
    return field (std::string (letters) + '\0');
}

inline std::string code (int request)
{
    return number (std::int16_t (request));
}

// At core level, and with the range only when there is a first number.
inline std::string value (int id, const std::string& valueField, int a = -1, int b = -1)
{
    const bool hasRange = a != -1;
    return number (id) + valueField + number (hasRange) + number (hasRange ? a : 0)
           + number (hasRange ? b : 0) + number (std::int16_t (-1));
}

inline std::string registration (int index, std::string_view folder = "", std::string_view name = "")
{
    return number (index) + text (folder) + text (name);
}

// In float and replacing, at 120 beats per minute.
inline std::string block (int frames, int channels, int inputs,
                          const std::vector<std::vector<float>>& samples)
{
    auto bytes = number (frames) + number (true) + number (std::int16_t (0)) + number (120.0) + number (false)
                 + number (std::int16_t (channels)) + number (std::int16_t (inputs));
    for (std::size_t i = 0; i < 4; ++i)
        bytes += i < samples.size() ? elements (samples[i]) : number (0.0f);
    return bytes;
}

inline const std::string greeting = fromHex ("563453657276657200");
inline const std::string ack = number (1313);
} // namespace test::wire
