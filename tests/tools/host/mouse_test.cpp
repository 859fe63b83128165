// The built module's windows on a real screen, with a mouse, as a workstation shows them.
#include "tests/tools/host/played_module.h"

#include <X11/extensions/XTest.h>

namespace test
{
namespace
{
class ShownModule : public PlayedModule
{
public:
    explicit ShownModule (int x, float scaleOfView = 1) : scale (scaleOfView)
    {
        auto* view = plugin.createEditorIfNeeded();
        view->setScaleFactor (scale);
        window.setTitleBarHeight (0);
        window.setContentOwned (view, true);
        window.setTopLeftPosition (x, 0);
        window.setVisible (true);
        run (1000);
    }

    ~ShownModule() { close(); }

    void close() { window.clearContentComponent(); }

    // In the view's own pixels, whatever its scale.
    void pointAt (int x, int y)
    {
        const auto place = window.getContentComponent()->getScreenPosition()
                           + (juce::Point (x, y).toFloat() * scale).roundToInt();
        for (const int distance : { 5, 0 })
        {
            XTestFakeMotionEvent (display.get(), -1, place.x - distance, place.y, CurrentTime);
            run (200);
        }
    }

    void press (unsigned mouseButton = Button1)
    {
        for (const bool down : { true, false })
        {
            XTestFakeButtonEvent (display.get(), mouseButton, down, CurrentTime);
            run (100);
        }
        run (300);
    }

    void click (int x, int y)
    {
        pointAt (x, y);
        press();
    }

    // The X server keeps the time, so that a busy machine doesn't make two clicks of it. The second press is
    // long, since a menu takes no choice in its first 250 ms.
    void doubleClickSlowly()
    {
        for (const int held : { 20, 500 })
        {
            XTestFakeButtonEvent (display.get(), Button1, true, 200);
            XTestFakeButtonEvent (display.get(), Button1, false, held);
        }
        run (1500);
    }

    void takeFocusBack()
    {
        XSetInputFocus (display.get(), Window (window.getWindowHandle()), RevertToParent, CurrentTime);
        run (300);
    }

    // A busy machine may take a while to draw a menu, and only then comes to the click.
    bool soonHas (const juce::String& id, float expected)
    {
        for (int tries = 0; tries < 50 && value (id) != expected; ++tries)
            run (100);
        return value (id) == expected;
    }

    float value (const juce::String& id)
    {
        for (const auto* parameter : plugin.getParameters())
            if (parameter->getName (64) == id)
                return parameter->getValue();
        return -1;
    }

private:
    void run (int milliseconds)
    {
        XFlush (display.get());
        juce::MessageManager::getInstance()->runDispatchLoopUntil (milliseconds);
    }

    const std::unique_ptr<Display, decltype (&XCloseDisplay)> display { XOpenDisplay (nullptr),
                                                                        XCloseDisplay };
    const float scale;
    juce::DocumentWindow window { "host", juce::Colours::black, 0 };
};

TEST (Mouse, turnsTheKnobUnderItAfterAClickInAnotherInstance)
{
    ShownModule left (0), right (290);
    left.click (150, 40); // where the other window doesn't cover it
    const float before = right.value ("Gain_Out");
    right.pointAt (895, 415);
    right.press (Button4); // the wheel
    EXPECT_GT (right.value ("Gain_Out"), before);
    EXPECT_EQ (left.value ("Gain_Out"), before);
}

TEST (Mouse, actsInAWindowAfterAnotherInstanceClosedItsOwn)
{
    ShownModule left (0), right (290);
    left.close();
    right.click (895, 621);
    EXPECT_EQ (right.value ("Mid_Solo"), 1);
}

TEST (Mouse, choosesAPresetThoughTheHostTakesTheFocusBack)
{
    struct Case
    {
        int windowX;
        float scale;
        int xOfDefault;
    };

    // The menu opens towards the middle of the screen. Where the view is scaled, the mouse is between two of
    // the menu's own pixels.
    for (const auto& c : { Case { 0, 1, 850 }, { -300, 1.5f, 850 }, { -1110, 1.5f, 940 } })
    {
        ShownModule module (c.windowX, c.scale);
        module.click (895, 621);
        ASSERT_TRUE (module.soonHas ("Mid_Solo", 1));

        module.click (895, 202);
        module.takeFocusBack();
        module.pointAt (c.xOfDefault, 252);
        module.press();
        EXPECT_TRUE (module.soonHas ("Mid_Solo", 0)) << "at " << c.windowX << ", scaled by " << c.scale;
    }
}

TEST (Mouse, loadsNoPresetByADoubleClickOnTheMenusButton)
{
    ShownModule module (0);
    module.click (895, 202);
    module.click (850, 252); // "Default", from now on the first item
    module.click (353, 777);
    module.pointAt (895, 202);
    module.doubleClickSlowly();
    EXPECT_EQ (module.value ("LinearPhase"), 1);
}
} // namespace
} // namespace test
