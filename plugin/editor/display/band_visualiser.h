// The band display in the middle of the window: bands, crossovers, spectra, and editing them by mouse.
#pragma once

#include "plugin/editor/display/parameter_values.h"
#include "plugin/editor/display/spectrum_analyser.h"
#include "plugin/processor/dsp/crossovers/crossover_constraints.h"

#include <array>
#include <span>

namespace orvanthelium
{
class OrvantheliumAudioProcessor;

// Message thread only. Arrays of bands run Low, Mid, MidHigh, High; the lowest band is drawn at the bottom.
class OrvanVisualizer : public juce::Component
{
public:
    static constexpr int kMaximumBands = 4;

    struct BandButtons
    {
        juce::ImageButton bypass, solo, mute;

        std::array<juce::ImageButton*, 3> all() { return { &bypass, &solo, &mute }; }
    };

    explicit OrvanVisualizer (OrvantheliumAudioProcessor&);
    ~OrvanVisualizer() override;

    // Once per timer tick, with each band's side level before and then after its limiter.
    void refresh (std::span<const float, 2 * kMaximumBands> levelsDb);

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;

    // Public for the window, which sets some of these and draws its notices in the same font.
    std::array<BandButtons, kMaximumBands> bandButtons;
    std::array<juce::SmoothedValue<float>, kMaximumBands> bandShade; // opacity of the correlation warning
    SpectrumAnalyser sideAnalyser, midAnalyser;
    bool active = true; // the power is on
    juce::Font font;

private:
    static constexpr int kNumCrossovers = kMaximumBands - 1;
    static constexpr int kNone = -1;

    // When the mouse leaves the window from a button, JUCE reports that exit only to the button's listeners.
    struct ButtonExits : juce::MouseListener
    {
        explicit ButtonExits (OrvanVisualizer& owner) : display (owner) {}
        void mouseExit (const juce::MouseEvent&) override;

        OrvanVisualizer& display;
    };

    void setUpButtons (int band);
    void followParameters();
    void layOutButtons();
    void showButtonsAndCursor();
    bool hoversOverBand (int band) const;
    bool hoversOverCrossover (int crossover) const;
    int hoveredCrossover (int among) const;
    juce::Range<float> roomFor (int crossover, int count) const;
    bool keepsMargin (int y, juce::Range<float> room) const;

    // Every change is part of a gesture, so that a host which is writing automation records it. A crossover
    // is set while it is held.
    juce::RangedAudioParameter& parameterAt (ParameterIndex) const;
    void setAsGesture (ParameterIndex, float value);
    void setBandCount (int count);
    void hold (int crossover);
    void setHeldCrossover (const juce::MouseEvent& at);
    void clickButton (ParameterIndex);
    void clearSolosOnceAllAreOn();

    // In band_painting.cpp.
    void drawBands (juce::Graphics&, juce::Rectangle<int> area, bool msOnly) const;
    void drawAddMarker (juce::Graphics&, juce::Rectangle<int> area) const;
    void drawBandShapes (juce::Graphics&, juce::Rectangle<int> area, bool msOnly) const;

    // In spectrum_painting.cpp.
    void drawGrid (juce::Graphics&, juce::Rectangle<int> area) const;
    void drawSpectrum (juce::Graphics&, juce::Rectangle<int> area, bool msView, bool sideView);
    void drawBandOverlays (juce::Graphics&, const juce::Path& sideOutline, juce::Rectangle<int> area);

    OrvantheliumAudioProcessor& processor;
    const ParameterValues parameters;
    const juce::Image plusIcon;

    std::array<float, kMaximumBands> bandReduction {}; // dB, 0 or below
    ButtonExits buttonExits { *this };
    int hoverY = kNone;
    int heldCrossover = kNone;
    juce::Range<float> roomOfHeld; // where its neighbours were when it was grabbed
    float lastDragY = 0;
    bool overCrossover = false;

    // Painting brings these up to date, so there are no positions before the first paint. The frequencies are
    // those that are heard, which may differ from the parameters. Crossovers that the band count leaves
    // unused have a place too.
    CrossoverFrequencies lastCrossoverValue {};
    std::array<float, kNumCrossovers> crossoverY {};
    int bandCount = 0;
};
} // namespace orvanthelium
