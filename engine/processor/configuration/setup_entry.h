// Lines of the configuration that a save writes together, or leaves alone together.
#pragma once

#include "engine/runtime/text/engine_string.h"

#include <vector>

namespace vorlan
{
struct SetupEntry
{
    struct Line
    {
        CoreString key, text;
        bool operator== (const Line&) const = default;
    };

    CoreString key;
    bool inOwnSection = false; // in SETUPn, and not in MASTER
    std::vector<Line> lines;   // without any, the key goes

    bool operator== (const SetupEntry&) const = default;
};
} // namespace vorlan
