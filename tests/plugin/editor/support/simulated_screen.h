// Shows a component on a screen of the test's own, with a mouse and a keyboard that only the test moves.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace test
{
// Delivers the messages that are waiting, and those that they post.
void runWaitingMessages();

// Input passes through all of JUCE's handling: hit tests, focus, modal components, counting of clicks. It
// depends on no window manager and no clock. Positions are in the content's pixels.
class SimulatedScreen : private juce::Component
{
public:
    using Point = juce::Point<int>;
    static constexpr int left = juce::ModifierKeys::leftButtonModifier;
    static constexpr int right = juce::ModifierKeys::rightButtonModifier;

    SimulatedScreen();
    ~SimulatedScreen() override;

    // The screen takes on the content's size. The content stays on it until it is destroyed.
    void show (juce::Component& content);

    Point centreOf (const juce::Component&) const;

    void moveTo (Point);
    void press (Point, int button = left);
    void dragTo (Point position, int button = left) { sendMouse (position, button); }
    void release (Point);
    void click (Point, int button = left);
    void doubleClick (Point, int button = left);
    void drag (Point from, Point by);
    void turnWheel (Point, float deltaY, float deltaX = 0);

    void click (const juce::Component& target) { click (centreOf (target)); }
    void doubleClick (const juce::Component& target, int button = left)
    {
        doubleClick (centreOf (target), button);
    }

    void type (const juce::String& text);
    void pressKey (int keyCode);

    // Paints only what has asked for it since the last call, so a missing repaint shows.
    const juce::Image& picture();

private:
    class Peer;

    juce::ComponentPeer* createNewPeer (int styleFlags, void*) override;
    void sendMouse (Point, int buttons);
    juce::int64 nextEventTime() { return ++milliseconds; }

    juce::Component handleLender; // never shown: the system wants a real window to set the cursor of
    juce::RectangleList<int> dirty;
    juce::Image pixels;
    juce::int64 milliseconds = juce::Time::currentTimeMillis();
};
} // namespace test
