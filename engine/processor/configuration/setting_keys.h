// The configuration's keys: one table through which they are read, logged and written back.
#pragma once

#include "engine/documents/keyword_tree.h"
#include "engine/processor/configuration/block_sizes.h"

namespace vorlan
{
// A key that the section lacks keeps its value, with a few exceptions that setting_keys.cpp names.
void readSettings (const CoreNode& section, ProcessorSettings&);

// One line for each key that is logged.
void logSettings (const ProcessorSettings&, const BlockSizes&, std::int32_t givenSampleRate);

// Empty for a key that isn't a setting.
CoreString settingAsText (const ProcessorSettings&, std::string_view key);
} // namespace vorlan
