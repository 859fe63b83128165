// The two kinds of button. Both draw their pictures unscaled and centred.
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

void keepExclusive (const juce::Button& clicked, juce::Button& one, juce::Button& other)
{
    if (! clicked.getToggleState())
        return;

    if (&clicked == &one)
        other.setToggleState (false, juce::sendNotification);
    else if (&clicked == &other)
        one.setToggleState (false, juce::sendNotification);
}

void makeRadioGroup (int groupId, const std::vector<juce::Button*>& group)
{
    for (auto* button : group)
    {
        button->setRadioGroupId (groupId);

        // A host may have left several on. The framework ignores a click on one that is on already.
        button->onClick = [button, group]
        {
            for (auto* other : group)
                if (other != button && button->getToggleState())
                    other->setToggleState (false, juce::sendNotification);
        };
    }
}
} // namespace orvanthelium
