// The steps that choose a program and listen to it.
#pragma once

#include "tools/engine/step.h"

namespace vorlan::console
{
void printProgram (Session& session);

void loadProgram (Session& session, Words arguments);
void processFile (Session& session, Words arguments);
} // namespace vorlan::console
