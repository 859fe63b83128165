// The bar under the band display, with the two phase switches.
#pragma once

#include "plugin/editor/controls/attachments.h"
#include "plugin/editor/controls/picture_buttons.h"

namespace orvanthelium
{
class BottomBarControls : public juce::Component
{
public:
    explicit BottomBarControls (ParameterState&);

    void resized() override;

    LitButton linearPhaseButton { artwork::Picture::litBottom };
    LitButton truePhaseButton { artwork::Picture::litBottom };

private:
    Attachments attachments;
};
} // namespace orvanthelium
