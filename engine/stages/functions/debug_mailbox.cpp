// The line of the routing operation "debug", and its way off the audio thread.
#include "engine/stages/functions/debug_mailbox.h"

namespace vorlan
{
namespace
{
CoreString listOf (const std::array<double, 4>& levels)
{
    CoreString list;
    for (const auto level : levels)
        list.append (CoreString().formatDouble (list.isEmpty() ? "%f" : " %f", level));
    return list;
}
} // namespace

CoreString DebugLine::text() const
{
    CoreString line = "DEBUG CHANNELS(";
    line.append (CoreString::constructFromInt (channels));
    return line.append (") A(")
        .append (listOf (inputsDb))
        .append (") B(")
        .append (listOf (outputsDb))
        .append (")\n");
}

void DebugMailbox::post (const DebugLine& newLine)
{
    if (! claim (State::empty))
        return;

    line = newLine;
    state = State::full;
}

std::optional<DebugLine> DebugMailbox::take()
{
    if (! claim (State::full))
        return {};

    const auto taken = line;
    state = State::empty;
    return taken;
}
} // namespace vorlan
