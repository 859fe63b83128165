// A sink for bytes that ends in memory or in a file.
#pragma once

#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/files/open_file.h"

namespace vorlan
{
// Belongs to one user at a time.
class ByteWriter
{
public:
    enum class Mode
    {
        none,
        file,
        memory
    };

    // Writes to memory.
    ByteWriter() = default;
    explicit ByteWriter (CoreRef<OpenFile> target) : currentMode (Mode::file), file (std::move (target)) {}

    // 1 when written, 0 on failure, -1 once closed. Lack of memory throws CoreAnsx.
    std::int32_t write (const void* source, std::size_t count);
    std::int32_t write (std::string_view source) { return write (source.data(), source.size()); }

    // As `write`, but takes the bytes over without a copy when nothing has been written to memory yet.
    std::int32_t adopt (EngineBytes source);

    // Frees the memory, or lets go of the file. False when the file did not take all that was written.
    bool close();

    Mode mode() const { return currentMode; }

    // What has been written to memory: valid until the next write.
    std::string_view bytes() const { return buffer; }
    std::size_t size() const { return buffer.size(); }

private:
    Mode currentMode = Mode::memory;
    CoreRef<OpenFile> file;
    EngineBytes buffer;
};
} // namespace vorlan
