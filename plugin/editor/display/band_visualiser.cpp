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
constexpr float kSpectrumFloorDb = -60.0f; // and a little lower, by the margin below the bands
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

OrvanVisualizer::OrvanVisualizer (OrvantheliumAudioProcessor& owner)
    : sideAnalyser (owner.sideFeed), midAnalyser (owner.midFeed),
      font (artwork::typeface (artwork::Face::regular)), processor (owner), parameters (owner.parameters),
      plusIcon (artwork::picture (artwork::Picture::iconPlus))
{
    font.setSizeAndStyle (13.0f, "Regular", 1.0f, 0.05f);

    for (int band = 0; band < kMaximumBands; ++band)
    {
        bandShade[band].reset (kShadeSteps);
        setUpButtons (band);
    }
}

// The window may close in the middle of a drag, and the host must still hear that the gesture has ended.
OrvanVisualizer::~OrvanVisualizer()
{
    hold (kNone);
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
        look.button.setToggleable (true);
        look.button.onClick = [this, parameter = look.parameter] { clickButton (parameter); };
        look.button.addMouseListener (&buttonExits, false);
        addChildComponent (look.button);
    }
}

void OrvanVisualizer::refresh (std::span<const float, 2 * kMaximumBands> levelsDb)
{
    for (int band = 0; band < kMaximumBands; ++band)
    {
        const auto change = levelsDb[2 * band + 1] - levelsDb[2 * band];
        bandReduction[band] = std::isfinite (change) ? std::min (change, 0.0f) : 0.0f;
    }

    // 0 dB lies 3 px beyond the grid's edge.
    const auto bounds = drawingAreaOf (getLocalBounds()).expanded (3, 0).toFloat();
    const auto shown = parameters.isOn (ParameterIndex::sideView) || parameters.isOn (ParameterIndex::msView);
    for (auto* analyser : { &sideAnalyser, &midAnalyser })
    {
        if (shown)
            analyser->process (bounds, processor.getSampleRate());
        else
            analyser->rest();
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
    bandCount = parameters.bandCount();

    CrossoverFrequencies heard;
    for (int crossover = 0; crossover < kNumCrossovers; ++crossover)
        heard[crossover] = parameters.valueOf (family::crossover[crossover]);
    heard = constrainCrossoverFrequencies (heard, bandCount);

    if (std::exchange (lastCrossoverValue, heard) != heard)
    {
        const auto area = drawingAreaOf (getLocalBounds()).toFloat();
        for (int crossover = 0; crossover < kNumCrossovers; ++crossover)
            crossoverY[crossover] = frequencyToY (heard[crossover], area.getY(), area.getHeight());
        layOutButtons();
    }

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
            kSpectrumFloorDb
            + kSpectrumFloorDb * float (getHeight() - area.getBottom()) / float (area.getHeight());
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
}

// A button that is on can be reached as long as its band is there, so that nothing stays silent for good.
void OrvanVisualizer::showButtonsAndCursor()
{
    const auto inside = hoverY != kNone;
    const auto count = parameters.bandCount();

    for (int band = 0; band < kMaximumBands; ++band)
    {
        const auto pointedAt = inside && ! overCrossover && hoversOverBand (band);
        const auto show = [&] (juce::Button& button, const BandFamily& switches, bool offered)
        {
            const auto on = parameters.isOn (switches[band]);
            button.setToggleState (on, juce::dontSendNotification);
            button.setVisible (band < count && (on || offered));
        };

        // A lone band has nothing to be soloed or muted against.
        auto& buttons = bandButtons[band];
        show (buttons.bypass, family::bypass, pointedAt);
        show (buttons.solo, family::solo, pointedAt && count > 1);
        show (buttons.mute, family::mute, pointedAt && count > 1);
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

// From the neighbour above, or the display's edge, to the one below.
juce::Range<float> OrvanVisualizer::roomFor (int crossover, int count) const
{
    const auto area = drawingAreaOf (getLocalBounds()).toFloat();
    return { crossover + 2 < count ? crossoverY[crossover + 1] : area.getY(),
             crossover > 0 ? crossoverY[crossover - 1] : area.getBottom() - 1.0f };
}

// A crossover that the mouse sets leaves the bands beside it high enough for their buttons.
bool OrvanVisualizer::keepsMargin (int y, juce::Range<float> room) const
{
    const auto margin = 1.2 * bandButtons[0].solo.getHeight();
    return room.getStart() + margin < y && y < room.getEnd() - margin;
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
    const auto count = parameters.bandCount();
    lastDragY = event.position.y;
    if (overCrossover)
    {
        hold (event.mods.isLeftButtonDown() ? hoveredCrossover (count - 1) : kNone);
        return;
    }

    if (! drawingAreaOf (getLocalBounds()).contains (event.getPosition()))
        return;

    if (event.mods.isLeftButtonDown())
    {
        if (count < kMaximumBands && keepsMargin (event.y, roomFor (count - 1, count + 1)))
        {
            hold (count - 1);
            setHeldCrossover (event);
            hold (kNone);
            setBandCount (count + 1);
        }
    }
    else if (event.mods.isRightButtonDown() && count > 1)
    {
        setBandCount (count - 1);
    }
}

// JUCE also reports a drag when something has changed below a mouse that rests.
void OrvanVisualizer::mouseDrag (const juce::MouseEvent& event)
{
    const auto moved = std::exchange (lastDragY, event.position.y) != event.position.y;
    if (! moved || ! overCrossover || heldCrossover == kNone
        || ! drawingAreaOf (getLocalBounds()).contains (event.getPosition()))
        return;

    if (keepsMargin (event.y, roomOfHeld))
    {
        setHeldCrossover (event);
        repaint();
    }
    hoverY = event.y;
}

void OrvanVisualizer::mouseUp (const juce::MouseEvent&)
{
    hold (kNone);
}

juce::RangedAudioParameter& OrvanVisualizer::parameterAt (ParameterIndex index) const
{
    return *processor.parameters.getParameter (parameterId (index));
}

void OrvanVisualizer::setAsGesture (ParameterIndex index, float value)
{
    auto& parameter = parameterAt (index);
    parameter.beginChangeGesture();
    parameter.setValueNotifyingHost (parameter.convertTo0to1 (value));
    parameter.endChangeGesture();
}

void OrvanVisualizer::setBandCount (int count)
{
    bandCount = count;
    setAsGesture (ParameterIndex::bands, float (count - 1));
}

void OrvanVisualizer::hold (int crossover)
{
    if (const auto released = std::exchange (heldCrossover, crossover); released != kNone)
        parameterAt (family::crossover[released]).endChangeGesture();
    if (crossover == kNone)
        return;

    roomOfHeld = roomFor (crossover, parameters.bandCount());
    parameterAt (family::crossover[crossover]).beginChangeGesture();
}

void OrvanVisualizer::setHeldCrossover (const juce::MouseEvent& at)
{
    auto& parameter = parameterAt (family::crossover[heldCrossover]);
    crossoverY[heldCrossover] = float (at.y);
    lastCrossoverValue[heldCrossover] = yToFrequency (at.position.y, drawingAreaOf (getLocalBounds()));
    parameter.setValueNotifyingHost (parameter.convertTo0to1 (lastCrossoverValue[heldCrossover]));
}

void OrvanVisualizer::clickButton (ParameterIndex index)
{
    setAsGesture (index, parameters.isOn (index) ? 0.0f : 1.0f);
    if (std::ranges::find (family::solo, index) != family::solo.end())
        clearSolosOnceAllAreOn();
    showButtonsAndCursor();
}

void OrvanVisualizer::clearSolosOnceAllAreOn()
{
    const auto solos = std::span (family::solo).first (parameters.bandCount());
    if (std::ranges::all_of (solos, [this] (auto solo) { return parameters.isOn (solo); }))
        for (const auto solo : solos)
            setAsGesture (solo, 0.0f);
}
} // namespace orvanthelium
