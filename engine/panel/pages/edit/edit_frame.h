// What the edit pages have around their fields.
#pragma once

#include "engine/panel/pages/page_context.h"

namespace vorlan
{
// Their hot spots stand below each other at the right edge.
inline constexpr int kSpotColumn = 50;

void drawEditTitle (PageContext& context, std::string_view subject);

// The title, and the spot that leads back to the program page.
void handleEditHeader (PageContext& context, std::string_view subject);

// "1:" for the element 0.
void drawElementNumber (PageContext& context, int index, int column, int row);

// For a page that shows one of `count` elements at a time: "<<", its number and ">>". A step sets the page up
// again.
void handleElementStepper (PageContext& context, int& index, int count);
} // namespace vorlan
