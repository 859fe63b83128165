// Draws knobs and faders from their film strips.
#pragma once

#include "plugin/editor/artwork/artwork.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace orvanthelium
{
enum class SliderKind
{
    bigKnob,
    smallKnob,
    fader
};

// By the slider's name.
SliderKind kindOf (const juce::Slider&);

// The frame of its film strip that shows the slider's value.
int stripFrameOf (const juce::Slider&);

// The number on a knob.
juce::String valueTextOf (const juce::Slider&);

class SliderPainter
{
public:
    struct ValueStyle
    {
        juce::Font font;
        juce::Colour colour;
    };

    SliderPainter (const juce::Font& bigValueFont, const juce::Font& smallValueFont);

    // The square is the one that the slider offers; each kind derives the place of its pictures from it.
    void paint (juce::Graphics&, juce::Rectangle<int> square, const juce::Slider&) const;

    const ValueStyle& valueStyleOf (const juce::Slider&) const;

private:
    void paintBigKnob (juce::Graphics&, juce::Rectangle<int> square, const juce::Slider&) const;
    void paintSmallKnob (juce::Graphics&, juce::Rectangle<int> square, const juce::Slider&) const;
    void paintFader (juce::Graphics&, juce::Rectangle<int> square, const juce::Slider&) const;
    void paintValue (juce::Graphics&, juce::Rectangle<int> area, const juce::Slider&, bool dimmed) const;

    const ValueStyle bigValue, smallValue;

    const juce::Image gainGlow = artwork::picture (artwork::Picture::gainGlow);
    const juce::Image gainStrip = artwork::picture (artwork::Picture::gainStrip);
    const juce::Image smallGlow = artwork::picture (artwork::Picture::smallGlow);
    const juce::Image smallBody = artwork::picture (artwork::Picture::smallBody);
    const juce::Image smallStrip = artwork::picture (artwork::Picture::smallStrip);
    const juce::Image faderTrack = artwork::picture (artwork::Picture::faderTrack);
    const juce::Image faderStrip = artwork::picture (artwork::Picture::faderStrip);
};
} // namespace orvanthelium
