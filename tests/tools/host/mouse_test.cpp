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
    explicit ShownModule (int x, float scaleOfView = 1, int y = 0) : scale (scaleOfView)
    {
        auto* view = plugin.createEditorIfNeeded();
        view->setScaleFactor (scale);
        window.setTitleBarHeight (0);
        window.setContentOwned (view, true);
        window.setTopLeftPosition (x, y);
        show (true);
    }

    ~ShownModule() { close(); }

    void show (bool isVisible)
    {
        window.setVisible (isVisible);
        run (1000);
    }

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

    void hold (bool down, unsigned mouseButton = Button1)
    {
        XTestFakeButtonEvent (display.get(), mouseButton, down, CurrentTime);
        run (100);
    }

    void press (unsigned mouseButton = Button1)
    {
        hold (true, mouseButton);
        hold (false, mouseButton);
        run (300);
    }

    void click (int x, int y)
    {
        pointAt (x, y);
        press();
    }

    // The X server keeps the time, so that a busy machine doesn't make two clicks of it.
    void doubleClick (int x, int y)
    {
        pointAt (x, y);
        for (const bool down : { true, false, true, false })
            XTestFakeButtonEvent (display.get(), Button1, down, 100);
        run (800);
    }

    void takeFocusBack()
    {
        XSetInputFocus (display.get(), Window (window.getWindowHandle()), RevertToParent, CurrentTime);
        run (300);
    }

    // A busy machine may take a while to draw a menu, and only then comes to the click.
    template <typename Condition>
    bool soon (Condition condition)
    {
        for (int tries = 0; tries < 50 && ! condition(); ++tries)
            run (100);
        return condition();
    }

    bool soonHas (const juce::String& id, float expected)
    {
        return soon ([&] { return value (id) == expected; });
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
    EXPECT_TRUE (right.soon ([&] { return right.value ("Gain_Out") > before; }));
    EXPECT_EQ (left.value ("Gain_Out"), before);
}

TEST (Mouse, actsInAWindowAfterAnotherInstanceClosedItsOwn)
{
    ShownModule left (0), right (290);
    left.close();
    right.click (895, 621);
    EXPECT_TRUE (right.soonHas ("Mid_Solo", 1));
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

// The menu opens towards the middle of the screen, so a hand that trembles is now over it, now beside it.
TEST (Mouse, closesThePresetMenuByASecondClickOnItsButton)
{
    struct Case
    {
        int windowX, windowY;
        float scale;
        juce::Point<int> itemWithDefaults;
    };

    const juce::Point button (895, 202);
    for (const auto& c : { Case { -300, 0, 1.5f, { 850, 252 } },
                           { -500, 0, 1, { 940, 252 } },
                           { 0, 380, 1, { 850, 189 } },
                           { -500, 380, 1, { 940, 189 } } })
        for (const int towardsItem : { 1, -1 })
        {
            ShownModule module (c.windowX, c.scale, c.windowY);
            module.click (895, 621);
            ASSERT_TRUE (module.soonHas ("Mid_Solo", 1));

            const auto isLeft = c.itemWithDefaults.x < button.x, isAbove = c.itemWithDefaults.y < button.y;
            const int x = button.x + (isLeft ? -3 : 3) * towardsItem;
            const int y = button.y + (isAbove ? -3 : 3) * towardsItem;
            module.click (button.x, button.y);
            module.pointAt (x, y);
            module.hold (true);
            module.pointAt (x, y);
            module.hold (false);
            EXPECT_EQ (module.value ("Mid_Solo"), 1);

            module.click (button.x, button.y); // which opens the menu only if it was closed
            module.click (c.itemWithDefaults.x, c.itemWithDefaults.y);
            EXPECT_TRUE (module.soonHas ("Mid_Solo", 0)) << "at " << c.windowX << ", " << c.windowY;
        }
}

TEST (Mouse, worksNoControlWithADoubleClickThatIsMeantForTheMenu)
{
    struct Place
    {
        int x, y;
        const char* control;
    };

    ShownModule module (0);
    const Place beneathAnItem { 747, 381, "LimitMidHigh" }, besideTheMenu { 895, 621, "Mid_Solo" };
    for (const auto& place : { beneathAnItem, besideTheMenu })
    {
        module.click (895, 202);
        module.doubleClick (place.x, place.y);
        EXPECT_EQ (module.value (place.control), 0) << place.control;
    }
    for (const auto& place : { beneathAnItem, besideTheMenu })
    {
        module.click (place.x, place.y);
        EXPECT_TRUE (module.soonHas (place.control, 1)) << place.control;
    }
}

// Some hosts only hide a window that is closed.
TEST (Mouse, turnsNoKnobAfterItsWindowWasHiddenInTheMiddleOfADrag)
{
    ShownModule module (0);
    module.pointAt (895, 415);
    module.hold (true);
    module.show (false);
    module.hold (false);
    module.show (true);

    const float before = module.value ("Gain_Out");
    module.pointAt (895, 300);
    EXPECT_EQ (module.value ("Gain_Out"), before);
}
} // namespace
} // namespace test
