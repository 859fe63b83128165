// What several pages show of the loaded program, and the hot spots that they have for it.
#pragma once

#include "engine/panel/pages/page_context.h"

#include <string>

namespace vorlan
{
std::string descriptionText (CoreHandle& handle);

// Above the buttons: a location's number, then `prefix` and the loaded program's name, and its description.
void drawProgramLine (PageContext& context, std::int32_t location, std::string_view prefix = {});

// `answer` is the word of the page that follows the save.
void handleSaveSpot (PageContext& context, int column, int row, std::string_view answer);

void handleEconomySpot (PageContext& context, int column, int row);

// Has the engine choose the convolution algorithm of every unit again. Only then does it follow a change
// between time domain and frequency domain, or of the economy mode.
void chooseAlgorithmsAgain (CoreHandle& handle);
} // namespace vorlan
