// A block of bytes that never changes, so that items, containers and threads can share it.
#pragma once

#include "engine/runtime/memory/pool_buffer.h"

#include <concepts>
#include <optional>
#include <string_view>

namespace vorlan
{
// Copies and parts keep the whole block alive. It is at most 2^31 - 1 bytes long.
class SharedBytes
{
public:
    SharedBytes() = default;

    // Nothing when `fill`, which gets the new block, returns false.
    template <std::predicate<char*> Fill>
    static std::optional<SharedBytes> make (const CoreRef<CorePool>& pool, std::size_t size, Fill&& fill)
    {
        SharedBytes made (pool, size);
        if (! fill (made.block->as<char>().data()))
            return {};
        return made;
    }

    static SharedBytes copyOf (const CoreRef<CorePool>& pool, std::string_view bytes);

    // A view that owns nothing: neither it nor a part of it may outlive the bytes.
    static SharedBytes borrow (std::string_view bytes);

    std::string_view view() const { return bytes; }

    SharedBytes part (std::size_t start, std::size_t count = std::string_view::npos) const;

private:
    SharedBytes (const CoreRef<CorePool>& pool, std::size_t size);

    CoreRef<CoreBuffer> block;
    std::string_view bytes;
};
} // namespace vorlan
