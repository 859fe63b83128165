// The steps that show and work the panel, and those that read and write the engine's variables.
#pragma once

#include "tools/engine/step.h"

namespace vorlan::console
{
void showScreen (Session& session, Words arguments);
void pressCell (Session& session, Words arguments);
void dragCell (Session& session, Words arguments);
void typeKeys (Session& session, Words arguments);
void requestProgram (Session& session, Words arguments);
void printMenu (Session& session, Words arguments);
void chooseFromMenu (Session& session, Words arguments);
void runCycles (Session& session, Words arguments);

void getVariable (Session& session, Words arguments);
void setVariable (Session& session, Words arguments);
} // namespace vorlan::console
