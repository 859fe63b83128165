// A sink for bytes that ends in memory or in a file.
#include "engine/runtime/files/byte_writer.h"

namespace vorlan
{
std::int32_t ByteWriter::write (const void* source, std::size_t count)
{
    if (currentMode == Mode::none)
        return -1;
    if (currentMode == Mode::file)
        return file.isSet() && file->write (source, std::int64_t (count)) ? 1 : 0;

    buffer.append (static_cast<const char*> (source), count);
    return 1;
}

std::int32_t ByteWriter::adopt (EngineBytes source)
{
    if (currentMode != Mode::memory || ! buffer.empty())
        return write (source);

    buffer = std::move (source);
    return 1;
}

bool ByteWriter::close()
{
    const bool tookAll = currentMode != Mode::file || (file.isSet() && file->flush());
    file.reset();
    EngineBytes().swap (buffer);
    currentMode = Mode::none;
    return tookAll;
}
} // namespace vorlan
