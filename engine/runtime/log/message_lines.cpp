// A short, scrolling list of status lines for a display.
#include "engine/runtime/log/message_lines.h"

#include <algorithm>

namespace vorlan
{
// Keeps a fixed number of text slots, filled from the front and shifted down once all are used.
// The slots are created here and their number stays the same, so capacity needs no lock, while the
// texts and linesInUse are guarded by one.
MessageLines::MessageLines (int capacity, int lineWidth)
    : width (std::size_t (std::max (lineWidth, 0))), lines (std::size_t (std::max (capacity, 0)), "")
{
}

void MessageLines::addLine (std::string_view text)
{
    if (lines.empty())
        return;

    // For a width of 3, "abcdef" becomes "cde". The copy is made before the lock is taken, to keep
    // that short.
    CoreString kept = text.size() > width ? text.substr (text.size() - width - 1, width) : text;

    const CoreLock::Hold hold (lock);
    if (linesInUse == lines.size())
        std::shift_left (lines.begin(), lines.end(), 1);
    else
        ++linesInUse;
    lines[linesInUse - 1] = std::move (kept);
}

void MessageLines::clear()
{
    const CoreLock::Hold hold (lock);
    std::ranges::fill (lines, CoreString (""));
    linesInUse = 0;
}

CoreString MessageLines::line (int index) const
{
    const CoreLock::Hold hold (lock);
    return index >= 0 && index < capacity() ? lines[std::size_t (index)] : "";
}

void MessageLines::copyLines (std::span<CoreString> destination) const
{
    const CoreLock::Hold hold (lock);
    std::copy_n (lines.begin(), std::min (lines.size(), destination.size()), destination.begin());
}
} // namespace vorlan
