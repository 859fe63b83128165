// Fills the library's pop-up menu from the engine: with its programs or its presets, by category.
#pragma once

#include "engine/documents/keyword_tree.h"
#include "engine/panel/variable_handle.h"

namespace vorlan
{
// The variables through which a library's category tree is walked.
struct BrowserVariables
{
    IntId select, count;
    TextId name, displayName;
    BoolId isLeaf; // of the node whose name was read last
};

inline constexpr BrowserVariables kProgramBrowser { IntId::selectCategoryChild, IntId::categoryChildCount,
                                                    TextId::categoryName, TextId::categoryDisplayName,
                                                    BoolId::categoryIsLeaf };

inline constexpr BrowserVariables kPresetBrowser {
    IntId::selectPresetCategoryChild, IntId::presetCategoryChildCount, TextId::presetCategoryName,
    TextId::presetCategoryDisplayName, BoolId::presetCategoryIsLeaf
};

// Node by node, in the library's order.
void buildBrowserMenu (CoreHandle& handle, const BrowserVariables& variables, CoreNode& menuRoot);

// From a document that holds the whole tree. A broken one adds nothing.
void buildSetupMenu (std::string_view document, CoreNode& menuRoot);
} // namespace vorlan
