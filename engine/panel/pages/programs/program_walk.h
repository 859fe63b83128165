// Stepping through the library's programs, and asking for one: what several pages share.
#pragma once

#include "engine/panel/pages/page_context.h"

namespace vorlan
{
// `walk` is IntId::nextLocation, or nextMatchingLocation for the chosen category's programs. At the end of
// the library both answer 0.
inline std::int32_t programFrom (CoreHandle& handle, IntId walk, std::int32_t number)
{
    return handle.getbi (walk, element (number, 1));
}

// The step is 1 or -1. The number is the engine's, so it may be any: the sum wraps.
inline std::int32_t programBeyond (CoreHandle& handle, IntId walk, std::int32_t number, int step = 1)
{
    return handle.getbi (walk, element (std::int32_t (std::int64_t (number) + step), step));
}

inline CoreString nameOfProgram (CoreHandle& handle, std::int32_t number)
{
    return handle.getbs (TextId::locationName, element (number, 1));
}

// `answer` is the word of the page that follows the load.
inline void changeProgram (PageContext& context, std::int32_t number, std::string_view answer)
{
    context.shared.splitProgramNumber (number);
    context.post (loadRequest (number, batch_step::readProgram, answer));
    context.reports.notifyHost (EngineOpcode::programChange);
}
} // namespace vorlan
