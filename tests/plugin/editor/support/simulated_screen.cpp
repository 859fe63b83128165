// Shows a component on a screen of the test's own, with a mouse and a keyboard that only the test moves.
#include "tests/plugin/editor/support/simulated_screen.h"

namespace test
{
void runWaitingMessages()
{
    for (int generation = 0; generation < 3; ++generation)
    {
        bool arrived = false;
        juce::MessageManager::callAsync ([&arrived] { arrived = true; });
        while (! arrived)
            juce::MessageManager::getInstance()->runDispatchLoopUntil (0);
    }
}

class SimulatedScreen::Peer : public juce::ComponentPeer
{
public:
    Peer (SimulatedScreen& owner, int flags) : ComponentPeer (owner, flags), screen (owner) {}

    void repaint (const juce::Rectangle<int>& area) override { screen.dirty.add (area); }
    void* getNativeHandle() const override { return screen.handleLender.getWindowHandle(); }
    juce::Rectangle<int> getBounds() const override { return component.getBounds(); }
    bool contains (Point position, bool) const override { return getBounds().contains (position); }
    bool isFocused() const override { return true; }

    using ComponentPeer::globalToLocal, ComponentPeer::localToGlobal;
    juce::Point<float> localToGlobal (juce::Point<float> position) override { return position; }
    juce::Point<float> globalToLocal (juce::Point<float> position) override { return position; }

    bool isMinimised() const override { return false; }
    bool isFullScreen() const override { return false; }
    bool setAlwaysOnTop (bool) override { return true; }
    OptionalBorderSize getFrameSizeIfPresent() const override { return {}; }
    juce::BorderSize<int> getFrameSize() const override { return {}; }
    juce::StringArray getAvailableRenderingEngines() override { return {}; }

    void setVisible (bool) override {}
    void setTitle (const juce::String&) override {}
    void setBounds (const juce::Rectangle<int>&, bool) override {}
    void setMinimised (bool) override {}
    void setFullScreen (bool) override {}
    void setIcon (const juce::Image&) override {}
    void setAlpha (float) override {}
    void toFront (bool) override {}
    void toBehind (ComponentPeer*) override {}
    void grabFocus() override {}
    void performAnyPendingRepaintsNow() override {}
    void textInputRequired (Point, juce::TextInputTarget&) override {}

private:
    SimulatedScreen& screen;
};

SimulatedScreen::SimulatedScreen()
{
    handleLender.addToDesktop (juce::ComponentPeer::windowIsTemporary);
    setVisible (true);
    addToDesktop (0);
}

// JUCE recognises a window by its address, which a later one may get. The mouse would be over that from the
// start.
SimulatedScreen::~SimulatedScreen()
{
    moveTo ({ -1, -1 });
}

void SimulatedScreen::show (juce::Component& content)
{
    const auto size = content.getBoundsInParent(); // with the content's scale
    pixels = { juce::Image::RGB, size.getWidth(), size.getHeight(), true, juce::SoftwareImageType() };
    setSize (size.getWidth(), size.getHeight());
    addAndMakeVisible (content);
}

juce::ComponentPeer* SimulatedScreen::createNewPeer (int styleFlags, void*)
{
    return std::make_unique<Peer> (*this, styleFlags).release();
}

SimulatedScreen::Point SimulatedScreen::centreOf (const juce::Component& target) const
{
    return getLocalPoint (&target, target.getLocalBounds().getCentre());
}

void SimulatedScreen::sendMouse (Point position, int buttons)
{
    juce::ModifierKeys::currentModifiers = buttons;
    getPeer()->handleMouseEvent (juce::MouseInputSource::InputSourceType::mouse, position.toFloat(), buttons,
                                 juce::MouseInputSource::defaultPressure,
                                 juce::MouseInputSource::defaultOrientation, nextEventTime());
}

void SimulatedScreen::moveTo (Point position)
{
    sendMouse (position, 0);
}

void SimulatedScreen::press (Point position, int button)
{
    milliseconds += 10'000; // too late for a double-click
    moveTo (position);
    sendMouse (position, button);
}

void SimulatedScreen::release (Point position)
{
    sendMouse (position, 0);
}

void SimulatedScreen::click (Point position, int button)
{
    press (position, button);
    release (position);
}

void SimulatedScreen::doubleClick (Point position, int button)
{
    click (position, button);
    sendMouse (position, button);
    release (position);
}

void SimulatedScreen::drag (Point from, Point by)
{
    press (from);
    dragTo (from + by);
    release (from + by);
}

void SimulatedScreen::turnWheel (Point position, float deltaY, float deltaX)
{
    moveTo (position);
    getPeer()->handleMouseWheel (juce::MouseInputSource::InputSourceType::mouse, position.toFloat(),
                                 nextEventTime(), { deltaX, deltaY, false, false, false });
}

void SimulatedScreen::type (const juce::String& text)
{
    for (const auto character : text)
        getPeer()->handleKeyPress (juce::KeyPress (int (character), {}, character));
}

void SimulatedScreen::pressKey (int keyCode)
{
    getPeer()->handleKeyPress (juce::KeyPress (keyCode));
    runWaitingMessages();
}

const juce::Image& SimulatedScreen::picture()
{
    juce::LowLevelGraphicsSoftwareRenderer renderer (pixels, {}, std::exchange (dirty, {}));
    getPeer()->handlePaint (renderer);
    return pixels;
}
} // namespace test
