// The panels' two kinds of button. Both draw their pictures unscaled and centred, and JUCE's drawImageButton
// dims them while they are disabled.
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
} // namespace orvanthelium
