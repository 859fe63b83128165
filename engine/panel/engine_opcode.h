// The opcodes with which an engine reports to its host, through the callback in the start record.
#pragma once

#include <cstdint>

namespace vorlan
{
enum class EngineOpcode : std::int16_t
{
    programChange,
    batchExecuted,
    booted,
    buttonSimple,
    buttonEdit,
    open,
    bootedProgram, // at every set-up of the full set's program page
    processFinished
};
} // namespace vorlan
