// The bar under the band display, with the two phase switches.
#include "plugin/editor/panels/bottom_bar.h"

#include "plugin/editor/panels/slicing.h"

namespace orvanthelium
{
BottomBarControls::BottomBarControls (ParameterState& state) : attachments (state)
{
    attachments.attachButton (linearPhaseButton, ParameterIndex::linearPhase);
    attachments.attachButton (truePhaseButton, ParameterIndex::truePhase);
    addAndShow (*this, { &linearPhaseButton, &truePhaseButton });
}

void BottomBarControls::resized()
{
    auto row = getLocalBounds().reduced (0, share (getHeight(), 0.13f));
    cutLeft (row, 0.125f);
    const auto left = narrowed (cutLeft (row, 0.35f), 0.35f);

    linearPhaseButton.setBounds (left);
    truePhaseButton.setBounds (left.withX (getWidth() - left.getRight()));
}
} // namespace orvanthelium
