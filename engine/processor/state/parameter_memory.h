// Carries the host parameters' values across a program load.
#pragma once

#include "engine/program/program_chain.h"
#include "engine/stages/modulators/host_parameter.h"

namespace vorlan
{
// The values are remembered in the parameters themselves, so another ParameterMemory can restore them.
struct ParameterMemory
{
    static ParameterMemory all (const ProgramChain& program)
    {
        return { program.components().hostParameters, HostParameter::Freeze::ignore };
    }

    // The input and the output gain. Where these are MIX9 and MIX10, nothing is restored.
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
