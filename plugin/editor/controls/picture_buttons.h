// The two kinds of button. Both draw their pictures unscaled and centred.
#pragma once

#include "plugin/editor/artwork/artwork.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace orvanthelium
{
// Seen only while it is pressed or on: its dark look and its caption belong to the window's background.
struct LitButton : juce::ImageButton
{
    explicit LitButton (artwork::Picture lit);
};

// Has a picture for either state, and brightens under the mouse while it is off.
struct SwitchButton : juce::ImageButton
{
    SwitchButton (artwork::Picture off, artwork::Picture on);
};

// If the clicked button is one of the two and is now on, switches the other one off. Both may be off.
void keepExclusive (const juce::Button& clicked, juce::Button& one, juce::Button& other);

// Call it before the buttons have a parent: it then switches none of them off, and so changes no parameter.
void makeRadioGroup (int groupId, const std::vector<juce::Button*>&);
} // namespace orvanthelium
