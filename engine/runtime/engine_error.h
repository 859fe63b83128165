// The engine's exception.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

namespace vorlan
{
// Every engine failure that is not a plain false. Copying one never throws, so one that was made
// beforehand can be thrown when memory has run out.
class CoreAnsx : public std::runtime_error
{
public:
    explicit CoreAnsx (std::string_view text = {}) : std::runtime_error (std::string (text)) {}

    std::string_view message() const noexcept { return what(); }
};

// For the callers that treat lack of memory differently from a fault of their input.
class OutOfMemory : public CoreAnsx
{
public:
    using CoreAnsx::CoreAnsx;
};
} // namespace vorlan
