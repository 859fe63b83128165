// What an engine reports to the start record's callback.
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
    bootedProgram, // at every set-up of a program page
    processFinished
};
} // namespace vorlan
