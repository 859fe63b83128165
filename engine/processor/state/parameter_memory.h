// Carries the host parameters' values across a program load.
#pragma once

#include "engine/program/program_chain.h"
#include "engine/stages/modulators/host_parameter.h"

namespace vorlan
{
// The parameters keep the values themselves, so the two halves need not meet in one call.
struct ParameterMemory
{
    static ParameterMemory all (const ProgramChain& program)
    {
        return { program.components().hostParameters, HostParameter::Freeze::ignore };
    }

    // Not where a program has MIX9 and MIX10 in their place.
    static ParameterMemory gains (const ProgramChain& program)
    {
        return { all (program).parameters.subspan (ProgramComponents::kGainIn, 2),
                 HostParameter::Freeze::respect };
    }

    void remember() const
    {
        for (const auto& parameter : parameters)
            parameter->cacheNormalized (freeze);
    }

    void restore() const
    {
        for (const auto& parameter : parameters)
            if (freeze == HostParameter::Freeze::ignore || ! parameter->settings().frozen)
                parameter->setNormalized (parameter->cachedNormalized());
    }

    std::span<const CoreRef<HostParameter>> parameters;
    HostParameter::Freeze freeze;
};
} // namespace vorlan
