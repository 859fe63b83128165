// The band display's state: its parameters, its buttons and the mouse.
#include "plugin/editor/display/band_visualiser.h"

#include "plugin/editor/artwork/artwork.h"
#include "plugin/editor/display/display_geometry.h"
#include "plugin/processor/audio_processor.h"

namespace orvanthelium
{
namespace
{
constexpr int kShadeSteps = 9;
constexpr int kAssumedBlockSize = 512; // until the window reports the real one
constexpr int kButtonRowHeight = 25;
constexpr int kGripAbove = 10, kGripBelow = 5; // how far from a crossover's line the mouse can grab it

void layOutButtonRow (OrvanVisualizer::BandButtons& buttons, juce::Rectangle<int> row, float buttonWidth)
{
    // The spacers are far too wide for the row, so the flex box shrinks all items and centres the buttons.
    const auto spacer = [] (float width) { return juce::FlexItem().withWidth (width); };

    juce::FlexBox box;
    box.items.add (spacer (100.0f));
    for (auto* button : buttons.all())
        box.items.add (spacer (2.0f), juce::FlexItem (*button).withWidth (buttonWidth));
    box.items.add (spacer (100.0f));
    box.performLayout (row);
}
} // namespace

void OrvanVisualizer::BandButtons::switchOff()
{
    for (auto* button : { &solo, &mute, &bypass })
        button->setToggleState (false, juce::sendNotification);
}

OrvanVisualizer::ParameterWriter::ParameterWriter (juce::AudioProcessorValueTreeState& state,
                                                   ParameterIndex index)
    : attachment (state, parameterId (index), slider)
{
}

OrvanVisualizer::OrvanVisualizer (OrvantheliumAudioProcessor& owner)
    : sideAnalyser (owner.sideFeed), midAnalyser (owner.midFeed),
      font (artwork::typeface (artwork::Face::regular)), processor (owner), parameters (owner.parameters),
      plusIcon (artwork::picture (artwork::Picture::iconPlus)),
      bandsWriter (owner.parameters, ParameterIndex::bands), crossoverWriters {
          { { owner.parameters, family::crossover[0] },
            { owner.parameters, family::crossover[1] },
            { owner.parameters, family::crossover[2] } }
      }
{
    font.setSizeAndStyle (13.0f, "Regular", 1.0f, 0.05f);
    sideAnalyser.setBlockSizeFactor (kAssumedBlockSize);
    midAnalyser.setBlockSizeFactor (kAssumedBlockSize);

    for (int band = 0; band < kMaximumBands; ++band)
    {
        bandShade[band].reset (kShadeSteps);
        setUpButtons (band);
    }
}

void OrvanVisualizer::setUpButtons (int band)
{
    struct Look
    {
        juce::ImageButton& button;
        const char* name;
        ParameterIndex parameter;
        artwork::Picture icon;
        juce::Colour normal, down;
        float hoverAlpha;
    };

    using enum artwork::Picture;
    using namespace juce::Colours;
    auto& buttons = bandButtons[band];
    const Look looks[] = { { buttons.solo, "S", family::solo[band], iconS, transparentBlack, yellow, 0.5f },
                           { buttons.mute, "M", family::mute[band], iconM, transparentBlack, red,
                             band == 0 ? 0.5f : 0.2f },
                           { buttons.bypass, "X", family::bypass[band], iconX, white, grey, 0.5f } };

    for (const auto& look : looks)
    {
        const auto icon = artwork::picture (look.icon);
        look.button.setName (look.name);
        look.button.setImages (true, false, true, icon, 1.0f, look.normal, icon, 1.0f,
                               look.down.withAlpha (look.hoverAlpha), icon, 1.0f, look.down);
        look.button.setClickingTogglesState (true);
        look.button.addMouseListener (&buttonExits, false);
        addChildComponent (look.button);
        buttonAttachments.push_back (std::make_unique<juce::AudioProcessorValueTreeState::ButtonAttachment> (
            processor.parameters, parameterId (look.parameter), look.button));
    }
}

void OrvanVisualizer::refresh (std::span<const float, 2 * kMaximumBands> levelsDb)
{
    for (int band = 0; band < kMaximumBands; ++band)
    {
        const auto change = levelsDb[2 * band + 1] - levelsDb[2 * band];
        bandReduction[band] = std::isfinite (change) ? std::min (change, 0.0f) : 0.0f;
    }

    if (parameters.isOn (ParameterIndex::sideView) || parameters.isOn (ParameterIndex::msView))
    {
        const auto bounds = mouseAreaOf (getLocalBounds()).withBottom (getHeight()).toFloat();
        sideAnalyser.process (bounds, processor.getSampleRate());
        midAnalyser.process (bounds, processor.getSampleRate());
    }

    showButtonsAndCursor();
    repaint();
}

void OrvanVisualizer::paint (juce::Graphics& g)
{
    const auto area = drawingAreaOf (getLocalBounds());
    const auto msView = parameters.isOn (ParameterIndex::msView),
               sideView = parameters.isOn (ParameterIndex::sideView);

    followParameters();
    drawGrid (g, area);
    if (msView || sideView)
        drawSpectrum (g, area, msView, sideView);
    drawBands (g, area, msView && ! sideView);
}

void OrvanVisualizer::followParameters()
{
    const auto area = drawingAreaOf (getLocalBounds()).toFloat();
    auto needsLayout = std::exchange (laidOutBandCount, bandCount) != bandCount;

    for (int crossover = 0; crossover < kNumCrossovers; ++crossover)
    {
        const auto hertz = parameters.valueOf (family::crossover[crossover]);
        if (std::exchange (lastCrossoverValue[crossover], hertz) == hertz)
            continue;
        crossoverY[crossover] = frequencyToY (hertz, area.getY(), area.getHeight());
        needsLayout = true;
    }

    if (needsLayout)
        layOutButtons();

    bandCount = parameters.bandCount();

    // A drag keeps its line however far the mouse strays from it.
    if (bandCount == 1 || ! isMouseButtonDown())
        overCrossover = hoveredCrossover (bandCount - 1) != kNone;
}

// A host that embeds the window may size it to 1 x 1 for a moment.
void OrvanVisualizer::resized()
{
    lastCrossoverValue = {}; // the next paint places the crossovers anew
    layOutButtons();

    const auto area = mouseAreaOf (getLocalBounds());
    if (area.getHeight() > 0)
    {
        const auto floorDb =
            -60.0f - 60.0f * float (getHeight() - area.getBottom()) / float (area.getHeight());
        sideAnalyser.setFloor (floorDb);
        midAnalyser.setFloor (floorDb);
    }
}

void OrvanVisualizer::layOutButtons()
{
    auto area = mouseAreaOf (getLocalBounds());
    for (int band = 0; band < kMaximumBands; ++band)
    {
        area.setBottom (band == 0 ? area.getBottom() - 3 : int (crossoverY[band - 1]));
        const auto row = area.withTop (std::max (area.getY(), area.getBottom() - kButtonRowHeight));
        layOutButtonRow (bandButtons[band], row, 0.41f * float (getWidth()));
    }

    if (bandCount == 1)
    {
        bandButtons[0].solo.setVisible (false);
        bandButtons[0].mute.setVisible (false);
    }
    if (bandCount >= 1 && bandCount < kMaximumBands)
        for (auto* button : bandButtons[bandCount].all())
            button->setVisible (false);
}

void OrvanVisualizer::showButtonsAndCursor()
{
    const auto inside = hoverY != kNone;
    const auto pointsAtBands = inside && ! overCrossover;

    for (int band = 0; band < kMaximumBands; ++band)
    {
        for (auto* button : bandButtons[band].all())
        {
            // A lone band has nothing to be soloed or muted against.
            const auto exists = button == &bandButtons[0].bypass || bandCount > std::max (band, 1);
            const auto on = button->getToggleState();
            button->setVisible (pointsAtBands ? exists && (on || hoversOverBand (band)) : on);
        }
    }

    setMouseCursor (inside && overCrossover ? juce::MouseCursor::UpDownResizeCursor
                                            : juce::MouseCursor::NormalCursor);
}

bool OrvanVisualizer::hoversOverBand (int band) const
{
    const auto area = mouseAreaOf (getLocalBounds()).toFloat();
    const auto top = band + 1 < bandCount ? crossoverY[band] : area.getY();
    const auto bottom = band > 0 ? crossoverY[band - 1] : area.getBottom();
    return top < float (hoverY) && float (hoverY) < bottom;
}

bool OrvanVisualizer::hoversOverCrossover (int crossover) const
{
    const auto y = int (crossoverY[crossover]);
    return y - kGripAbove <= hoverY && hoverY <= y + kGripBelow;
}

int OrvanVisualizer::hoveredCrossover (int among) const
{
    for (int crossover = 0; crossover < among; ++crossover)
        if (hoversOverCrossover (crossover))
            return crossover;
    return kNone;
}

// Every band stays high enough for its row of buttons.
bool OrvanVisualizer::keepsMargin (int y, float above, float below) const
{
    const auto margin = 1.2 * bandButtons[0].solo.getHeight();
    return above + margin < y && y < below - margin;
}

bool OrvanVisualizer::hasRoomFor (int crossover, int y, int count) const
{
    const auto area = drawingAreaOf (getLocalBounds()).toFloat();
    return keepsMargin (y, crossover + 2 < count ? crossoverY[crossover + 1] : area.getY(),
                        crossover > 0 ? crossoverY[crossover - 1] : area.getBottom() - 1.0f);
}

void OrvanVisualizer::mouseMove (const juce::MouseEvent& event)
{
    hoverY = mouseAreaOf (getLocalBounds()).contains (event.getPosition()) ? event.y : kNone;
    showButtonsAndCursor();
}

// A fast mouse leaves without a last mouseMove in the border, so its exit counts as one. JUCE also reports an
// exit when the mouse goes onto one of the buttons, which changes nothing here.
void OrvanVisualizer::mouseExit (const juce::MouseEvent& event)
{
    if (! getLocalBounds().contains (event.getPosition()))
        mouseMove (event);
}

void OrvanVisualizer::ButtonExits::mouseExit (const juce::MouseEvent& event)
{
    display.mouseExit (event.getEventRelativeTo (&display));
}

void OrvanVisualizer::mouseDown (const juce::MouseEvent& event)
{
    if (overCrossover)
    {
        draggedCrossover = event.mods.isLeftButtonDown() ? hoveredCrossover (kNumCrossovers) : kNone;
        return;
    }

    if (! drawingAreaOf (getLocalBounds()).contains (event.getPosition()))
        return;

    const auto count = parameters.bandCount();
    if (event.mods.isLeftButtonDown())
    {
        if (count < kMaximumBands && hasRoomFor (count - 1, event.y, count + 1))
        {
            setCrossover (count - 1, event);
            setBandCount (count + 1);
        }
    }
    else if (event.mods.isRightButtonDown() && count > 1)
    {
        setBandCount (count - 1);
    }
}

void OrvanVisualizer::mouseDrag (const juce::MouseEvent& event)
{
    if (! overCrossover || draggedCrossover == kNone
        || ! drawingAreaOf (getLocalBounds()).contains (event.getPosition()))
        return;

    if (hasRoomFor (draggedCrossover, event.y, parameters.bandCount()))
    {
        setCrossover (draggedCrossover, event);
        repaint();
    }
    hoverY = event.y;
}

void OrvanVisualizer::setBandCount (int count)
{
    bandCount = count;
    bandsWriter.set (count - 1);
}

void OrvanVisualizer::setCrossover (int crossover, const juce::MouseEvent& at)
{
    crossoverY[crossover] = float (at.y);
    lastCrossoverValue[crossover] = yToFrequency (at.position.y, drawingAreaOf (getLocalBounds()));
    crossoverWriters[crossover].set (lastCrossoverValue[crossover]);
}
} // namespace orvanthelium
