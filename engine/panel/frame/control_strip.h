// The three rows below the screen: label, value and unit of the PRM that each control slot moves.
#pragma once

#include "engine/panel/panel_settings.h"
#include "engine/panel/widgets/screen.h"

namespace vorlan
{
void blankControlStrip (PanelScreen& screen, const PanelSettings& settings);
void drawControlStrip (PanelScreen& screen, const PanelSettings& settings, CoreHandle& handle);
} // namespace vorlan
