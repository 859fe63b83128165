// The panels' two kinds of button. Both draw their pictures unscaled and centred.
#include "plugin/editor/controls/picture_buttons.h"

namespace orvanthelium
{
LitButton::LitButton (artwork::Picture lit)
{
    const auto image = artwork::picture (lit);
    setImages (true, false, true, image, 0.0f, {}, image, 0.0f, {}, image, 1.0f, {});
}

SwitchButton::SwitchButton (artwork::Picture off, artwork::Picture on)
{
    const auto offImage = artwork::picture (off);
    const auto brighter = juce::Colours::white.withAlpha (juce::uint8 (128));
    setImages (true, false, true, offImage, 1.0f, {}, offImage, 1.0f, brighter, artwork::picture (on), 1.0f,
               {});
}
} // namespace orvanthelium
