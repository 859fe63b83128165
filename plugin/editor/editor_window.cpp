// The plug-in's window: the face-plate, its panels, the band display and the correlation meter.
#include "plugin/editor/editor_window.h"

#include "plugin/editor/panels/slicing.h"
#include "plugin/editor/tooltips.h"

#include <algorithm>

namespace orvanthelium
{
namespace
{
constexpr size_t numBands = OrvanVisualizer::kMaximumBands;
constexpr int tickMilliseconds = 50;
constexpr int typefaceCacheTick = 36;  // 1.8 s after the opening, when all texts have found their typefaces
constexpr int statusTimeoutTick = 80;  // a notice waits no longer for the processor's report
constexpr float redEdgeOpacity = 0.6f; // of a band whose correlation is not positive

template <typename Panel>
std::array<Panel, numBands> makeBandPanels (ParameterState& state)
{
    return { Panel (state, 1), Panel (state, 2), Panel (state, 3), Panel (state, 4) };
}

template <typename Panel>
void stackBandPanels (std::array<Panel, numBands>& panels, Area column)
{
    column = cutTop (column, 0.975f);
    auto stack = cutBottom (column, 0.85f);
    const int height = share (stack.getHeight(), 0.25f);

    for (auto& panel : panels)
        panel.setBounds (stack.removeFromBottom (height));
}

// A button with the keyboard focus would take the Enter that was meant for the host. The value boxes need the
// focus, but don't exist yet: each is made when it opens.
void refuseKeyboardFocus (juce::Component& component)
{
    component.setWantsKeyboardFocus (false);
    for (auto* child : component.getChildren())
        refuseKeyboardFocus (*child);
}

// On Windows JUCE holds repaints back until the display's next vertical blank. Where the system reports none,
// as under Wine, the window and its menus would stand still for ever.
void flushRepaints()
{
#if JUCE_WINDOWS
    for (int i = 0; i < juce::ComponentPeer::getNumPeers(); ++i)
        juce::ComponentPeer::getPeer (i)->performAnyPendingRepaintsNow();
#endif
}
} // namespace

std::unique_ptr<juce::AudioProcessorEditor> makeEditorWindow (OrvantheliumAudioProcessor& processor)
{
    return std::make_unique<OrvantheliumAudioProcessorEditor> (processor);
}

OrvantheliumAudioProcessorEditor::OrvantheliumAudioProcessorEditor (OrvantheliumAudioProcessor& owner)
    : AudioProcessorEditor (owner), processor (owner), leftSide (owner.parameters),
      rightSide (owner.parameters, owner, owner.presetManager), bottomBar (owner.parameters),
      leftTouch (makeBandPanels<LeftTouchControls> (owner.parameters)),
      rightTouch (makeBandPanels<RightTouchControls> (owner.parameters)), visualiser (owner)
{
    setLookAndFeel (lookAndFeel);
    setOpaque (true);

    addAndShow (*this, { &leftSide, &rightSide, &bottomBar });
    for (auto& panel : leftTouch)
        addAndMakeVisible (panel);
    for (auto& panel : rightTouch)
        addAndMakeVisible (panel);
    addAndShow (*this, { &visualiser, &correlationMeter });

    refuseKeyboardFocus (*this);
    addMouseListener (this, true);
    installTooltips();
    setSize (processor.kEditorWidth, processor.kEditorHeight);
    setResizable (false, false);

    // What the feeds still hold is from an earlier window.
    visualiser.sideAnalyser.rest();
    visualiser.midAnalyser.rest();
    processor.isWatched = true;

    rightSide.powerButton.onClick = [this] { followPowerButton(); };
    followPowerButton();
    updateBandPanels();
    startTimer (tickMilliseconds);
}

OrvantheliumAudioProcessorEditor::~OrvantheliumAudioProcessorEditor()
{
    stopTimer();
    processor.isWatched = false;

    // What is still being typed counts.
    for (auto* knob : knobsWithValueBox())
        knob->closeValueBox();

    // While all members still live: on Windows, messages are delivered until the save dialog has gone.
    rightSide.presetMenu.closeDialogs();

    removeMouseListener (this);
    setLookAndFeel (nullptr);
}

std::vector<RotarySliderWithLabels*> OrvantheliumAudioProcessorEditor::knobsWithValueBox()
{
    std::vector<RotarySliderWithLabels*> knobs { &leftSide.inputGainKnob, &rightSide.outputGainKnob };
    for (size_t band = 0; band < numBands; ++band)
        knobs.insert (knobs.end(), { &leftTouch[band].gainKnob, &leftTouch[band].spreadKnob,
                                     &rightTouch[band].widthKnob, &rightTouch[band].limiterKnob });
    return knobs;
}

void OrvantheliumAudioProcessorEditor::installTooltips()
{
    tooltipWindow.emplace (this, tooltips::delayMilliseconds);

    leftSide.inputGainKnob.setTooltip (tooltips::mainGain);
    rightSide.outputGainKnob.setTooltip (tooltips::mainGain);
    rightSide.gainMatchButton.setTooltip (tooltips::gainMatch);
    bottomBar.linearPhaseButton.setTooltip (tooltips::linearPhase);
    bottomBar.truePhaseButton.setTooltip (tooltips::truePhase);

    for (size_t band = 0; band < numBands; ++band)
    {
        leftTouch[band].gainKnob.setTooltip (tooltips::bandGain);
        leftTouch[band].spreadKnob.setTooltip (tooltips::spread);
        rightTouch[band].widthKnob.setTooltip (tooltips::width);
        rightTouch[band].depthSlider.setTooltip (tooltips::depth);
        rightTouch[band].limiterKnob.setTooltip (tooltips::limiter);
        for (auto* button : visualiser.bandButtons[band].all())
            button->setTooltip (tooltips::bandButtons);
    }
}

void OrvantheliumAudioProcessorEditor::resized()
{
    auto centre = getLocalBounds();
    const int sideWidth = share (getWidth(), 0.183f);
    leftSide.setBounds (centre.removeFromLeft (sideWidth));
    rightSide.setBounds (centre.removeFromRight (sideWidth));
    bottomBar.setBounds (cutBottom (centre, 0.113f));

    auto columns = centre;
    const int columnWidth = share (centre.getWidth(), 0.35f);
    auto left = columns.removeFromLeft (columnWidth), right = columns.removeFromRight (columnWidth);
    stackBandPanels (leftTouch, cutRight (left, 0.943f));
    stackBandPanels (rightTouch, cutLeft (right, 0.943f));

    constexpr int gridInset = 33; // the meter is as wide as the band display's grid
    auto display = narrowed (centre, 0.3279f);
    correlationMeter.setBounds (cutBottom (display, 0.1f).reduced (gridInset, 0));
    cutTop (display, 0.181f);
    visualiser.setBounds (display);
}

void OrvantheliumAudioProcessorEditor::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colours::black);

    if (showsReinstallNotice())
        paintNotice (g, "Please Reinstall this Product", 20.0f);
    else if (monoMode)
        paintNotice (g, "Not available in mono channels", 22.0f);
    else
        g.drawImageAt (powerOff ? backgroundOff : backgroundOn, 0, 0);
}

