// One item of a file system.
#include "engine/storage/item.h"

namespace vorlan
{
void Item::replaceData (std::optional<SharedBytes> newData)
{
    closeStream();
    data = std::move (newData);
}

void Item::closeStream()
{
    if (std::exchange (heldForStream, false))
        data.reset();
    stream.close();
    position = 0;
}

bool Item::seek (std::int64_t offset, int origin)
{
    if (! isReadable())
        return false;

    std::int64_t start = -1;
    if (origin == SEEK_SET)
        start = 0;
    else if (origin == SEEK_CUR)
        start = position;
    else if (origin == SEEK_END)
        start = data ? std::ssize (data->view()) : stream.size();

    if (start < 0 || offset < -start || offset > INT64_MAX - start)
        return false;
    position = start + offset;
    return true;
}

std::int64_t Item::read (void* destination, std::int64_t count)
{
    if (count <= 0)
        return 0;

    std::int64_t got = 0;
    if (data && position < std::ssize (data->view()))
        got = std::int64_t (data->view().copy (static_cast<char*> (destination), std::size_t (count),
                                               std::size_t (position)));
    else if (! data && (stream.tell() == position || stream.seek (position)))
        got = stream.read (destination, count);

    position += got;
    return got;
}
} // namespace vorlan
