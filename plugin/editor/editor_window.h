// The plug-in's window: the face-plate, its panels, the band display and the correlation meter.
#pragma once

#include "plugin/editor/controls/correlation_meter.h"
#include "plugin/editor/display/band_visualiser.h"
#include "plugin/editor/look/look_and_feel.h"
#include "plugin/editor/panels/band_panels.h"
#include "plugin/editor/panels/bottom_bar.h"
#include "plugin/editor/panels/side_panels.h"
#include "plugin/processor/audio_processor.h"

#include <optional>
#include <vector>

namespace orvanthelium
{
// Message thread only. One timer does all periodic work, with the atomics that the audio thread publishes.
class OrvantheliumAudioProcessorEditor : public juce::AudioProcessorEditor, public juce::Timer
{
    // First, so that it outlives every component that is drawn with it.
    juce::SharedResourcePointer<QRV_GUI::DefaultLookAndFeel> lookAndFeel;
    OrvantheliumAudioProcessor& processor;
    const ParameterValues parameters { processor.parameters };

public:
    explicit OrvantheliumAudioProcessorEditor (OrvantheliumAudioProcessor&);
    ~OrvantheliumAudioProcessorEditor() override;

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseDown (const juce::MouseEvent&) override;
    void timerCallback() override;

    LeftSideControls leftSide;
    RightSideControls rightSide;
    BottomBarControls bottomBar;
    std::array<LeftTouchControls, 4> leftTouch; // bands 1 to 4, from the bottom up
    std::array<RightTouchControls, 4> rightTouch;
    Gui::HorizontalCorrelationMeter correlationMeter;
    OrvanVisualizer visualiser;

private:
    std::vector<RotarySliderWithLabels*> knobsWithValueBox();
    void installTooltips();
    void followPowerButton();
    void updateBandPanels();
    void updateMeters();
    void updateNotice();
    void paintNotice (juce::Graphics&, const juce::String& text, float fontHeight);

    bool showsReinstallNotice() const { return statusKnown && configMissing; }

    const juce::Image backgroundOn = artwork::picture (artwork::Picture::backgroundOn);
    const juce::Image backgroundOff = artwork::picture (artwork::Picture::backgroundOff);
    const juce::Image noticeBackground = artwork::picture (artwork::Picture::noticeBackground);

    juce::int64 tickCount = 0;
    bool powerOff = false, configMissing = false, monoMode = false, statusKnown = false;

    std::optional<juce::TooltipWindow> tooltipWindow;
};

// For `Surroundings::editorFactory`.
std::unique_ptr<juce::AudioProcessorEditor> makeEditorWindow (OrvantheliumAudioProcessor&);
} // namespace orvanthelium