void OrvantheliumAudioProcessorEditor::paintNotice (juce::Graphics& g, const juce::String& text,
                                                    float fontHeight)
{
    g.drawImage (noticeBackground, getLocalBounds().toFloat(), juce::RectanglePlacement::fillDestination);
    g.setColour (juce::Colours::white);
    g.setFont (visualiser.font.withHeight (fontHeight));
    g.drawFittedText (text, getLocalBounds(), juce::Justification::centred, 1);
}

// Hears the clicks on all children too.
void OrvantheliumAudioProcessorEditor::mouseDown (const juce::MouseEvent& event)
{
    // Closing a box may destroy the component that the event refers to.
    const auto position = event.getEventRelativeTo (this).getPosition();
    for (auto* knob : knobsWithValueBox())
        if (! getLocalArea (knob, knob->getLocalBounds()).contains (position))
            knob->closeValueBox();
}

// Runs for a click and for automation alike.
void OrvantheliumAudioProcessorEditor::followPowerButton()
{
    const bool on = rightSide.powerButton.getToggleState();
    powerOff = ! on;

    leftSide.showPower (on);
    rightSide.showPower (on);
    visualiser.active = on;
    visualiser.setInterceptsMouseClicks (on, on);

    // The next timer tick updates the other bands' panels.
    if (on)
    {
        leftTouch[0].setEnabled (true);
        rightTouch[0].setEnabled (true);
    }
    repaint();
}

void OrvantheliumAudioProcessorEditor::timerCallback()
{
    ++tickCount;

    updateBandPanels();
    updateMeters();

    if (tickCount == typefaceCacheTick)
        juce::Typeface::clearTypefaceCache();

    updateNotice();
    flushRepaints();
}

void OrvantheliumAudioProcessorEditor::updateBandPanels()
{
    const auto count = size_t (parameters.bandCount());
    for (size_t band = 0; band < numBands; ++band)
    {
        const bool enabled = ! powerOff && band < count && ! parameters.isOn (family::bypass[band]);
        leftTouch[band].setEnabled (enabled);
        rightTouch[band].setEnabled (enabled);

        // Only the 2x switch affects the sound, so the 1x button shows its opposite.
        rightTouch[band].times1Button.setToggleState (! parameters.isOn (family::multiply[band]),
                                                      juce::dontSendNotification);
    }
}

void OrvantheliumAudioProcessorEditor::updateMeters()
{
    correlationMeter.setValue (processor.outputCorrelationSmoothed);

    std::array<float, 2 * numBands> levelsDb;
    for (size_t band = 0; band < numBands; ++band)
    {
        const auto& published = processor.bandProcessors[band];
        levelsDb[2 * band] = published.sideLevelInDb;
        levelsDb[2 * band + 1] = published.sideLevelOutDb;
        visualiser.bandShade[band].setTargetValue (published.correlation <= 0 ? redEdgeOpacity : 0.0f);
    }
    visualiser.refresh (levelsDb);
}

// A notice takes the controls away until the window is opened again.
void OrvantheliumAudioProcessorEditor::updateNotice()
{
    const std::pair before (showsReinstallNotice(), monoMode);
    configMissing = ! processor.engineConfigured;
    statusKnown = processor.statusKnown || tickCount >= statusTimeoutTick;
    monoMode = monoMode || processor.getTotalNumOutputChannels() < 2;
    if (before == std::pair (showsReinstallNotice(), monoMode))
        return;

    tooltipWindow.reset(); // without a parent it would show the tips of other windows
    removeAllChildren();
    if (monoMode)
        setInterceptsMouseClicks (false, false);
    repaint();
}
} // namespace orvanthelium
