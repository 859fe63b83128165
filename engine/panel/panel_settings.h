// What the panel takes from skin and engine once, when it is built.
#pragma once

#include "engine/panel/skin/skin_description.h"
#include "engine/panel/variable_handle.h"
#include "platform/scheduling.h"

namespace vorlan
{
// Pages are laid out for this width. On a narrower screen they lose their right edge.
inline constexpr int kPageColumns = 58;

struct PanelSettings
{
    int displayColumns = kPageColumns, displayRows = 14; // the last row holds the page buttons
    int stripColumns = 49, stripRows = 3;                // the control strip, below them
    bool compact = false;                                // too few rows for buttons, strip and presses

    bool skinEdit = false;      // the skin is being edited: no menus are published
    bool browser = false;       // the host has a browser of its own: no menus are published
    bool presetMenuOff = false; // the library's menu stays empty, unless it comes as a document
    bool presetsMenu = false;   // that menu lists the memory presets, and stays published on every page
    bool presetsByName = false; // a preset's entry doesn't begin with its number

    bool gateSelections = false; // choices from menus are ignored until the boot has succeeded
    bool hidesMasterButton = false;
    bool hidesSkinField = false;
    int maxUnits = 0;
};

// Also points the handle at the first processor, where skin or engine ask for that.
PanelSettings readPanelSettings (CoreHandle& handle, const SkinDescription& skin);

// The batch thread's priority, for an option of the master page's field "LOADER PR".
platform::ThreadPriority optionIndexToMode (int option);
} // namespace vorlan
