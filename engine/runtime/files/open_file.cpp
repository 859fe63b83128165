// A file stream together with its path.
#include "engine/runtime/files/open_file.h"

namespace vorlan
{
platform::File openCFile (std::string_view path, std::string_view mode)
{
    return platform::openFile (path, mode);
}

void OpenFile::attach (platform::File stream, std::string_view path)
{
    filePath = path;
    file = std::move (stream);
}

bool OpenFile::flush()
{
    return isOpen() && std::fflush (file.get()) == 0 && std::ferror (file.get()) == 0;
}

bool OpenFile::close()
{
    if (! isOpen())
        return false;

    const bool hadFailed = std::ferror (file.get()) != 0;
    return std::fclose (file.release()) == 0 && ! hadFailed;
}

std::int64_t OpenFile::read (void* destination, std::int64_t count)
{
    return isOpen() && count > 0 ? std::int64_t (std::fread (destination, 1, std::size_t (count), file.get()))
                                 : 0;
}

bool OpenFile::write (const void* source, std::int64_t count)
{
    if (! isOpen() || count < 0)
        return false;
    return count == 0 || std::fwrite (source, std::size_t (count), 1, file.get()) == 1;
}

bool OpenFile::seek (std::int64_t offset, int origin)
{
    return isOpen() && platform::seekFile (file.get(), offset, origin);
}

std::int64_t OpenFile::tell() const
{
    return isOpen() ? platform::tellFile (file.get()) : -1;
}

std::int64_t OpenFile::size()
{
    const auto position = tell();
    if (position < 0 || ! seek (0, SEEK_END))
        return -1;

    const auto end = tell();
    return seek (position) ? end : -1;
}
} // namespace vorlan
