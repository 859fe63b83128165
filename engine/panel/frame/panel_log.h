// The panel's lines in the engine's log.
#pragma once

#include "engine/runtime/log/engine_log.h"

#include <exception>

namespace vorlan
{
inline constexpr int kPanelLogLevel = 3;

inline void logPanelStep (LogPieces text) noexcept
{
    engineLog (text, 7, kPanelLogLevel);
}

inline void logPanelFailure (std::string_view what, std::string_view reason) noexcept
{
    engineLogError ({ "CoreDsif ", what, " failed: ", reason }, 1);
}

// False when the work has thrown, which is logged unless `quietly`. Neither the host nor one of the engine's
// threads may meet an exception of the panel's.
template <typename Work>
bool attempt (std::string_view what, Work&& work, bool quietly = false) noexcept
{
    try
    {
        work();
        return true;
    }
    catch (const std::exception& failure)
    {
        if (! quietly)
            logPanelFailure (what, failure.what());
        return false;
    }
}
} // namespace vorlan
