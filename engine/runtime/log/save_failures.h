// Saves that failed. The panel shows nothing of them, so whoever works it can ask here.
#pragma once

#include "engine/runtime/log/engine_log.h"

#include <string>

// Any thread but the audio thread may call these.
namespace vorlan
{
// Also logs the text, at level 1.
void reportFailedSave (LogPieces text) noexcept;

// The latest text since the last call, in the whole process. Empty when there is none.
std::string takeFailedSave();
} // namespace vorlan
