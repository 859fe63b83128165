// The tables of a processor's variables, one for each family. An id without a row reads as zero, and is
// ignored when set.
#pragma once

#include "engine/processor/properties/property.h"
#include "engine/runtime/text/engine_string.h"
#include "engine/variables/indexed_value_list.h"
#include "engine/variables/variable_ids.h"

#include <span>

namespace vorlan::properties
{
using BoolProperty = Property<BoolId, bool>;
using DoubleProperty = Property<DoubleId, double>;
using LongProperty = Property<LongId, std::int32_t>;
using IntProperty = Property<IntId, std::int32_t>;
using ShortProperty = Property<ShortId, std::int16_t>;
using TextProperty = Property<TextId, CoreString>;
using Command = Property<CommandId, NoValue>;

std::span<const BoolProperty> tableOf (BoolId);
std::span<const DoubleProperty> tableOf (DoubleId);
std::span<const LongProperty> tableOf (LongId);
std::span<const IntProperty> tableOf (IntId);
std::span<const ShortProperty> tableOf (ShortId);
std::span<const TextProperty> tableOf (TextId);
std::span<const Command> tableOf (CommandId);
} // namespace vorlan::properties
