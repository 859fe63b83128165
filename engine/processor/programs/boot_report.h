// What one call of a processor's boot has done.
#pragma once

#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
struct BootReport
{
    bool succeeded = false; // no step has failed so far

    // Of the last step that ran. When none did, the status is empty and `last` is set.
    std::int32_t step = 0;
    CoreString status = "";
    bool first = false, last = false;
};
} // namespace vorlan
