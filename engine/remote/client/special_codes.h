// The variables that a server answers itself, instead of asking an engine.
#pragma once

#include "engine/remote/messages/request_codes.h"

namespace vorlan
{
// What a typed call sends for that id: as a rule its own code.
RequestCode requestCodeFor (RequestCode call, std::int32_t id);
} // namespace vorlan
