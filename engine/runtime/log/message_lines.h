// A short, scrolling list of status lines for a display. The log file's lines are written in engine_log.cpp.
#pragma once

#include "engine/runtime/text/engine_string.h"
#include "engine/runtime/threads/locks.h"

#include <span>

namespace vorlan
{
// Any thread but the audio thread may call it.
class MessageLines
{
public:
    MessageLines (int capacity, int width);

    int capacity() const noexcept { return int (lines.size()); }

    // When all lines are in use the oldest goes. Of a text that is too long, the `width` characters in front
    // of its last one are kept.
    void addLine (std::string_view text);
    void clear();

    // The oldest is line 0. A line that is not in use, or out of range, is empty.
    CoreString line (int index) const;

    // As many as fit, all of one moment.
    void copyLines (std::span<CoreString> destination) const;

private:
    const std::size_t width;
    EngineVector<CoreString> lines;
    std::size_t linesInUse = 0;
    mutable CoreLock lock;
};
} // namespace vorlan
