// The file of parameter values that goes with a recording, and the marks that tie a project to it.
#pragma once

#include "engine/runtime/threads/locks.h"
#include "engine/variables/engine_variables.h"

#include <functional>

namespace vorlan
{
// The instance's first two META values hold the recording's id and its sync version, so they are saved with
// the project. A project that brings another id continues that recording, and the first one to do so raises
// the version.
//
// For any thread but the audio thread.
class ParameterSnapshot
{
public:
    struct Parameters
    {
        int count = 0;
        std::function<float (int position)> value;
    };

    ParameterSnapshot (EngineVariables& core, Parameters parameters, const CoreString& ownId);

    // A failed save is logged.
    void write (std::string_view path);

private:
    void exchangeMarks();

    EngineVariables& core;
    const Parameters parameters;
    const CoreString ownId;

    CoreLock lock;
    CoreString id, syncVersion { "1" };
    bool versionRaised = false;
};
} // namespace vorlan
